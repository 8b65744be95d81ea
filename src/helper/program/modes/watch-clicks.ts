import { writeSync } from 'node:fs'
import { Refusal } from '../commands/command.ts'
import type { Session } from '../session.ts'

/** Prints a line for each click and each scroll on the screen. */
export async function watchClicks({ pointerWatch }: Session): Promise<void> {
  if (!pointerWatch) throw new Refusal('unknown-command')
  await pointerWatch.start((kind, { x, y }) => {
    // Written at once: the watch may hold this thread until the next event.
    writeSync(process.stdout.fd, kind === 'click' ? `click ${Math.round(x)} ${Math.round(y)}\n` : 'scroll\n')
  })
  await new Promise(() => {})
}
