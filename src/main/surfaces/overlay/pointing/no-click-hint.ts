const HINT_INTERVAL_MS = 60_000

/** Returns a function that shows the hint, at most once a minute. */
export function createNoClickHint(notice: (line: string) => void): () => void {
  let shownAt = Number.NEGATIVE_INFINITY
  return function hintNoClick() {
    if (Date.now() - shownAt < HINT_INTERVAL_MS) return
    shownAt = Date.now()
    notice('Circle by moving the mouse while you hold the keys. No click needed.')
    console.log('[jarn-pointing] hold cancelled mid-stroke (a click) → no-click hint shown')
  }
}
