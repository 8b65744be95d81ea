import type { CommandWord, HelperReplies } from '../../shared/desktop/helper/commands.ts'
import type { Back } from './back.ts'
import { createRunCommand } from './commands/run-command.ts'

/** What the modes that keep running use of a system. */
export interface Session
  extends Pick<
    Back,
    | 'system'
    | 'holdElement'
    | 'keyWatch'
    | 'pointerWatch'
    | 'screenWatch'
    | 'desktopWatch'
    | 'watchInput'
    | 'followDisplay'
    | 'microphone'
  > {
  /** Runs a command line. Never rejects: a failure is a reply with `ok: false`. */
  run(args: readonly string[], input?: string, signal?: AbortSignal): Promise<object>
}

export function createSession(back: Back): Session {
  const runCommand = createRunCommand(back)
  return {
    ...back,
    run: ([word = '', ...args], input = '', signal = new AbortController().signal) =>
      runCommand(word, { args, input, signal }),
  }
}

/** Returns a command's reply. Throws on a refusal. */
export async function ask<Word extends CommandWord>(
  session: Session,
  word: Word,
  ...args: string[]
): Promise<HelperReplies[Word]> {
  const reply = await session.run([word, ...args])
  const { ok, error } = reply as { ok?: boolean; error?: string }
  if (ok === false) throw new Error(error)
  return reply as HelperReplies[Word]
}
