import type { LoopEvent } from '../../../../shared/loop/events.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import type { AskHook } from '../base/deps.ts'
import { resolvedNames } from '../base/resolved-names.ts'

/** After a spoken ask, tells the character window which known names the misheard ones meant. */
export function heardNamesHook(emit: (event: LoopEvent) => void): AskHook {
  /** An ask that ended on a question, whose reply may say which name was meant. */
  let open: { askId: string; near: NonNullable<Situation['near_names']> } | undefined

  return {
    afterAsk({ request: { ask_id, said, via, follows }, outcome, situation, entries }) {
      const near = (via === 'voice' && situation.near_names) || []
      const asked = open && open.askId === follows ? open.near : []
      open = outcome.question ? { askId: ask_id, near } : undefined
      const names = resolvedNames({ status: outcome.status, entries, said, near, asked })
      if (names.length > 0) emit({ ask_id, kind: 'names', names })
    },
  }
}
