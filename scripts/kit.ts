import { startKitServer } from './steps/startKitServer'

const server = await startKitServer()
console.log(`Every control: ${server.resolvedUrls?.local[0]}`)
