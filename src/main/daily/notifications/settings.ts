/*
 * Turns any stored or submitted value into complete notification settings and tells whether a
 * moment falls in the quiet hours. Both rely on the same time parser, so a time that passes
 * shaping can also be compared.
 */
import { NOTIFY_KINDS, type NotifySettings, type QuietHours } from '../../../shared/daily/notifications.ts'
import { asObject } from '../../../shared/util/json.ts'

export const DEFAULT_NOTIFY_SETTINGS: NotifySettings = {
  quietHours: { enabled: false, start: '22:00', end: '07:00' },
  muted: [],
}

/** Minutes after midnight, or null when the value is not a time of day. */
function minutesOf(time: unknown): number | null {
  // "7:05" gives 7 * 60 + 5 = 425. Midnight gives 0, so callers must compare with null and not
  // test for a falsy value.
  const match = typeof time === 'string' ? /^([01]?\d|2[0-3]):([0-5]\d)$/.exec(time) : null
  return match && Number(match[1]) * 60 + Number(match[2])
}

export function inQuietHours(quiet: QuietHours, at: number): boolean {
  const start = minutesOf(quiet.start)
  const end = minutesOf(quiet.end)
  if (!quiet.enabled || start === null || end === null || start === end) return false
  const date = new Date(at)
  const minute = date.getHours() * 60 + date.getMinutes()
  // A start after the end spans midnight: with 22:00 to 07:00, 23:30 passes the first test and
  // 06:59 the second.
  return start < end ? minute >= start && minute < end : minute >= start || minute < end
}

/** Returns valid settings for any value. What is missing or invalid comes from `base`. */
export function shapeNotifySettings(raw: unknown, base = DEFAULT_NOTIFY_SETTINGS): NotifySettings {
  const { quietHours, muted } = asObject(raw) ?? {}
  const quiet = asObject(quietHours) ?? {}
  const time = (key: 'start' | 'end') =>
    minutesOf(quiet[key]) === null ? base.quietHours[key] : String(quiet[key])
  return {
    quietHours: {
      enabled: typeof quiet.enabled === 'boolean' ? quiet.enabled : base.quietHours.enabled,
      start: time('start'),
      end: time('end'),
    },
    muted: Array.isArray(muted) ? NOTIFY_KINDS.filter((kind) => muted.includes(kind)) : [...base.muted],
  }
}
