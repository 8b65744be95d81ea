/** Messages are compared by their first line, because the rest are server headers with timestamps. */
const updaterLineKey = (message: string) => message.trim().split('\n', 1)[0]!

/** Logs each message of the updater once in a run. */
export function createOnceLine() {
  const seenUpdaterLines = new Set<string>()
  return function onceLine(level: 'log' | 'warn', message: string): void {
    const key = updaterLineKey(message)
    if (seenUpdaterLines.has(key)) return
    seenUpdaterLines.add(key)
    const note = /downgrade is disallowed/i.test(message)
      ? ' (running a newer build than the feed; nothing to do)'
      : ''
    console[level](`[updater] ${message}${note}`)
  }
}
