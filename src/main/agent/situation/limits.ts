export const LIMITS = {
  said: 8000,
  title: 160,
  /** With the options that it offers. */
  question: 600,
  attendees: 8,
  hotTools: 8,
  inputShape: 240,
  threadAsks: 8,
  screenTextBytes: 6000,
  terminalTailBytes: 2000,
  /** Above this size, rows that have nothing to do with the ask are dropped. */
  relevanceBytes: 20 * 1024,
  situationBytes: 28 * 1024,
} as const

/** Each is measured from the start of the build. */
export const BUDGETS_MS = { part: 400, sessions: 700, core: 1000 } as const
