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

/** Records each commit that went through, so that an ask cannot repeat it. */
export function createEffectLedger() {
  const rows: EffectLedgerRow[] = []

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
    },

    remove(row: EffectLedgerRow): void {
      const at = rows.indexOf(row)
      if (at >= 0) rows.splice(at, 1)
    },

    rows: (askId: string): EffectLedgerRow[] => rows.filter(({ ask_id }) => ask_id === askId),
  }
}
