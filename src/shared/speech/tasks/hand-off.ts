/**
 * Words the reasons why a background task can't work in an application's window or in the user's
 * browser. The window function returns whole sentences in Jarn's own voice, while the browser
 * function returns a clause without a full stop, for the caller to build into a sentence. Both put
 * the application's name into a fixed text chosen by the reason, keep no state, and fall back to a
 * general wording.
 */
export type HandoffFallback =
  'unsupported-browser' | 'automation-denied' | 'js-off' | 'no-browser' | 'window-failed'

/** Why a background task can't go on in an application's window. */
export type WindowHandoffMiss =
  | 'background-acting-off'
  | 'unsupported-platform'
  | 'accessibility-off'
  | 'no-window-list'
  | 'no-window-here'
  | 'credential-app'
  | 'terminal'
  | 'user-in-app'
  | 'input-monitoring-off'
  | 'private-api-unavailable'
  | 'cannot-act'

/**
 * `app` goes into the text as it is given, so it has to be a name that reads well at the start of
 * a sentence.
 */
export function windowHandoffMissLine(app: string, reason: WindowHandoffMiss): string {
  switch (reason) {
    case 'accessibility-off':
      return `I can't work in ${app} in the background with Accessibility control turned off in Jarn's privacy settings.`
    case 'credential-app':
      return `${app} handles passwords, so I won't work in it in the background.`
    case 'no-window-here':
      return `${app} has no window open on this desktop, so I can't work in it in the background.`
    case 'terminal':
      return `${app} is a terminal, so I won't type into it in the background.`
    // The one answer that promises to wait; the others turn the work down or say what stands in
    // its way.
    case 'user-in-app':
      return `You're in ${app} right now, so I'll wait for you there.`
    case 'input-monitoring-off':
      return `I can't tell when you use ${app}, so I won't work in it in the background. Turning on Input Monitoring for Jarn in System Settings lets me.`
    case 'private-api-unavailable':
      return `This Mac doesn't let me work in ${app}'s window in the background.`
    case 'cannot-act':
      return `I couldn't read ${app}'s window well enough to work in it in the background.`
    // Covers `background-acting-off`, `unsupported-platform` and `no-window-list`. A reason that
    // is added to the type later also lands here, without a compile error.
    default:
      return `I can't work in ${app} in the background on this computer.`
  }
}

/** Says, as a clause, why a task does not work in the user's own browser. */
export function handoffFallbackWhy({
  app = "the user's browser",
  fallbackReason,
}: {
  /**
   * The default name replaces only `undefined`; an empty string would stay and leave the clause
   * without a subject.
   */
  app?: string
  fallbackReason?: HandoffFallback
}): string {
  switch (fallbackReason) {
    case 'unsupported-browser':
      return `${app} cannot be driven from the background yet`
    case 'automation-denied':
      return `Jarn is not allowed to control ${app}`
    case 'js-off':
      return `${app} has "Allow JavaScript from Apple Events" turned off`
    case 'no-browser':
      return `${app} is not open`
    case 'window-failed':
      return `a new ${app} window could not be opened`
    // The five reasons of the type have their own cases, so this is for a call without a reason.
    default:
      return `${app} could not be used`
  }
}
