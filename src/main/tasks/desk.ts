/** What background work may do on the user's screen. */
export const desk = {
  /** It never gets a display of its own. */
  isDeskDisplayId: () => false,
  /** Nobody has tried on a Mac yet what this does to the user's windows, so it stays off unless it is asked for. */
  backgroundMutationEnabled: () => process.env.JARN_BACKGROUND_ACTING === '1',
}
