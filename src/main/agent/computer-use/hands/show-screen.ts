/*
 * Reads the screen for a turn and makes of it either the content for the model or the ending of
 * the run. Observing comes first, with retries and a wait for dialogs; then denied permissions, a
 * failed capture, a remaining dialog and a switched app are checked in that order. Only when all
 * of them pass is `run.shown` replaced, the record by which later code reads the model's
 * coordinates and finds unseen text. Content is an array and an ending is a plain object, which is
 * how a caller can tell them apart.
 */
import type { TurnMessage } from '../../../../shared/backend/protocol/computer-turn.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { HandsResult } from '../../tools/hands-contract.ts'
import { storeFrame } from './frames.ts'
import type { Run } from './run.ts'
import type { Observation } from './run-screen.ts'

/**
 * Counts all failed captures including the first, so 3 means two retries.
 */
const CAPTURE_ATTEMPTS = 3
const CAPTURE_RETRY_MS = 200
const DIALOG_WAIT_MS = 45_000
const DIALOG_POLL_MS = 400

export const DENIED = {
  screen: {
    error: 'screen_denied',
    summary: 'Screen Recording is off for Jarn, so it can’t see the screen.',
  },
  input: {
    error: 'input_denied',
    summary: 'Accessibility is off for Jarn, so it can’t click and type.',
  },
}

export type Ending = Omit<HandsResult, 'receipts' | 'lastFrameRef'>

export const needsUser = (question: string, choices?: string[]): Ending => ({
  status: 'needs_user',
  summary: question,
  heldQuestion: { question, ...(choices?.length && { choices }) },
})

/** Retries a failed capture, and waits while a system dialog is on screen for the user to answer. */
async function observePatiently(run: Run): Promise<Observation> {
  const { deps, screen, request } = run
  const startedAt = deps.now()
  let observation = await screen.fresh()
  for (let failures = 1; ; observation = await screen.observe()) {
    const { ok, denied, systemDialog } = observation.capture
    // A credential dialog is not waited for but returned at once, and showScreen then hands it to
    // the user. Other dialogs get 45 seconds, counted from the start of the observing and not from
    // when the dialog appeared.
    const waitsForDialog =
      ok && !!systemDialog && systemDialog.kind !== 'credential' && deps.now() - startedAt < DIALOG_WAIT_MS
    // `failures++` is reached only for a capture that failed without a denial, so waiting for a
    // dialog uses up no attempts. A denial returns at once.
    if (!waitsForDialog && (ok || denied || failures++ >= CAPTURE_ATTEMPTS)) return observation
    const pauseMs = waitsForDialog ? DIALOG_POLL_MS : CAPTURE_RETRY_MS
    await sleepAbortable(pauseMs, request.signal)
    // Counts the pauses only, not the time that the captures take.
    run.waitedMs += pauseMs
  }
}

/** The user works in another application now. A background task may go on behind it, and otherwise they are asked. */
async function leaveFront(run: Run, front: string): Promise<Ending> {
  const { deps, request, shown } = run
  // `shown` must be set here; showScreen checks that before it calls.
  const { app } = shown!.observation
  const handoff = { askId: request.askId, app, observed: shown!.window, goal: request.task, front }
  // A handoff that fails or is turned down ends in the question below, so the user is asked
  // instead of the task being dropped.
  const handed = await run.attempt(() => deps.handoffToBackground(handoff), null)
  if (handed?.ok)
    return {
      status: 'failed',
      // So the planner doesn't look for another way to do it.
      error: 'still_working',
      summary: `The user switched to ${front}, so a background task goes on with this in ${app} and reports when it is done. Do nothing more of it here, and tell the user so.`,
    }
  return needsUser(`You switched to ${front}, so I stopped. Should I go on in ${app}?`, ['Yes', 'No'])
}

/** Observes the screen for a turn. Returns what the model is shown, or how the run ends when it cannot go on. */
export async function showScreen(run: Run): Promise<TurnMessage['content'] | Ending> {
  const { deps, request, shown } = run
  const observation = await observePatiently(run)
  const { capture, app, url } = observation
  if (capture.denied) return { status: 'failed', ...DENIED[capture.denied] }
  if (!capture.ok)
    return {
      status: 'failed',
      error: 'capture_failed',
      summary: `The screen could not be read (${capture.error ?? 'no answer'}).`,
    }
  // The dialog has outlasted the wait or asks for credentials, so its line becomes the question.
  if (capture.systemDialog) return needsUser(capture.systemDialog.line)
  // A lost front alone does not end the run. If the app shown last is in front again, the flag is
  // cleared and the turn goes on.
  if (run.lostFront && shown && shown.observation.app !== app) return leaveFront(run, app)
  run.lostFront = false

  // Without a stored frame the model still gets the text, and `lastFrameRef` keeps pointing to the
  // earlier picture.
  const frame = await run.attempt(() => storeFrame(deps, request.askId, capture), undefined)
  run.shown = { observation, frame, window: deps.computerAct.lastObserved()?.owner }
  const heading = [
    `Front app: ${app || 'unknown'}`,
    url && `Page: ${url}`,
    frame && `Screenshot: ${frame.modelW}x${frame.modelH}`,
  ]
  // The text is recorded with its page or app as the source before the model receives it.
  if (capture.axText) deps.outflow(request.askId).read({ text: capture.axText, from: url || app })
  const text = { type: 'text', text: [...heading, capture.axText].filter(Boolean).join('\n') }
  if (!frame) return [text]
  run.lastFrameRef = frame.ref
  deps.backend.turnClient?.prepareFrame(frame.ref)
  return [{ type: 'frame', id: frame.ref }, text]
}
