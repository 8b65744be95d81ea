/** The acts of a sequence that send pointer or keyboard input. */

import { plainCombo } from '../../../../../shared/desktop/keys.ts'
import { searches } from '../../../../../shared/safety/press/press-effect.ts'
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../../shared/util/json.ts'
import { sleepAbortable } from '../../../../../shared/util/sleep-abortable.ts'
import type { FocusedElement } from '../../../../desktop/accessibility/focused-element.ts'
import { labelHold } from '../../../../safety/gate/acts/label-hold.ts'
import { isAddressLabel } from '../../../../safety/gate/facts/address-bar.ts'
import { controlOfElement } from '../../../../safety/gate/facts/observed.ts'
import { pressedRow } from '../../../../safety/gate/facts/pressed-row.ts'
import { fieldKind } from '../../../../safety/gate/facts/roles.ts'
import type { HandsQuestion } from '../../../tools/hands-contract.ts'
import { comesAfterField, repeatsForm } from '../../keys/ops/like-control.ts'
import { isSameField, readBack } from '../../keys/read-back.ts'
import type { ToolsetExecInput } from '../../toolset/computer-toolset.ts'
import { endConsent, noteOutcome, performWithConsent } from '../consent.ts'
import type { ActOutcome } from '../deps.ts'
import { sameRowIn } from '../targets.ts'
import { type Aim, aimOfRow, centreAim, indexContradictsLabel, mayMeanAnother, resolveAim } from './aim.ts'
import { type AskedStep, judgeStep, NOT_APPROVED } from './judge-step.ts'
import { DONE, failure, refreshRows, type Sequence, type StepFailure, type StepResult } from './sequence.ts'
import type { SequenceStep } from './steps.ts'

const SCROLL_AMOUNT = 5
const READS = 4
/**
 * Four reads have three pauses between them, so a read that keeps failing adds at most 1.5 seconds
 * of waiting to the reads themselves.
 */
const REREAD_MS = 500
const DIRECTIONS = ['up', 'down', 'left', 'right']

const NO_TARGET = failure(
  'no_target',
  'No such control is in sight. If it is further down the page, scroll with its label as text first.',
)
const OLD_INDEX = failure(
  'no_target',
  'The index and the label name different controls. Take the index from the latest list.',
)
const SEVERAL = failure(
  'no_target',
  'The page has several controls with this label, and such a press cannot be undone. Name the right one by its index.',
)
const CHANGED_MEANWHILE = failure(
  'screen_changed',
  'The screen changed while the user was asked; nothing was pressed.',
)

/**
 * The presence of the `index` key decides the route in `send`: with it the act goes to `axAction`,
 * without it to `execAction`. The key must therefore be left out, not set to undefined, when there
 * is no row.
 */
type Input = ToolsetExecInput | { action: 'press' | 'type'; index: number; text?: string }

async function send(sequence: Sequence, input: Input, approved?: HandsQuestion): Promise<StepResult> {
  const { run } = sequence
  const { deps, screen } = run
  // The guard is read inside the call, so a repeated attempt carries the guard of the observation
  // that is current by then.
  const call = () => {
    const { guard } = screen.current()
    return 'index' in input
      ? deps.computerAct.axAction({ ...input, ...guard })
      : deps.computerAct.execAction({ ...input, ...guard })
  }
  const perform = () => run.attempt<ActOutcome>(call, { ok: false })
  const outcome = await performWithConsent(run, perform, (result) => result, approved)
  const error = noteOutcome(run, input.action === 'press' ? 'click' : input.action, outcome)
  // An error with a held question means that the run is to end on that question. Otherwise the
  // prefix `gate-deny` separates a refusal by the gate from an act that failed.
  if (error)
    return run.held
      ? NOT_APPROVED
      : failure(error.startsWith('gate-deny') ? 'gate_denied' : 'act_failed', error)
  // The later steps were written for input that did not happen.
  if (outcome.note) return failure('no_input', outcome.note)
  // Reached only when there is neither an error nor a note, so refused input does not count as
  // emitted.
  sequence.inputEmitted = true
  return DONE
}

const readFocus = ({ run }: Sequence) => run.attempt(run.deps.accessibility.readFocusedElement, null)

/**
 * The index is compared with the label before the refresh, against the list the model saw. Callers
 * tell the two kinds of result apart by `code`, which only a failure has.
 */
