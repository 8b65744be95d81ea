const ENTRY = /^\d{4}-\d\d-\d\d (\d\d:\d\d:\d\d)\S*\s+(\w{1,2})\s+(?:\S+\[[\da-f:]+\]\s*)?(.*)$/
const MAX_LOG_LINES = 12

/** The lines of the system's log that say most: errors first, then the newest. They come back oldest first. */
export function pickLogLines(text: string, maxLines = MAX_LOG_LINES) {
  const entries = text.split('\n').flatMap((line, at) => {
    const [, time, type = '', message = ''] = ENTRY.exec(line) ?? []
    return time ? [{ at, text: `${time} ${type} ${message}`, message, isError: /^[EF]$/.test(type) }] : []
  })
  const errors = entries.filter(({ isError }) => isError)
  const chosen = new Map<string, (typeof entries)[number]>()
  for (const entry of [...errors.toReversed(), ...entries.toReversed()])
    if (chosen.size < maxLines && !chosen.has(entry.message)) chosen.set(entry.message, entry)
  const lines = [...chosen.values()].sort((a, b) => a.at - b.at).map((entry) => entry.text)
  return { lines, seen: entries.length, errors: errors.length }
}
