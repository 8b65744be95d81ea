import { isTerminalTarget } from './app-keys.ts'
import { type AppRef, labelOf, sameApp } from './same-app.ts'
import { type TaskPinState, targetOf } from './task-focus-pin.ts'

/** The prefixes of the errors that keep a task in its app. */
export const TASK_FOCUS_REFUSAL_PREFIX = 'task-focus:'

interface TaskFocusRefused {
  kind: 'refuse'
  reason: 'terminal' | 'unchosen' | 'wrong-app'
  /** Where the task works. */
  target: AppRef | null
  front: AppRef
}

type TaskFocusVerdict = { kind: 'ok' } | { kind: 'reactivate'; target: AppRef } | TaskFocusRefused

export interface TaskFocusRefusal {
  ok: false
  focusChanged: true
  error: string
  /** The message for the user when the task ends here. */
  focusStopLine?: string
}

interface FrontFacts {
  /** The front is one of Jarn's own windows. */
  isJarn: boolean
  /** One attempt to bring the task's app back was made for this input. */
  reactivated: boolean
}

const OK: TaskFocusVerdict = { kind: 'ok' }

/** Whether text may go to the front: only where the task chose to be, or began. */
export function textInputAllowed(state: TaskPinState, front: AppRef): boolean {
  const { askApp, pinned, chosen, seed } = state
  if ([askApp, pinned, ...chosen].some((app) => sameApp(app, front))) return true
  if (chosen.length > 0) return false
  return sameApp(seed, front) || (!seed && !askApp)
}

/** The app that refused text should have gone to. */
const textTargetOf = ({ pinned, askApp, chosen, seed }: TaskPinState) =>
  pinned ?? askApp ?? chosen.at(-1) ?? seed

const isForbiddenTerminal = ({ askNamesTerminal, pinned, askApp }: TaskPinState, app: AppRef) =>
  isTerminalTarget(app.name, app.bundle) &&
  !askNamesTerminal &&
  !sameApp(app, pinned) &&
  !sameApp(app, askApp)

/** Judges the front by the app that the run works in. */
function judgeAppFocus(
  state: TaskPinState,
  front: AppRef,
  { isJarn, reactivated }: FrontFacts,
  target: AppRef | null,
): TaskFocusVerdict {
  const refuse = (reason: TaskFocusRefused['reason']) => ({ kind: 'refuse', reason, target, front }) as const
  if (!state.armed || (!isJarn && sameApp(front, state.askApp))) return OK
  if (!target || (!isJarn && sameApp(front, target)))
    return isForbiddenTerminal(state, front) ? refuse('terminal') : OK
  if (isForbiddenTerminal(state, target)) return refuse('terminal')
  return reactivated ? refuse('wrong-app') : { kind: 'reactivate', target }
}

export function judgeTaskFocus(
  state: TaskPinState,
  front: AppRef,
  facts: FrontFacts,
  /** `guarded` input has passed the check of the window that was observed. */
  { textInput, guarded }: { textInput: boolean; guarded: boolean },
): TaskFocusVerdict {
  if (textInput && state.armed && !facts.isJarn && !textInputAllowed(state, front)) {
    const isTerminal = isTerminalTarget(front.name, front.bundle) && !state.askNamesTerminal
    return {
      kind: 'refuse',
      reason: isTerminal ? 'terminal' : 'unchosen',
      target: textTargetOf(state),
      front,
    }
  }
  return guarded ? OK : judgeAppFocus(state, front, facts, targetOf(state))
}

/** Tells the model what was not done, and what to do next. */
export function taskFocusRefusal({ reason, front, target }: TaskFocusRefused): TaskFocusRefusal {
  const app = labelOf(front) || 'an unknown app'
  const home = labelOf(target)
  // The app that would be activated may also be a terminal.
  const terminal = isTerminalTarget(front.name, front.bundle) ? app : home || app
  const texts = {
    terminal: `${terminal} is a terminal and this task did not choose it, so no keys or text were sent there. Nothing was executed. Activate the app this task is working in (ax activate_app) and observe it before any further input; never type into a terminal the user did not ask for.`,
    unchosen: `${app} is in front but this task has not chosen it, so nothing was typed. If you meant to type in ${app} (for example a link opened it), call activate_app ${app} first; otherwise switch back to ${home || 'the app this task is working in'}.`,
    'wrong-app': `this task is working in ${home}, but ${app} is in front and stayed there after one attempt to bring ${home} back. Nothing was executed. Do not retry the input; observe the screen and wait for the user to return to the app.`,
  }
  return { ok: false, focusChanged: true, error: `${TASK_FOCUS_REFUSAL_PREFIX} ${texts[reason]}` }
}
