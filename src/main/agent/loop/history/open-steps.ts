import type { ThreadStep } from '../../../../shared/loop/situation.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { type ActionLogEntry, entriesOf, keptSteps } from '../action-log/entries.ts'

const SENT_MAX = 300

/**
 * The changing steps that an ask without an "end" entry had begun. A step is logged when it ends, so after a crash
 * the log would otherwise say that nothing was done.
 */
export function openStepsOf(entries: readonly ActionLogEntry[]): ThreadStep[] {
  if (entriesOf(entries, 'end').length > 0) return []
  const last = entriesOf(entries, 'plan').findLast(({ escalated }) => !escalated)
  if (!last || entriesOf(entries, 'plan_refused').some(({ turn }) => turn === last.turn)) return []

  const ended = new Set(keptSteps(entries).map(({ result }) => result.id))
  const hasEnded = (id: unknown) => ended.has(textOr(id, ''))
  return objectsOf(last.plan?.steps).flatMap(({ id, tool, target, text, effect, after }) => {
    const waits = Array.isArray(after) && !after.every(hasEnded)
    if (effect === 'read' || hasEnded(id) || waits) return []
    const card = entriesOf(entries, 'confirm').findLast(({ step }) => step === id)
    return {
      tool: textOr(tool, ''),
      ...presentFields({ target: trimmedText(target, 80) }),
      state: card?.phase === 'open' ? 'awaiting_confirm' : 'running',
      ...presentFields({ sent: trimmedText(text, SENT_MAX) }),
    }
  })
}
