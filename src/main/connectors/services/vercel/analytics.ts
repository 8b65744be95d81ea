/*
 * Builds the address of a Vercel analytics query, reads the counts out of its reply and words them
 * as a sentence. Nothing here sends a request: the caller does that between building the address
 * and parsing the reply. A count that the reply lacks stays absent and the sentence leaves it out,
 * so a missing number doesn't turn into a zero.
 */
import { asObject, numberOr } from '../../../../shared/util/json.ts'
import { definedFields } from '../../../../shared/util/present.ts'

export interface AnalyticsQuery {
  token: string
  projectId: string
  /** Named in the summary in place of the project. */
  domain?: string
  team?: string
  since: number
  until: number
}

export interface AnalyticsNumbers {
  pageviews?: number
  visitors?: number
}

const TEAM_ID = /^team_[a-z\d]+$/i

/** A team is named by its id or by its short name. */
export const teamParameter = (team: string | undefined): Record<string, string> =>
  team ? { [TEAM_ID.test(team) ? 'teamId' : 'slug']: team } : {}

export function vercelAnalyticsUrl(
  { projectId, since, until, team }: Omit<AnalyticsQuery, 'token'>,
  address: string,
): string {
  const period = { since: new Date(since).toISOString(), until: new Date(until).toISOString() }
  return `${address}?${new URLSearchParams({ projectId, ...period, ...teamParameter(team) })}`
}

/** Reads the numbers, which stand at the top, in `data` or in a `total`. */
export function parseVercelAnalytics(reply: unknown): AnalyticsNumbers {
  const top = asObject(reply) ?? {}
  const data = asObject(top.data) ?? top
  const totals = asObject(data.total) ?? data
  // Zero is a valid count, so the search passes over undefined only and not over each falsy value.
  const first = (...values: unknown[]) =>
    values.map((value) => numberOr(value, undefined)).find((value) => value !== undefined)
  const totalOf = (value: unknown) => asObject(value)?.total
  // The order sets which shape wins. For `{ total: { total: 3, devices: 2 } }`, `totals` is the
  // inner object, which gives 3 page views and 2 visitors.
  return definedFields({
    pageviews: first(totals.pageviews, totals.total, totalOf(data.pageviews), data.pageviews),
    visitors: first(totals.visitors, totals.devices, totalOf(data.visitors), data.visitors),
  }) as AnalyticsNumbers
}

function periodOf(days: number): string {
  if (days === 1) return 'today'
  return days === 7 ? 'this week' : `the last ${days} days`
}

const counted = (count: number, thing: string) =>
  `${count.toLocaleString()} ${thing}${count === 1 ? '' : 's'}`

/** One sentence about the numbers. */
export function summarizeVercelAnalytics(
  { visitors, pageviews }: AnalyticsNumbers,
  label: string,
  days = 7,
): string {
  // Only a missing count becomes false and is filtered out. "0 visitors" is a non-empty string and
  // stays.
  const parts = [
    visitors !== undefined && counted(visitors, 'visitor'),
    pageviews !== undefined && counted(pageviews, 'page view'),
  ].filter(Boolean)
  return parts.length > 0
    ? `Vercel Analytics for ${label}: ${parts.join(' and ')} ${periodOf(days)}.`
    : `Vercel Analytics had no numbers to report for ${label} ${periodOf(days)}.`
}
