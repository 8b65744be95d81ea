let last: Promise<unknown> = Promise.resolve()

/**
 * Serialises work that temporarily uses the clipboard. Otherwise a second caller would save the first one's
 * text as the user's.
 */
export function withClipboardBorrow<Result>(work: () => Promise<Result>): Promise<Result> {
  const turn = last.then(work)
  last = turn.catch(() => {})
  return turn
}
