/*
 * Condenses a turn's tool uses into a menu count, a wait time and an idle kind. Successful uses
 * are first flattened into single acts, so the steps of a sequence are judged like direct calls.
 */
import type { ScreenTurnEvent } from '../../../../shared/loop/events.ts'
import { numberOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { OBSERVE_MEMBERS } from '../toolset/members.ts'
import type { ToolResult, ToolUse } from './bookkeeping.ts'
import { type Act, clickedRow } from './clicked-row.ts'
import type { Run } from './run.ts'
import { normalizeSequenceStep } from './sequence/steps.ts'
import { plainRole } from './targets.ts'

const MENU_OPENERS = ['menubar', 'menubaritem', 'menubutton', 'popupbutton']

const actsOf = ({ name, input }: ToolUse): Act[] =>
  name === 'act_sequence'
    ? objectsOf(input.steps).flatMap((given) => {
        // Steps that do not normalize are left out of the work.
        const step = normalizeSequenceStep(given)
        return step ? { name: step.op, input: step } : []
      })
    : [{ name, input }]

function opensMenu(run: Run, act: Act): boolean {
  if (act.name === 'ax_menu' || act.name === 'right_click') return true
  const row = clickedRow(run, act)
  return MENU_OPENERS.includes(plainRole(row?.ax?.role ?? row?.role ?? row?.tag))
}

/** What a turn came to, for the diagnostics of its ask. Acts that failed or never ran don't count. */
export function turnWork(
  run: Run,
  uses: readonly ToolUse[],
  results: readonly ToolResult[],
): Omit<ScreenTurnEvent, 'ask_id' | 'kind'> {
  // Results pair with uses by position, so both lists must keep the same order. A sequence has one
  // result, which counts or drops all its steps.
  const acts = uses.filter((_use, place) => results[place] && !results[place].is_error).flatMap(actsOf)
  const waits = acts.filter(({ name }) => name === 'wait')
  // `every` is true for an empty list, so without the length check a turn whose acts all failed
  // would pass as idle.
  const isIdle = acts.length > 0 && acts.every(({ name }) => OBSERVE_MEMBERS.includes(name))
  // Takes the longest wait, not the sum: waits of 2 and 3 seconds give 3000. The leading 0 covers
  // a turn without waits.
  return {
    menus: acts.filter((act) => opensMenu(run, act)).length,
    waitMs: 1000 * Math.max(0, ...waits.map(({ input }) => numberOr(input.duration, 0))),
    ...(isIdle && { idle: waits.length > 0 ? 'waited' : 'looked' }),
  }
}
