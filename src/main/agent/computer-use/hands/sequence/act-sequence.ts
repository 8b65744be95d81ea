/*
 * Carries out a list of steps from the model as one act and reports how far it came. `actSequence`
 * normalizes the whole list before the first step runs, then `runStep` sends each step through
 * `OPS` and adds a receipt. The `Sequence` object is shared by the steps and remembers, among
 * other things, whether input was sent. If it was, the screen is read again at the end and
 * compared with the starting elements.
 */
import { type AxDiff, computeAxDiff } from '../../../../desktop/perception/elements/ax-diff.ts'
import { targetLabelFrom } from '../bookkeeping.ts'
import { pressedLabel } from '../clicked-row.ts'
import { pointsOutsideFrame, scaleSequenceStepToCapture } from '../geometry.ts'
import { addReceipt, type Run } from '../run.ts'
import { click, key, scroll, type } from './input-ops.ts'
import { assert, browserAct, domSnapshot, tileWindow, waitFor, zoom } from './other-ops.ts'
import { failure, type Sequence, type StepFailure, type StepResult } from './sequence.ts'
import { normalizeSequenceStep, type SequenceOp, type SequenceStep } from './steps.ts'

const STEPS_MAX = 30
const HINT_MAX = 200
const NO_DIFF_HINT =
  'AX list not re-read after the last action, so no diff; check the screen before repeating any step.'

const OPS: Record<SequenceOp, (sequence: Sequence, step: SequenceStep) => Promise<StepResult>> = {
  ax_click: click,
  click,
  ax_type: type,
  type,
  key,
  scroll,
  wait_for: waitFor,
  assert,
  zoom,
  tile_window: tileWindow,
  navigate_tab: browserAct,
  dom_snapshot: domSnapshot,
  click_node: browserAct,
  fill_node: browserAct,
}

export interface ActSequenceStatus {
  ok: boolean
  code: string
  hint?: string
  /**
   * Can be true although `ok` is false: input of earlier steps is not undone when a later one
   * fails.
   */
  input_emitted: boolean
  completed: number
  diff?: AxDiff
}

export function formatActSequenceStatusLine({
  ok,
  code,
  hint,
  input_emitted,
  completed,
  diff,
}: ActSequenceStatus) {
  // Fields that are undefined vanish from the JSON, so an empty hint or a missing diff takes no
  // space. Only the hint is cut.
  return JSON.stringify({
    ok,
    code,
    hint: hint?.slice(0, HINT_MAX) || undefined,
    input_emitted,
    completed,
    diff,
  })
}

async function runStep(sequence: Sequence, given: SequenceStep): Promise<StepResult> {
  const { run } = sequence
  const { frame, observation } = run.shown ?? {}
  // The bounds are tested before scaling, because the model's coordinates are in pixels of the
  // screenshot it was shown.
  const result = pointsOutsideFrame(given, frame)
    ? failure('bad_step', 'The coordinate is outside the screenshot.')
    : await OPS[given.op](sequence, scaleSequenceStepToCapture(given, frame))
  // A failed step gets a receipt too. Its label comes from the elements the model was shown, since
  // the index refers to that list.
  addReceipt(run, {
    action: given.op,
    targetLabel: targetLabelFrom(given, observation?.elements ?? []),
    pressed: pressedLabel(run, { name: given.op, input: given }),
    ...(result.ok
      ? { verified: result.verified, note: result.note }
      : { verified: false, error: result.hint }),
  })
  return result
}

/** Runs the acts in order and stops at the first that fails. A stop of the run makes it throw. */
export async function actSequence(
  run: Run,
  rawSteps: readonly unknown[],
): Promise<ActSequenceStatus & Pick<Sequence, 'zoomFrameRef' | 'domSnapshot'>> {
  const start = run.shown?.observation ?? run.screen.current()
  const sequence: Sequence = { run, app: start.app, inputEmitted: false }
  const steps = rawSteps.map(normalizeSequenceStep)
  let completed = 0

  // Reads the shared state at the moment of the call. If the third of five steps fails,
  // `completed` is 2.
  function status(stop: Pick<ActSequenceStatus, 'ok' | 'code' | 'hint' | 'diff'> | StepFailure) {
    const { inputEmitted: input_emitted, zoomFrameRef, domSnapshot } = sequence
    return { ...stop, input_emitted, completed, zoomFrameRef, domSnapshot }
  }

  // One unusable step, which normalizes to null, rejects the whole list before any input. Thirty
  // steps pass, 31 do not.
  if (steps.length === 0 || steps.length > STEPS_MAX || !steps.every((step) => step !== null))
    return status(
      failure('bad_step', `Give 1 to ${STEPS_MAX} steps, each with a known op. Nothing was done.`),
    )
  for (const step of steps) {
    const result = await runStep(sequence, step)
    if (!result.ok) return status(result)
    completed++
  }
  // Without input there is no reread of the screen and no diff.
  if (!sequence.inputEmitted) return status({ ok: true, code: 'ok' })
  const { capture, elements } = await run.screen.fresh()
  return status({
    ok: true,
    code: 'ok',
    ...(capture.ok ? { diff: computeAxDiff(start.elements, elements) } : { hint: NO_DIFF_HINT }),
  })
}
