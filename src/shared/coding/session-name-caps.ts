/** How much of a session is sent to have it named. */
export const SESSION_NAME_BODY_CAPS = {
  doneSummary: 1500,
  projectName: 80,
  firstUserAsk: 300,
  lastUserAsk: 300,
  recentStep: 120,
  recentSteps: 8,
} as const
