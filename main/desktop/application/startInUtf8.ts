import { runProgram } from '../system/runProgram'

/**
 * Where a session knows no letters beyond ASCII, as on servers, in containers, and with a language that isn't
 * installed, the engine crashes on a dropped file named with others, and dialogs answer `?` in their place. So all
 * programs that are started from here on are told to use UTF-8, in the language of before.
 */
export async function startInUtf8(): Promise<void> {
  if (process.platform !== 'linux') return
  const session = await runProgram('locale', ['charmap'])
  // It complains of a language that isn't installed. Systems without this program know nothing but UTF-8.
  if (!session || (session.output.trim() === 'UTF-8' && !session.errors)) return
  const { env } = process
  const language = env.LANGUAGE || env.LC_ALL || env.LC_MESSAGES || env.LANG
  Object.assign(env, { LC_ALL: 'C.UTF-8', ...(language && { LANGUAGE: language }) })
}