async function aimAt(sequence: Sequence, step: SequenceStep): Promise<Aim | StepFailure> {
  if (indexContradictsLabel(sequence.run, step)) return OLD_INDEX
  // A coordinate is checked against the screenshot that it was read from, so that observation must stay.
  const stale = step.coordinate === undefined ? await refreshRows(sequence) : undefined
  return stale ?? (await resolveAim(sequence.run, step)) ?? NO_TARGET
}

/** Repeats a read that fails. The helper that reads the screen may just have been started again. */
async function retried<Value>(
  { run }: Sequence,
  read: () => Promise<Value>,
  hasFailed: (value: Value) => boolean,
): Promise<Value> {
  // The loop has no condition because the fourth read returns whatever it got. The caller must
  // still test the value for failure.
  for (let reads = 1; ; reads++) {
    const value = await read()
    if (!hasFailed(value) || reads === READS) return value
    await sleepAbortable(REREAD_MS, run.request.signal)
  }
}

/** The user may take long to answer, and may use the computer meanwhile. The yes holds only for what they were asked. */
async function isAsAsked(
  sequence: Sequence,
  focused: FocusedElement | null,
  asked: AskedStep,
): Promise<boolean> {
  // Only a failed capture is worth another read. Any failure that remains makes the answer
  // unusable.
  const stale = await retried(
    sequence,
    () => refreshRows(sequence, 'observe'),
    (failure) => failure?.code === 'capture_failed',
  )
  if (stale) return false
  if (focused) {
    const now = await retried(
      sequence,
      () => readFocus(sequence),
      (element) => element === null,
    )
    // Focus that can't be read after all attempts counts as changed, just like focus on another
    // field.
    if (!now || !isSameField(now, focused)) return false
  }
  return asked.isUnchanged()
}

/** Judges an act, and after a question finds its target again. */
async function approve(
  sequence: Sequence,
  step: SequenceStep,
  aim?: Aim,
): Promise<StepFailure | { ok: true; aim?: Aim; approved?: HandsQuestion }> {
  const { run } = sequence
  // Without an aim the act goes to whatever has the focus, so that element is what gets judged and
  // later compared.
  const focused = aim ? null : await readFocus(sequence)
  const targetEl = aim?.row && pressedRow(run.screen.current().elements, aim.row)
  const verdict = await judgeStep(sequence, step, { targetEl, focused })
  if (!verdict.ok) return verdict
  const { asked } = verdict
  if (!asked) return { ok: true, aim }
  const approved = asked.question
  // A point belongs to the screenshot that it was read from, so the screen is not read again.
  if (aim?.point ? await asked.isUnchanged() : await isAsAsked(sequence, focused, asked)) {
    if (!aim || aim.point) return { ok: true, aim, approved }
    // The list was read again, so the row may have a new index. If the row was 12 and is now 14,
    // the press must use 14. When the row is gone, control falls through to the failure below.
    const row = sameRowIn(run.screen.current().elements, aim.row)
    const again = row && aimOfRow(run, row)
    if (again) return { ok: true, aim: again, approved }
  }
  // The answer would otherwise be reused if the model repeats the act within the ten seconds for
  // which a yes is kept. Spending it makes the question go to the user again.
  run.questions.spend(approved)
  endConsent(run)
  return CHANGED_MEANWHILE
}

const clickOn = ({ row, point }: Aim): Input =>
  point ? { action: 'left_click', coordinate: point } : { action: 'press', index: row.index }

export async function click(sequence: Sequence, step: SequenceStep): Promise<StepResult> {
  const aim = await aimAt(sequence, step)
  if ('code' in aim) return aim
  const { elements } = sequence.run.screen.current()
  // An aim at a bare point has no row and so no hold, which also skips the check for several
  // controls with one label.
  const hold = aim.row && labelHold(pressedRow(elements, aim.row), elements)
  const { filledText = '', filledField, submittedText = '' } = sequence
  const pays = sequence.run.request.step?.effect === 'money'
  // A form that was just filled in has a button of its own, but the wrong one of two bills may have been filled in.
  const endsForm = () =>
    filledText !== submittedText &&
    comesAfterField(aim.row!, filledText, elements) &&
    !(pays && repeatsForm(aim.row!, filledField, elements))
  // A destructive hold is guarded even at the end of a form. Any other hold is guarded only if the
  // button does not end the form just filled in.
  const isGuarded = hold && (hold.danger === 'destructive' || !endsForm())
  if (isGuarded && mayMeanAnother(sequence.run, step, aim)) return SEVERAL
  const verdict = await approve(sequence, step, aim)
  if (!verdict.ok) return verdict
  const clicked = await send(sequence, clickOn(verdict.aim ?? aim), verdict.approved)
  // Marked only after a held press went through, so a failed press leaves the form open for
  // another try.
  if (hold && clicked.ok) sequence.submittedText = filledText
  return clicked
}

