import { buildApplication } from './steps/buildApplication'

await buildApplication()
