/**
 * Words an instant as the clock of a given zone, or of the system's zone if none is given. The
 * wall clock is held as a Date shifted by the zone's offset, so it must be read with the UTC
 * methods only; local getters would shift it twice. A zone that Intl rejects makes localIso and
 * todayWords throw, while localTimezoneLabel catches this.
 */
const pad = (value: number) => String(value).padStart(2, '0')

function partsOf(ms: number, options: Intl.DateTimeFormatOptions) {
  const parts = new Intl.DateTimeFormat('en-US', options).formatToParts(ms)
  return (type: Intl.DateTimeFormatPartTypes) => parts.find((part) => part.type === type)?.value ?? ''
}

/** The wall clock of a zone, as the UTC instant that shows the same date and time. */
function wallClock(ms: number, timeZone?: string): Date {
  const second = Math.floor(ms / 1000) * 1000
  // getTimezoneOffset is positive west of Greenwich, hence the minus.
  if (!timeZone) return new Date(second - new Date(ms).getTimezoneOffset() * 60_000)
  const offset = partsOf(ms, { timeZone, timeZoneName: 'longOffset' })('timeZoneName')
  // "GMT-08:00" gives minus 480 minutes. Plain "GMT" does not match, so the defaults make the
  // offset zero.
  const [, sign = '+', hours = 0, minutes = 0] = /([+-])(\d\d):(\d\d)/.exec(offset) ?? []
  return new Date(second + Number(`${sign}1`) * (Number(hours) * 60 + Number(minutes)) * 60_000)
}

/** "2025-03-04T15:07:09-08:00" */
export function localIso(ms: number, timeZone?: string): string {
  const wall = wallClock(ms, timeZone)
  // The wall clock has lost its milliseconds, so the difference can be almost a second off a whole
  // minute; rounding removes that.
  const offset = Math.round((wall.getTime() - ms) / 60_000)
  const size = Math.abs(offset)
  return `${wall.toISOString().slice(0, 19)}${offset < 0 ? '-' : '+'}${pad(Math.floor(size / 60))}:${pad(size % 60)}`
}

function dayWords(wall: Date): string {
  // "Tue, 04 Mar 2025 …" becomes "Tue Mar 4".
  const [weekday, day, month] = wall.toUTCString().replace(',', '').split(' ')
  return `${weekday} ${month} ${Number(day)}`
}

/** "Tue Mar 4 2025, 3:07 PM; tomorrow is Wed Mar 5" */
export function todayWords(ms: number, timeZone?: string): string {
  const wall = wallClock(ms, timeZone)
  const hour = wall.getUTCHours()
  const time = `${hour % 12 || 12}:${pad(wall.getUTCMinutes())} ${hour < 12 ? 'AM' : 'PM'}`
  // Shifted time has no daylight saving changes, so 24 hours always lead to the next date.
  const tomorrow = new Date(wall.getTime() + 24 * 3_600_000)
  return `${dayWords(wall)} ${wall.getUTCFullYear()}, ${time}; tomorrow is ${dayWords(tomorrow)}`
}

/** "PST (America/Los_Angeles)"; empty for a zone that does not exist. */
export function localTimezoneLabel(ms: number, timeZone?: string): string {
  try {
    const zone = timeZone || new Intl.DateTimeFormat().resolvedOptions().timeZone
    const short = partsOf(ms, { timeZone: zone, timeZoneName: 'short' })('timeZoneName')
    return short && zone ? `${short} (${zone})` : short || zone || ''
  } catch {
    return ''
  }
}
