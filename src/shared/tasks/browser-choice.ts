import type { HandoffFallback } from '../speech/tasks/hand-off.ts'

/** In which browser a task works. */
export interface HandoffBrowserChoice {
  /** The user's own browser, Jarn's signed-in one, or the task's own, which is signed in nowhere. */
  mode: 'user' | 'jarn' | 'headless'
  /** The name of the user's browser. */
  app?: string
  /** The user's browser is closed, and is started hidden for the task. */
  launch?: 'firefox' | 'applescript'
  /** "desk" is a display out of the user's sight. */
  placement?: 'beside' | 'desk'
  /** Absent while the user works at the computer. */
  busy?: false
  /** The user works in that very browser, so the task stays out of it. */
  sameBrowser?: true
  /** Why it is not the user's browser. */
  fallbackReason?: HandoffFallback
  detail?: string
  /** Why it is not on the desk. */
  deskReason?: string
}

/** Whether the task works in a tab of the user's front window, where the user sees it. */
export const worksBesideUser = (choice?: HandoffBrowserChoice): boolean =>
  choice?.mode === 'user' && choice.placement === 'beside' && choice.busy === false
