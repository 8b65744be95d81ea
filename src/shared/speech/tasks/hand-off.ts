export type HandoffFallback =
  'unsupported-browser' | 'automation-denied' | 'js-off' | 'no-browser' | 'window-failed'

/** For an ask in an application whose windows background tasks can't use. */
export const windowHandoffMissLine = (app: string): string =>
  `I can't work in ${app} in the background on this computer.`

/** Says, as a clause, why a task does not work in the user's own browser. */
export function handoffFallbackWhy({
  app = "the user's browser",
  fallbackReason,
}: {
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
    default:
      return `${app} could not be used`
  }
}
