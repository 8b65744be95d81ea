import { setImmediate as nextTick } from 'node:timers/promises'
import { sentByCommand } from '../../safety/outflow/command-texts.ts'
import { createOutflow, type HeldText, type ReadText } from '../../safety/outflow/outflow.ts'

/** A worker that runs for hours reads more than is worth keeping. */
const CHARS_KEPT = 10_000_000

/**
 * Tells whether a command would send what the worker has read to another computer. Most commands send nothing, so the
 * texts are only indexed for one that does.
 */
export function createPrivateTexts() {
  const outflow = createOutflow()
  let waiting: ReadText[] = []
  let waitingChars = 0

  return {
    heard: (text: string): void => outflow.heard(text),

    read(read: ReadText): void {
      waiting.push(read)
      waitingChars += read.text.length
      while (waitingChars > CHARS_KEPT) waitingChars -= waiting.shift()!.text.length
    },

    async check(line: string): Promise<HeldText | null> {
      if (sentByCommand(line).length === 0) return null
      const texts = waiting
      waiting = []
      waitingChars = 0
      for (const text of texts) {
        outflow.read(text)
        // A large text takes some milliseconds.
        await nextTick()
      }
      return outflow.check({ to: 'command', line })
    },

    allow: (line: string): void => outflow.allow({ to: 'command', line }),
  }
}

export type PrivateTexts = ReturnType<typeof createPrivateTexts>
