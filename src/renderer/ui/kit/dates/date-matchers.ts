/**
 * Days that can't be chosen: one day as ISO text, a function of it, the days from one to another (both included), days of
 * the week (0 is Sunday), or all days before or after one.
 */
export type DateMatcher =
  | string
  | ((date: string) => boolean)
  | { from: string; to: string }
  | { weekday: readonly number[] }
  | { before: string }
  | { after: string }

function matchesOne(date: string, matcher: DateMatcher): boolean {
  if (typeof matcher === 'string') return date === matcher
  if (typeof matcher === 'function') return matcher(date)
  if ('from' in matcher) return date >= matcher.from && date <= matcher.to
  if ('weekday' in matcher) return matcher.weekday.includes(new Date(`${date}T00:00Z`).getUTCDay())
  return 'before' in matcher ? date < matcher.before : date > matcher.after
}

export const matchesDate = (date: string, matchers: readonly DateMatcher[]) =>
  matchers.some((matcher) => matchesOne(date, matcher))
