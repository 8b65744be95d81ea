/** The acts of a sequence that wait, look, arrange a window or go through the browser bridge. */
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../../shared/util/json.ts'
import { objectsOf } from '../../../../../shared/util/present.ts'
import { sleepAbortable } from '../../../../../shared/util/sleep-abortable.ts'
import { isPlacement } from '../../../../desktop/windows/tile-plan.ts'
import { askUser, endConsent, isDanger } from '../consent.ts'
import { countRowsCarrying } from '../finish.ts'
import { normalizeZoomRect } from '../geometry.ts'
import { executeZoom } from '../zoom.ts'
import { callBridge } from './bridge-call.ts'
import { NOT_APPROVED, unseenBeforePayment } from './judge-step.ts'
import { DONE, failure, refreshRows, type Sequence, type StepResult } from './sequence.ts'
import type { SequenceStep } from './steps.ts'

/**
 * The deadline is tested after each look, so a slow observation can make the wait last longer than
 * this.
 */
const WAIT_FOR_MS = 4000
const WAIT_POLL_MS = 150

/**
 * Looks for a label until it is there, or until it is away for kind "gone". The step {"wait_for":
 * "Inbox"} arrives with kind "Inbox", which is then the label, while {"kind": "gone", "label":
 * "Loading"} waits for "Loading" to vanish.
 */
async function expectLabel(sequence: Sequence, step: SequenceStep, limitMs: number): Promise<StepResult> {
  const { deps, screen, request } = sequence.run
  const wantsGone = step.kind === 'gone'
  // In the short form, `kind` is the label itself.
  const label = trimmedText(
    step.label ?? step.text ?? (wantsGone || step.kind === 'appears' ? '' : step.kind),
  )
  // Kind "gone" or "appears" alone names no label, so such a step is refused instead of searching
  // for the word itself.
  if (!label) return failure('bad_step', `${step.op} needs a label.`)
  const deadline = deps.now() + limitMs
  for (;;) {
    // Another app in front, a system dialog or a failed capture ends the wait at once, rather than
    // passing for a missing label.
    const stale = await refreshRows(sequence)
    if (stale) return stale
    const isThere = countRowsCarrying(screen.current().elements, label, textOr(step.role, '')) > 0
    // Done when the label is there and should be, or is away and should be away. The two flags
    // differ in exactly these cases.
    if (isThere !== wantsGone) return DONE
    // Tested after the look and not before it, so a limit of 0 still gives one full look. That is
    // what `assert` relies on.
    if (deps.now() >= deadline)
      return failure(
        `${step.op}_failed`,
        isThere
          ? `"${label}" is still on the screen.`
          : `"${label}" is not in sight. If it may be further down the page, scroll with it as text.`,
      )
    await sleepAbortable(WAIT_POLL_MS, request.signal)
    // Marks the rows as old after the pause, so that the next pass does not judge by the ones it
    // has just searched.
    screen.outdate()
  }
}

export const waitFor = (sequence: Sequence, step: SequenceStep) => expectLabel(sequence, step, WAIT_FOR_MS)

export const assert = (sequence: Sequence, step: SequenceStep) => expectLabel(sequence, step, 0)

export async function zoom(sequence: Sequence, step: SequenceStep): Promise<StepResult> {
  const rect = normalizeZoomRect(step)
  if (!rect) return failure('bad_step', 'zoom needs a region.')
  const zoomed = await executeZoom(sequence.run, rect)
  if (!zoomed.ok) return failure(zoomed.error, 'Zoom failed. Try once more.')
  // The picture leaves through the sequence and not through the step result, so a later zoom in
  // the same sequence replaces this one.
  sequence.zoomFrameRef = zoomed.frameRef
  return DONE
}

/**
 * The act is noted even when it failed, since a failed act may still have changed the screen.
 * `inputEmitted` is only ever switched on here, so a later failure cannot hide that earlier input
 * went out.
 */
function noteChange(sequence: Sequence, op: string, reply: { ok: boolean; error?: string }): StepResult {
  sequence.run.screen.noteAct(op)
  sequence.inputEmitted ||= reply.ok
  return reply.ok ? DONE : failure('act_failed', `${op} failed: ${reply.error ?? 'no answer'}`)
}

export async function tileWindow(sequence: Sequence, step: SequenceStep): Promise<StepResult> {
  const { run, app } = sequence
  const placement = textOr(step.placement, 'maximize')
  // An unknown placement is turned into a failed reply without calling the window code, and still
  // goes through noteChange like any other.
  const reply = isPlacement(placement)
    ? await run.attempt<{ ok: boolean; error?: string }>(
        () => run.deps.windows.tileWindow({ app }, placement),
        { ok: false },
      )
    : { ok: false, error: 'unknown placement' }
  return noteChange(sequence, step.op, reply)
}

export async function domSnapshot(sequence: Sequence): Promise<StepResult> {
  const { run } = sequence
  const reply = await run.attempt(() => callBridge(run.deps.browsers.bridge, 'dom_snapshot', {}), {
    ok: false,
  })
  if (!reply.ok) return failure('act_failed', `dom_snapshot failed: ${reply.error ?? 'no answer'}`)
  // Replaces the nodes of the earlier snapshot, so ids from that one no longer count unless they
  // occur again. They are kept on the run, so a later sequence can use them too. After a failed
  // snapshot the old nodes stay.
  run.domNodes = objectsOf(reply.nodes)
  sequence.domSnapshot = reply
  return DONE
}

type BridgeAct = 'navigate_tab' | 'click_node' | 'fill_node'

/** A node must come from the last snapshot, or the gate could not judge it. */
export async function browserAct(sequence: Sequence, step: SequenceStep): Promise<StepResult> {
  const { run } = sequence
  const { op, url, text } = step
  const nodeId = step.nodeId ?? step.handleId
  const node = run.domNodes.find((each) => each.nodeId === nodeId)
  // Only `navigate_tab` does without a node, because it goes by the URL.
  if (op !== 'navigate_tab' && !node)
    return failure('no_target', 'Take a dom_snapshot first, and name one of its nodes.')
  const target = node && {
    nodeId: String(node.nodeId),
    tabId: textOr(node.tabId, undefined),
    label: textOr(node.label, ''),
  }
  // The two calls differ only in `consented`. `typed` is the text of an earlier fill, so that a
  // click on a submit button can be judged with what it would send.
  const call = (consented: boolean) => {
    const { filledText: typed } = sequence
    const input = { ...target, url, text, typed, consented, signal: run.request.signal }
    return run.attempt(() => callBridge(run.deps.browsers.bridge, op as BridgeAct, input), { ok: false })
  }
  // The first call goes out without consent. A reply with a danger and a question means that the
  // user has to decide before the second call.
  let reply = await call(false)
  const { danger, kind = '', question: asked } = reply
  if (isDanger(danger) && asked) {
    const unseen = kind === 'money' && (await unseenBeforePayment(sequence))
    if (unseen) return unseen
    const question = { kind, question: asked }
    if (!(await askUser(run, question, { danger }))) return NOT_APPROVED
    reply = await call(true)
    // Runs whether or not the second call succeeded, so one yes covers one try and a repeated act
    // has to be asked about again.
    run.questions.spend(question)
    endConsent(run)
  }
  // Only a fill that worked is remembered. Later steps of the sequence are judged with this text
  // and the field's name.
  if (reply.ok && op === 'fill_node') {
    sequence.filledText = textOr(text, '')
    sequence.filledField = target?.label
  }
  return noteChange(sequence, op, reply)
}
