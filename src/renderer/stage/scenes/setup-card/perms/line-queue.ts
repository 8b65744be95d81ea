import type { Stage } from '../../../script/stage-context.ts'
import type { Line } from '../../../speech/speaker.ts'

/** Says lines one after the other. A failed line does not stop the later ones. */
export function lineQueue(say: Stage['say']) {
  let generation = 0
  let chain = Promise.resolve()

  function append(line: Line): Promise<void> {
    const own = generation
    chain = chain.then(() => (own === generation ? say(line, { notch: true }) : undefined)).catch(() => {})
    return chain
  }

  return {
    /** Says the line after the current one, and drops those that wait. */
    next(line: Line): Promise<void> {
      generation += 1
      return append(line)
    },
    /** Says the line after those that wait. */
    after: append,
    /** Drops the lines that wait. */
    clear(): void {
      generation += 1
    },
  }
}
