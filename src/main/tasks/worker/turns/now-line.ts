/** The local time for the model, such as "[now] Monday 2026-12-28 09:05, Europe/Berlin". */
export function nowLine(
  at: Date = new Date(),
  timeZone: string | undefined = Intl.DateTimeFormat().resolvedOptions().timeZone,
): string {
  // An unknown time zone or an invalid date makes Intl throw a RangeError. The catch then uses the
  // date's own string form, so the caller still gets a line.
  try {
    // The h23 cycle writes midnight as 00, and parts are picked by type below because en-US would
    // put the month first.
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
    const part = (type: Intl.DateTimeFormatPartTypes) => parts.find((each) => each.type === type)?.value
    const zone = timeZone ? `, ${timeZone}` : ''
    return `[now] ${part('weekday')} ${part('year')}-${part('month')}-${part('day')} ${part('hour')}:${part('minute')}${zone}`
  } catch {
    return `[now] ${at}`
  }
}
