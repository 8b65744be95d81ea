/*
 * Condenses one finished turn into acts and passes them on in a fixed order: log, journal,
 * progress, `onTurn`. The log and the journal share `entry`, so step, turn number and duration
 * agree in both. The function returns nothing and changes no field of the run itself.
 */
import { frameOf } from '../../../../shared/desktop/frame.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { handActs, type ToolResult, type ToolUse } from './bookkeeping.ts'
import type { Run } from './run.ts'
import { turnWork } from './turn-work.ts'

/** Records a turn in the action log, the developer's journal, the step's trace and the ask's diagnostics. */
export function reportTurn(
  run: Run,
  startedAt: number,
  uses: readonly ToolUse[],
  results: readonly ToolResult[],
  say: string,
): void {
  const { deps, request, turn, shown, progress } = run
  const acts = handActs(uses, results)
  const entry = {
    step: request.turnId,
    turn,
    ms: Math.round(deps.now() - startedAt),
    ...presentFields({ say }),
  }
  deps.log.append({
    t: 'hand',
    ask_id: request.askId,
    at: Date.now(),
    ...entry,
    acts: acts.map(({ tool, act, ok, out }) => `${tool} ${act} → ${ok ? 'ok' : 'failed'}: ${out}`),
  })
  // Without a shown observation the turn gets no journal entry, though the log above and the
  // progress below still receive it.
  if (shown) {
    const { frontApp: app, axText: text, width, height, displayBounds } = shown.observation.capture
    const frame = { width, height, ...(displayBounds && frameOf(displayBounds)) }
    void deps.journal?.append({ askId: request.askId, ...entry, acts, app, text }, frame)
  }
  // A successful act reads like `computer click`, a failed one like `computer click (failed)`. The
  // filter drops empty parts, so no stray space is left.
  const actions = acts.map(({ tool, act, ok }) => [tool, act, ok ? '' : '(failed)'].filter(Boolean).join(' '))
  progress({ turns: [{ turn, actions, ...presentFields({ frame: shown?.frame?.ref, reasoning: say }) }] })
  deps.onTurn({ ask_id: request.askId, kind: 'screen_turn', ...turnWork(run, uses, results) })
}
