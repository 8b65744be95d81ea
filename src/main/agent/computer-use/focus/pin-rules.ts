import type { Display, Point } from '../../../../platform/screen.ts'
import { normalizeCombo } from '../../../../shared/desktop/keys.ts'
import { isAppSwitchChord } from '../../../desktop/focus/app-switch-chord.ts'
import { type AppRef, sameApp } from '../../../desktop/focus/same-app.ts'
import type { TaskPinState } from '../../../desktop/focus/task-focus-pin.ts'
import { textInputAllowed } from '../../../desktop/focus/task-focus-verdict.ts'

const NON_WRITING_KEY_RE = /^(?:escape|tab|up|down|left|right|home|end|pageup|pagedown|f\d+)$/
const EDITING_CHORD_RE = /^(?:cmd|ctrl)\+(?:\w+\+)*(?:v|x|enter|backspace|delete)$/

/** Whether an action writes, removes or submits text. */
export function isTextInputAction(action: string, text: string): boolean {
  if (action === 'type') return true
  const chord = action === 'key' || action === 'hold_key' ? normalizeCombo(text) : undefined
  if (!chord) return false
  const isCommand = chord.modifiers.some((name) => name === 'cmd' || name === 'ctrl')
  return isCommand ? EDITING_CHORD_RE.test(chord.signature) : !NON_WRITING_KEY_RE.test(chord.key)
}

/** The app switcher, the system's search, and hiding the app. */
export const leavesAppChord = (combo: string): boolean =>
  isAppSwitchChord(combo) || ['cmd+space', 'cmd+h'].includes(normalizeCombo(combo)?.signature ?? '')

/** The Dock takes the part of a display that is beside or below its work area. */
export const isLauncherClick = ({ x, y }: Point, { workArea }: Pick<Display, 'workArea'>): boolean =>
  y >= workArea.y && (y >= workArea.y + workArea.height || x < workArea.x || x >= workArea.x + workArea.width)

export const isTaskApp = ({ armed, askApp, pinned }: TaskPinState, app: AppRef): boolean =>
  armed && (sameApp(askApp, app) || sameApp(pinned, app))

/** A run that has neither chosen nor observed an app may press no menu. */
export const menuPressAllowed = (state: TaskPinState, app: AppRef): boolean =>
  isTaskApp(state, app) || ((state.seed !== null || state.chosen.length > 0) && textInputAllowed(state, app))
