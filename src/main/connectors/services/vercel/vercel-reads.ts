/*
 * Reads visits, project names and the state of a key from Vercel over one shared GET helper. The
 * exported functions catch their own failures and return an outcome, an empty value or false, so
 * callers need no catch of their own. When a read without a team is refused, finds nothing or
 * gives only zeros, the key's only team is looked up and the read is repeated within it. Requests
 * that serve one call share one deadline.
 */
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { discard } from '../../../backend/call-frame.ts'
import { readJsonObject } from '../../../backend/reply-text.ts'
import { isTimeout } from '../session/failures.ts'
import {
  type AnalyticsNumbers,
  type AnalyticsQuery,
  parseVercelAnalytics,
  summarizeVercelAnalytics,
  teamParameter,
  vercelAnalyticsUrl,
} from './analytics.ts'

const ANALYTICS_PATH = '/v1/query/web-analytics/visits/count'
const READ_TIMEOUT_MS = 8000
const PROJECTS_TIMEOUT_MS = 4000
const KEY_CHECK_TIMEOUT_MS = 5000
const MAX_BYTES = 1_000_000
const MAX_MESSAGE_CHARS = 160
const MAX_PROJECTS = 20
const DAY_MS = 86_400_000

interface VercelAccess {
  fetch: typeof fetch
  /** Without a slash at its end. */
  apiBase: string
  signal?: AbortSignal | undefined
}

export type AnalyticsOutcome =
  ({ ok: true; summary: string } & AnalyticsNumbers) | { ok: false; error: string; status?: number }

/**
 * Ends at whichever comes first, the timeout or the caller's own signal.
 */
const within = (signal: AbortSignal | undefined, timeoutMs: number) =>
  AbortSignal.any([AbortSignal.timeout(timeoutMs), ...(signal ? [signal] : [])])

/**
 * A redirect makes the request fail, so the key goes to no address but the one given.
 */
const get = (send: typeof fetch, address: string, key: string, signal: AbortSignal) =>
  send(address, {
    headers: { Authorization: `Bearer ${key}`, Accept: 'application/json' },
    redirect: 'error',
    signal,
  })

/** Returns the reply of a read that succeeded, else an empty object. */
async function getObject(...request: Parameters<typeof get>): Promise<JsonObject> {
  const response = await get(...request)
  if (response.ok) return (await readJsonObject(response, MAX_BYTES)) ?? {}
  // The body of a failed reply is of no use here, so it is dropped unread.
  discard(response)
  return {}
}

/** Returns the id of the key's only team, or "" when it has none or several. */
export async function tokenTeam(
  send: typeof fetch,
  key: string,
  apiBase: string,
  signal: AbortSignal,
): Promise<string> {
  try {
    // A limit of 2 is enough to tell one team from several without loading them all.
    const teams = objectsOf((await getObject(send, `${apiBase}/v2/teams?limit=2`, key, signal)).teams)
    return teams.length === 1 ? textOr(teams[0]!.id, '') : ''
  } catch {
    return ''
  }
}

/** Returns the names of the projects that the key can read. Never rejects. */
export async function listVercelProjects(
  { fetch: send, apiBase, signal }: VercelAccess,
  key: string,
  team?: string,
): Promise<string[]> {
  // Made once and passed to each request, so that up to three of them (list, team, list again)
  // share the 4 seconds.
  const end = within(signal, PROJECTS_TIMEOUT_MS)
  async function list(inTeam?: string): Promise<string[]> {
    const query = new URLSearchParams({ limit: String(MAX_PROJECTS), ...teamParameter(inTeam) })
    const { projects } = await getObject(send, `${apiBase}/v10/projects?${query}`, key, end)
    const names = objectsOf(projects).map(({ name }) => textOr(name, ''))
    return names.filter(Boolean).slice(0, MAX_PROJECTS)
  }
  try {
    const names = await list(team)
    // An empty list without a team can mean that the projects belong to one, which is worth a
    // second try. A team that the caller named is final.
    if (names.length > 0 || team) return names
    const own = await tokenTeam(send, key, apiBase, end)
    return own ? await list(own) : []
  } catch {
    return []
  }
}

/** Whether Vercel refuses the key itself, and not only a project. */
export async function keyRejected(
  { fetch: send, apiBase, signal }: VercelAccess,
  key: string,
): Promise<boolean> {
  try {
    const response = await get(send, `${apiBase}/v2/user`, key, within(signal, KEY_CHECK_TIMEOUT_MS))
    discard(response)
    // A failed request or another status gives false, so an outage doesn't count as a refused key.
    return response.status === 401 || response.status === 403
  } catch {
    return false
  }
}

interface AnalyticsRead {
  status: number
  message?: string
  /** Absent when the read failed. */
  numbers?: AnalyticsNumbers
}

/**
 * Zero and missing are treated alike: both may mean that the read ran outside the right team.
 */
const isEmpty = ({ numbers }: AnalyticsRead) => !numbers?.pageviews && !numbers?.visitors

/** Reads the numbers of a project. A key that belongs to one team only is used within it. Never rejects. */
export async function fetchVercelAnalytics(
  { fetch: send, apiBase, signal }: VercelAccess,
  query: AnalyticsQuery,
): Promise<AnalyticsOutcome> {
  const { token, projectId, domain, since, until } = query
  if (!token || !projectId) return { ok: false, error: 'Missing Vercel token or project.' }
  // Covers the first read, the team lookup and the second read together, so the retry can't
  // lengthen the wait beyond 8 seconds.
  const end = within(signal, READ_TIMEOUT_MS)

  async function read(team = query.team): Promise<AnalyticsRead> {
    const address = vercelAnalyticsUrl({ ...query, ...(team && { team }) }, apiBase + ANALYTICS_PATH)
    const response = await get(send, address, token, end)
    const { ok, status } = response
    // With an error status the body only adds a message, so a body that can't be read is ignored
    // and the status still gets out. With a good status the same failure is thrown on to the outer
    // catch.
    const reply = await readJsonObject(response, MAX_BYTES).catch((error) => {
      if (ok) throw error
      return null
    })
    if (!ok)
      return { status, message: textOr(asObject(reply?.error)?.message, '').slice(0, MAX_MESSAGE_CHARS) }
    if (!reply) throw new Error('The reply is no JSON object.')
    return { status, numbers: parseVercelAnalytics(reply) }
  }

  try {
    let found = await read()
    // A 401 is left out, since it concerns the key and a team would not help.
    const mayBeTeams = found.numbers ? isEmpty(found) : found.status === 403 || found.status === 404
    const team = !query.team && mayBeTeams && (await tokenTeam(send, token, apiBase, end))
    if (team) {
      const inTeam = await read(team)
      // The team's reply replaces a failed read even when it holds only zeros, but replaces a read
      // that worked only when it has a count above zero. So zeros followed by a 404 in the team
      // stay zeros.
      if (inTeam.numbers && (!found.numbers || !isEmpty(inTeam))) found = inTeam
    }
    const { status, message, numbers } = found
    if (!numbers)
      return { ok: false, status, error: `Vercel returned ${status}.${message ? ` ${message}` : ''}` }
    // Turns the period back into whole days for the sentence. A period under half a day would
    // round to 0 and is raised to 1, which reads as "today".
    const days = Math.max(1, Math.round((until - since) / DAY_MS))
    return { ok: true, summary: summarizeVercelAnalytics(numbers, domain || projectId, days), ...numbers }
  } catch (error) {
    return { ok: false, error: isTimeout(error) ? 'Vercel timed out.' : 'Could not reach Vercel.' }
  }
}
