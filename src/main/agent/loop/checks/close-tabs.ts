/*
 * Tells which tabs a computer step closes, either from its close_tabs list or from a lone close
 * shortcut pressed in its target tab.
 */
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { objectsOf } from '../../../../shared/util/present.ts'

const TAB_ID = /^t\d+$/
const CLOSE_TABS_MAX = 40
const CLOSE_TAB_CHORD = /^(?:cmd|command|ctrl)\+w$/i

/** The ids of the tabs that a computer step closes; null when it is not a tab-closing step. */
export function closeTabsOf({ tool, target, input }: LoopStep): string[] | null {
  if (tool !== 'computer') return null
  if (input.close_tabs !== undefined) {
    // A single id counts as a list of one; malformed ids and duplicates drop out, so ['t3', 't3',
    // 'x'] gives ['t3'].
    const named = [input.close_tabs].flat().map((id) => trimmedText(id))
    const ids = [...new Set(named.filter((id) => TAB_ID.test(id)))]
    return ids.length > 0 ? ids.slice(0, CLOSE_TABS_MAX) : null
  }
  const tab = trimmedText(target)
  const actions = objectsOf(input.do)
  const pressesClose = actions.length === 1 && CLOSE_TAB_CHORD.test(trimmedText(actions[0]!.key))
  return pressesClose && TAB_ID.test(tab) ? [tab] : null
}
