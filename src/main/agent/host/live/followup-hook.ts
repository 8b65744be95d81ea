/*
 * Turns the events of an ask into start and end calls on a follow-up watch. Plan and step entries
 * are collected in between, so the end call carries the words and the work of the same ask.
 */
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { ActionLogEntry } from '../../loop/action-log/entries.ts'
import type { FollowupWatch } from '../../loop/watchers/followup-watch.ts'
import type { AskHook } from '../base/deps.ts'

const OPEN_ASKS_KEPT = 8

/** Uses the "end" entry rather than `afterAsk`, which may run after the next ask has started. */
export function followupHook(watch: FollowupWatch): AskHook {
  const open = new Map<string, { said: string; entries: ActionLogEntry[] }>()
  return {
    beforeAsk({ ask_id, said }) {
      setNewest(open, ask_id, { said, entries: [] }, OPEN_ASKS_KEPT)
      watch.started({ ask_id, said, at: Date.now() })
    },
    onEntry(entry) {
      const ask = open.get(entry.ask_id)
      if (entry.t === 'plan' || entry.t === 'step') ask?.entries.push(entry)
      // The map entry is deleted below, so a second end entry for the same ask reports nothing.
      if (entry.t !== 'end' || !ask) return
      open.delete(entry.ask_id)
      watch.ended({ ...ask, ask_id: entry.ask_id, at: entry.at, status: entry.status })
    },
    onUserStop: watch.stopped,
  }
}
