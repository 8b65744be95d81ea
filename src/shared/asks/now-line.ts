/** Formats the date and time for a model: "[now] Monday 2026-03-09 14:05, Europe/Zurich". */
export function nowLine(
  at = new Date(),
  timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone,
): string {
  // Intl throws a RangeError for an unknown time zone; the fallback then prints the date's own
  // string form.
  try {
    const parts = new Intl.DateTimeFormat('en-US', {
      weekday: 'long',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
      timeZone,
    }).formatToParts(at)
    const of = Object.fromEntries(parts.map(({ type, value }) => [type, value]))
    const zone = timeZone ? `, ${timeZone}` : ''
    return `[now] ${of.weekday} ${of.year}-${of.month}-${of.day} ${of.hour}:${of.minute}${zone}`
  } catch {
    return `[now] ${at}`
  }
}

/** The local date and time with its offset: "2026-03-09T14:05:00+01:00". */
export function isoWithOffset(at = new Date()): string {
  const offset = -at.getTimezoneOffset()
  const two = (value: number) => String(Math.trunc(Math.abs(value))).padStart(2, '0')
  // Since toISOString writes UTC, the moment is shifted by the offset first, so that its digits
  // read as local time. The slice drops the milliseconds and the "Z".
  const local = new Date(at.getTime() + offset * 60_000).toISOString().slice(0, 19)
  // An offset of -210 gives "-", then 3.5 truncated to "03", then "30".
  return `${local}${offset < 0 ? '-' : '+'}${two(offset / 60)}:${two(offset % 60)}`
}
