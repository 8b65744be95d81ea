import type { ChildProcess } from 'node:child_process'
import { laneForAxCommand } from '../../shared/desktop/helper/lanes.ts'
import { readLines, writeLine } from './json-lines.ts'
import { startOwnProcess } from './own-process.ts'
import type { Session } from './session.ts'

/** The mode of the second process. */
export const READ_MODE = 'read'

const HEAVY_LANE = 3

const isHeavy = (word: string) => laneForAxCommand(word) === HEAVY_LANE

/**
 * Runs heavy reads in a second process: a call into the system holds up everything else in its own, and an app that
 * hangs can hold it for seconds. A cancelled read ends its process.
 */
export function withSlowReads(
  session: Session,
  isSlow = isHeavy,
  start = () => startOwnProcess(READ_MODE),
): Session {
  let reader: ChildProcess | undefined
  let answered: ((reply: object) => void) | undefined

  function startReader(): ChildProcess {
    const child = start()
    reader = child
    const end = () => {
      if (reader !== child) return
      reader = undefined
      answered?.({ ok: false, error: 'read-failed' })
    }
    child.on('exit', end).on('error', end)
    void (async () => {
      for await (const { reply } of readLines(child.stdout!))
        if (reader === child) answered?.(reply as object)
    })().catch(() => {})
    return child
  }

  /** The callers run slow reads one at a time. */
  async function read(args: readonly string[], input?: string, signal?: AbortSignal): Promise<object> {
    if (signal?.aborted) return { ok: false, error: 'aborted' }
    const { promise, resolve } = Promise.withResolvers<object>()
    answered = resolve
    const child = reader ?? startReader()
    const stop = () => {
      resolve({ ok: false, error: 'aborted' })
      if (reader === child) reader = undefined
      child.kill('SIGKILL')
    }
    signal?.addEventListener('abort', stop, { once: true })
    writeLine({ args, input }, child.stdin!)
    return promise.finally(() => signal?.removeEventListener('abort', stop))
  }

  return {
    ...session,
    run: (args, input, signal) => (isSlow(args[0] ?? '') ? read : session.run)(args, input, signal),
  }
}

/** Answers the reads on its input, until that ends. */
export async function answerReads(session: Session): Promise<void> {
  for await (const { args, input } of readLines(process.stdin)) {
    writeLine({ reply: await session.run(args as string[], input as string | undefined) })
  }
}
