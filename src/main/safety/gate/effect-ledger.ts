import { appendFile, mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { CommitEffect } from '../../../shared/loop/plan/vocabulary.ts'
import { isSerious, pressEffect } from '../../../shared/safety/press/press-effect.ts'

const KEEP = 500

export interface Commit {
  ask_id: string
  effect: CommitEffect
  destination?: string
  /** The open conversation, where the window names it. The destination may be only the app. */
  conversation?: string
  /** The label of the pressed control. A payment or a form may take several presses, such as "Next" and "Submit". */
  label?: string
  /** A digest of the content. */
  hash?: string
}

export type EffectLedgerRow = Commit & { at: number }
export type EffectLedger = ReturnType<typeof createEffectLedger>

/** What cannot be read on one side may be the same. */
const mayBeSame = (one?: string, other?: string) => !one || !other || one === other

/** A key has no label. Return repeats a press of "Send", but not one of "Translate". */
const maySendSame = (one?: string, other?: string) =>
  one === other || (!(one && other) && isSerious(pressEffect({ label: (one || other)!, isFilled: true })))

/** Records each commit that went through, so that an ask cannot repeat it. Without a path it keeps to memory. */
export function createEffectLedger(path?: string) {
  const rows: EffectLedgerRow[] = []
  let writes = Promise.resolve()

  async function write(file: string, line: string): Promise<void> {
    await mkdir(dirname(file), { recursive: true, mode: 0o700 })
    await appendFile(file, line, { mode: 0o600 })
  }

  return {
    has: ({ ask_id, effect, destination, conversation, label, hash }: Commit): boolean =>
      rows.some(
        (row) =>
          row.ask_id === ask_id &&
          row.effect === effect &&
          row.destination === destination &&
          mayBeSame(row.conversation, conversation) &&
          maySendSame(row.label, label) &&
          row.hash === hash,
      ),

    append(row: EffectLedgerRow): void {
      if (rows.push(row) > KEEP) rows.shift()
      // The file holds no texts from the screen.
      const line = `${JSON.stringify({ ...row, conversation: undefined, label: undefined })}\n`
      // After a failed write, the row in memory still protects the ask.
      if (path) writes = writes.then(() => write(path, line)).catch(() => {})
    },

    /** The file keeps the row: it is only ever appended to. */
    remove(row: EffectLedgerRow): void {
      const at = rows.indexOf(row)
      if (at >= 0) rows.splice(at, 1)
    },

    rows: (askId: string): EffectLedgerRow[] => rows.filter(({ ask_id }) => ask_id === askId),
    flush: (): Promise<void> => writes,
  }
}
