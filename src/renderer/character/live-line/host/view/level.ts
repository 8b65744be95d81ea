const LEVEL_INTERVAL_MS = 33

/** Passes a level on at most once in 33 ms. A run of silence is passed on once, and without delay. */
export function throttleLevel(send: (level: number) => void): (level: number) => void {
  let wasSilent = false
  let sentAt = -Infinity
  return (level) => {
    const isSilent = level <= 0
    const isDue = isSilent ? !wasSilent : Date.now() - sentAt >= LEVEL_INTERVAL_MS
    wasSilent = isSilent
    if (!isDue) return
    sentAt = Date.now()
    send(level)
  }
}
