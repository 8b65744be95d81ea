import { text } from 'node:stream/consumers'
import type { Back } from './back.ts'
import { Refusal } from './commands/command.ts'
import { readsInput } from './commands/reads-input.ts'
import { endWithParent } from './end-with-parent.ts'
import { RELEASE_MODE, releaseAtEnd, withReleases } from './held-input.ts'
import { MODES } from './modes/modes.ts'
import { RECORD_MODE, recordOnRequest, withOwnRecorder } from './own-recorder.ts'
import { printedRun } from './printed.ts'
import { createSession, type Session } from './session.ts'
import { answerReads, READ_MODE, withSlowReads } from './slow-reads.ts'

/** What a mode leaves to a process of its own. */
const SEPARATE_WORK: Record<string, (session: Session, args: readonly string[]) => Session> = {
  daemon: (session) => withSlowReads(session),
  // Reading the text in a picture takes seconds.
  eyes: (session) => withSlowReads(session, (word) => word === 'ocr'),
  'ptt-monitor': (session, args) => (args.includes('--mic') ? withOwnRecorder(session) : session),
}

/** Prints a reply as the run's output, and ends the program. */
function end(args: readonly string[], reply: object): void {
  const { out, code } = printedRun(args, reply)
  process.stdout.write(out, () => process.exit(code))
}

/** Runs the native helper: one command, or a mode that keeps running. */
export async function runProgram(back: Back, args = process.argv.slice(2)): Promise<void> {
  const [word = '', ...rest] = args
  try {
    if (word === RELEASE_MODE) await releaseAtEnd(back)
    else if (word === READ_MODE) await answerReads(createSession(back))
    else if (word === RECORD_MODE) await recordOnRequest(createSession(back))
    else if (Object.hasOwn(MODES, word)) {
      endWithParent(rest)
      const session = createSession(withReleases(back))
      const separate = SEPARATE_WORK[word]
      await MODES[word]!(separate ? separate(session, rest) : session, rest)
    } else {
      const input = readsInput(args) ? await text(process.stdin) : ''
      end(args, await createSession(withReleases(back)).run(args, input))
      return
    }
    process.stdout.write('', () => process.exit(0))
  } catch (error) {
    const { message } = error as Error
    end(args, { ok: false, error: message, ...(error instanceof Refusal && error.facts) })
  }
}
