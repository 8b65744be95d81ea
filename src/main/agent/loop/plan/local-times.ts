import { trimmedText } from '../../../../shared/util/cut-text.ts'

const ZONE_IN_PARENTHESES = /\(([A-Za-z_]+(?:\/[\w+-]+){1,2})\)/
/** Code and addresses are matched first so that the timestamps inside them stay as they are. */
const UTC_TIMESTAMP =
  /```[\s\S]*?```|`[^`\n]*`|https?:\/\/\S+|\b(\d{4}-\d{2}-\d{2})[T ](\d{2}:\d{2})(?::\d{2}(?:\.\d+)?)?(?:Z| ?UTC| ?GMT|\+00:?00)(?![\w+-])/g
const WANTS_UTC = /\b(?:utc|gmt|zulu|iso[ -]?8601|timestamps?)\b/i

function isKnownZone(timeZone: string | undefined): boolean {
  try {
    return !!timeZone && !!new Intl.DateTimeFormat('en-US', { timeZone })
  } catch {
    return false
  }
}

/** Reads a zone label such as "PST (America/Los_Angeles)", falling back to the system's zone. */
function resolveTimeZone(tz: unknown): string | undefined {
  const label = trimmedText(tz)
  const named = [ZONE_IN_PARENTHESES.exec(label)?.[1], label].find(isKnownZone)
  return named ?? [new Intl.DateTimeFormat().resolvedOptions().timeZone].find(isKnownZone)
}

function formatLocalDate(
  date: Date,
  timeZone: string | undefined,
  offsetMin: number | undefined,
  includeDate: boolean,
): string {
  const byOffset = !timeZone && offsetMin !== undefined
  const text = new Intl.DateTimeFormat('en-US', {
    hour: 'numeric',
    minute: '2-digit',
    ...(includeDate && { month: 'short', day: 'numeric' }),
    ...(byOffset ? { timeZone: 'UTC' } : { timeZone, timeZoneName: 'short' }),
  }).format(byOffset ? date.getTime() + offsetMin * 60_000 : date)
  return text.replaceAll('\u202f', ' ')
}

export const asksForUtc = (said: string): boolean => WANTS_UTC.test(said)

function offsetOf(localIso: string): number | undefined {
  const [, sign, hours, minutes] = /([+-])(\d{2}):(\d{2})$/.exec(localIso) ?? []
  return sign ? Number(`${sign}1`) * (Number(hours) * 60 + Number(minutes)) : undefined
}

/** Rewrites UTC timestamps as local clock times, with the date unless it is today and the year unless it is this one. */
export function localizeUtcTimes(text: string, { tz, now }: { tz?: string; now: string }): string {
  return text.replace(UTC_TIMESTAMP, (match, day?: string, time?: string) => {
    const date = new Date(`${day}T${time}Z`)
    if (!day || Number.isNaN(date.getTime())) return match
    const timeZone = resolveTimeZone(tz)
    const localDay = date.toLocaleDateString('sv-SE', { timeZone })
    const local = formatLocalDate(date, timeZone, offsetOf(now), !now.startsWith(localDay))
    const year = localDay.slice(0, 4)
    return now.startsWith(year) ? local : local.replace(', ', `, ${year}, `)
  })
}
