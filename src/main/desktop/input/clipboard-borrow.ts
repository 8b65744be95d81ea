let last: Promise<unknown> = Promise.resolve()
let borrows = 0

/** Runs the work while nothing else in Jarn uses the clipboard. */
export function betweenClipboardBorrows<Result>(work: () => Promise<Result>): Promise<Result> {
  const turn = last.then(work)
  last = turn.catch(() => {})
  return turn
}

/**
 * Serialises work that temporarily uses the clipboard. Otherwise a second caller would save the first one's
 * text as the user's.
 */
export function withClipboardBorrow<Result>(work: () => Promise<Result>): Promise<Result> {
  return betweenClipboardBorrows(() => {
    borrows++
    return work()
  })
}

/** Grows when a borrow begins. After one, the clipboard may hold what Jarn has put there. */
export const clipboardBorrows = (): number => borrows
