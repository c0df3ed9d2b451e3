import { config } from 'zod/mini'

// The pages' security policy forbids generated code. Schemas ask for this once, while they are being built,
// so this file has to be imported before any of them.
config({ jitless: true })
