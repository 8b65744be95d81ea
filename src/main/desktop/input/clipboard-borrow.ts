let last: Promise<unknown> = Promise.resolve()

/**
 * For whoever writes the clipboard and reads it again, or puts back what was there: one at a time, or the second
 * would take the first one's text for the user's own.
 */
export function withClipboardBorrow<Result>(work: () => Promise<Result>): Promise<Result> {
  const turn = last.then(work)
  last = turn.catch(() => {})
  return turn
}
