import { text } from 'node:stream/consumers'
import type { Back } from './back.ts'
import { Refusal } from './commands/command.ts'
import { readsInput } from './commands/reads-input.ts'
import { endWithParent } from './end-with-parent.ts'
import { RELEASE_MODE, releaseAtEnd, withReleases } from './held-input.ts'
import { MODES } from './modes/modes.ts'
import { printedRun } from './printed.ts'
import { createSession } from './session.ts'
import { answerReads, READ_MODE, withSlowReads } from './slow-reads.ts'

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
    else if (Object.hasOwn(MODES, word)) {
      endWithParent(rest)
      const session = createSession(withReleases(back))
      await MODES[word]!(word === 'daemon' ? withSlowReads(session) : session, rest)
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
