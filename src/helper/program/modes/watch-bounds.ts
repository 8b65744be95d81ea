import { setTimeout as sleep } from 'node:timers/promises'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { Refusal, requestOf } from '../commands/command.ts'
import { writeLine } from '../json-lines.ts'
import type { Session } from '../session.ts'

const LOOK_EVERY_MS = 40
/** The caller gives up after a longer silence. */
const REPEAT_EVERY_MS = 1000

/** Prints the bounds of the element that the input names when they change, until it has gone. */
export async function watchBounds({ holdElement }: Session, input: string): Promise<void> {
  if (!holdElement) throw new Refusal('unknown-command')
  const { pid, rect } = requestOf<{ pid: number; rect: Frame }>(input)
  let retained = false
  try {
    const look = holdElement(pid, rect)
    retained = true
    for (let [last, lastAt] = ['', 0]; ; await sleep(LOOK_EVERY_MS)) {
      const bbox = look()
      const now = JSON.stringify(bbox ?? null)
      if (now === last && performance.now() - lastAt < REPEAT_EVERY_MS) continue
      last = now
      lastAt = performance.now()
      writeLine({ pid, retained, ...(bbox ? { status: 'matched', bbox } : { status: 'hidden' }) })
    }
  } catch {
    writeLine({ pid, retained, status: 'unavailable' })
  }
}