export async function key(sequence: Sequence, step: SequenceStep): Promise<StepResult> {
  // The normalized combination replaces the step's text for the judgement and is also what gets
  // sent, so the two can't differ.
  const text = plainCombo(trimmedText(step.text ?? step.key))
  if (!text) return failure('bad_step', 'key needs a key in `text`.')
  const verdict = await approve(sequence, { ...step, text })
  return verdict.ok ? send(sequence, { action: 'key', text }, verdict.approved) : verdict
}

async function verifyTyped(sequence: Sequence, text: string): Promise<StepResult> {
  const sleep = (ms: number) => sleepAbortable(ms, sequence.run.request.signal)
  // The read-back has three outcomes: false fails the step, true verifies it, and anything else
  // lets the sequence go on with an unverified result and a note.
  const { pass, observed } = await readBack({ focused: () => readFocus(sequence), sleep }, text, false)
  if (pass === false) return failure('not_typed', observed)
  return pass ? DONE : { ok: true, verified: false, note: observed }
}

export async function type(sequence: Sequence, step: SequenceStep): Promise<StepResult> {
  const text = textOr(step.text, '')
  if (!text) return failure('bad_step', 'The text is empty.')
  // A named target that can't be found must end in a failure. Typing without a target is reserved
  // for steps that name none, and goes to the focused element.
  const hasTarget = ['index', 'label', 'handleId', 'rowId', 'coordinate'].some(
    (field) => step[field] !== undefined,
  )
  const aimed = hasTarget ? await aimAt(sequence, step) : undefined
  if (aimed && 'code' in aimed) return aimed
  const verdict = await approve(sequence, step, aimed)
  if (!verdict.ok) return verdict
  const { aim, approved } = verdict

  // A point has no index to type into, so a click there sets the focus first and the text follows
  // it. The approval goes with the typing.
  const clicked = aim?.point && (await send(sequence, clickOn(aim)))
  if (clicked && !clicked.ok) return clicked
  const index = aim && !aim.point && { index: aim.row.index }
  const typed = await send(sequence, { action: 'type', text, ...index }, approved)
  if (!typed.ok) return typed
  // Without a row the field is known only by its focus, which is read after the typing.
  const field = aim?.row ? controlOfElement(aim.row) : await readFocus(sequence)
  // Text in a search field leaves the form state alone, so a query does not make a later button
  // look like the end of a form.
  if (fieldKind(field ?? {}) !== 'search') {
    sequence.filledText = text
    sequence.filledField = field?.label
    // No button of a page submits a search, or what stands in the browser's own field.
    const isInPage = aim?.row ? !!aim.row.target?.document : !isAddressLabel(field?.label)
    // Equal values mean that nothing waits to be submitted, so `endsForm` in `click` is false for
    // this text.
    if (!isInPage || searches(field?.label ?? '')) sequence.submittedText = text
  }
  // A line break or a tab may have submitted the text or moved the focus.
  return /[\n\t]/.test(text)
    ? { ok: true, verified: false, note: 'not read back' }
    : verifyTyped(sequence, text)
}

export async function scroll(sequence: Sequence, step: SequenceStep): Promise<StepResult> {
  // The computer toolset's own scroll has the second name.
  const asked = trimmedText(step.direction ?? step.scroll_direction).toLowerCase() || 'down'
  // The direction is matched after trimming and lowercasing, so ` Down ` works, while a word
  // outside the list fails the step. An absent direction means down.
  const scroll_direction = DIRECTIONS.find((direction) => direction === asked)
  if (!scroll_direction) return failure('bad_step', `direction must be one of: ${DIRECTIONS.join(', ')}.`)
  const { run } = sequence
  // Uses the current observation without a refresh. A target that isn't found is no failure here:
  // the scroll is sent without a coordinate.
  const aim = await resolveAim(run, step)
  // Scrolling takes a point, not an index, so a row is turned into its centre.
  const coordinate = aim?.point ?? (aim && centreAim(run, aim.row)?.point)
  return send(sequence, {
    action: 'scroll',
    scroll_direction,
    scroll_amount: SCROLL_AMOUNT,
    ...(typeof step.text === 'string' && { scroll_to_text: step.text }),
    ...(coordinate && { coordinate }),
  })
}
