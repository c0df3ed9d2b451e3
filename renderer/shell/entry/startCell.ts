import { answerHost } from '../cells/answerHost'

// The page of all cells but those that show a PDF file.
answerHost(async (name) => (await import('./cellPrograms')).cellPrograms[name]?.())
