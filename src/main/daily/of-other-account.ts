/** Whether what was kept for one account must not be shown to the one that is signed in now. */
export const isOfOtherAccount = (kept: { account?: string }, current: string | undefined): boolean =>
  kept.account !== undefined && current !== undefined && kept.account !== current
