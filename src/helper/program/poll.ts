/** Calls `look` again and again: often while somebody depends on it, and rarely otherwise. */
export function startPoll(look: () => void, everyMs: { closely: number; rarely: number }) {
  let pauseMs = everyMs.rarely
  let timer = setTimeout(next, pauseMs)

  function next(): void {
    look()
    timer = setTimeout(next, pauseMs)
  }

  return function setPace(pace: keyof typeof everyMs): void {
    if (everyMs[pace] === pauseMs) return
    pauseMs = everyMs[pace]
    clearTimeout(timer)
    next()
  }
}
