/*
 * Turns a file request into Spotlight queries and returns ranked, limited hits. When there are
 * text terms, a query for names runs beside the full one, and enough good names end the search
 * early. Otherwise the full reply is used, joined with the names already found. `mdfind` gets its
 * turn only when the helper has no usable reply to the full query. Hits from either way pass
 * through the same cleaning and ranking.
 */
import type { FileDate } from '../../../shared/asks/local-sources/file-ask.ts'
import type { FileFindRequest, FileFindResult, FileHit } from '../../../shared/connectors/file-find.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { type JsonObject, numberOr } from '../../../shared/util/json.ts'
import { objectsOf, presentFields } from '../../../shared/util/present.ts'
import { cleanFileHits, hitFromHelper } from './search/hits.ts'
import { buildFileQuery } from './search/query.ts'
import { rankFileHits, strongNameHits } from './search/rank.ts'
import { defaultScopes, EXCLUDE_COMPONENTS, EXCLUDE_SUFFIXES } from './search/scopes.ts'

const FILE_FIND_LIMIT = 50
const DEFAULT_LIMIT = 10
const FILE_FIND_TIMEOUT_MS = 4000
const TIMEOUT_RANGE_MS = [200, 10_000] as const
/** What the helper may take to start and to write its reply. */
const KILL_AFTER_MS = 1500
const STRONG_NAME_HITS = 3
/** How the helper looks through the scopes itself, for files that Spotlight has not indexed yet. */
const SCAN = { maxEntries: 20_000, maxDepth: 6 }

export interface FindFilesDeps {
  home: string
  /** The folders that the user has blocked. */
  blocked: { list(): readonly string[]; isBlockedPath(path: string): boolean }
  /** Runs the helper's search; undefined when it gave no reply. */
  helper(input: JsonObject, timeoutMs: number, signal: AbortSignal): Promise<JsonObject | undefined>
  /** Runs the same query with the system's own tool, which tells one date of each file; undefined when it failed. */
  mdfind(
    query: string,
    scopes: readonly string[],
    date: FileDate,
    timeoutMs: number,
  ): Promise<JsonObject[] | undefined>
}
export type FindFiles = (request: FileFindRequest) => Promise<FileFindResult>

/** Finds the user's own files through Spotlight. Blocked folders are never searched or returned. */
export function createFindFiles({ home, blocked, helper, mdfind }: FindFilesDeps): FindFiles {
  return async (request) => {
    const startedAt = performance.now()
    // Only scopes that are blocked themselves go here. A blocked folder inside an allowed scope is
    // passed to the helper and filtered from the hits later.
    const scopes = (request.scopes ?? defaultScopes(home)).filter((scope) => !blocked.isBlockedPath(scope))
    // 3.7 becomes 3 and 80 becomes 50. Both 0 and NaN turn into 1 through `||`, as `clamp` alone
    // need not catch NaN.
    const limit = clamp(Math.floor(request.limit ?? DEFAULT_LIMIT) || 1, 1, FILE_FIND_LIMIT)
    const timeoutMs = clamp(request.timeoutMs ?? FILE_FIND_TIMEOUT_MS, ...TIMEOUT_RANGE_MS)
    if (scopes.length === 0)
      return { ok: false, error: 'blocked', hits: [], total: 0, ms: 0, via: 'none', scopes: [] }

    // The time is read once, so both queries work with the same "now".
    const nowMs = request.nowMs ?? Date.now()
    const query = buildFileQuery({ ...request, nowMs })
    const stop = new AbortController()

    async function search(text: string) {
      const input = {
        query: text,
        scopes,
        blocked: blocked.list(),
        scan: SCAN,
        timeoutMs,
        excludeComponents: [...EXCLUDE_COMPONENTS],
        excludeSuffixes: EXCLUDE_SUFFIXES,
        ...presentFields({ sortBy: request.sortBy }),
      }
      // A rejection becomes undefined, like any unusable reply. It also keeps `searching` from
      // rejecting unhandled when the names return first. The helper gets 1500 ms beyond its own
      // search time, so it can still deliver what it found.
      const reply = await helper(input, timeoutMs + KILL_AFTER_MS, stop.signal).catch(() => undefined)
      if (reply?.ok !== true || !Array.isArray(reply.hits)) return undefined
      const hits = objectsOf(reply.hits).flatMap((row) => hitFromHelper(row) ?? [])
      const facts = { timedOut: reply.timedOut === true, noise: numberOr(reply.noise, undefined) }
      return { hits, facts: presentFields(facts) as Pick<FileFindResult, 'timedOut' | 'noise'> }
    }
    const ranked = (hits: readonly FileHit[]) =>
      rankFileHits(cleanFileHits(hits, scopes, blocked.isBlockedPath), request, scopes)
    // `total` is counted before the cut to `limit`.
    const found = (hits: readonly FileHit[], via: FileFindResult['via'], more = {}): FileFindResult => ({
      ok: true,
      hits: hits.slice(0, limit),
      total: hits.length,
      via,
      scopes,
      ms: Math.round(performance.now() - startedAt),
      ...more,
    })

    // Not awaited yet, so that it runs while the names are searched.
    const searching = search(query)
    const { textTerms = [], nameTerms = [], contentTerms: _content, ...others } = request
    // The text terms must all be in the name here: "tax" is looked up as a name term, without any
    // search of the contents.
    const named =
      textTerms.length > 0
        ? await search(buildFileQuery({ ...others, nowMs, nameTerms: [...nameTerms, ...textTerms] }))
        : undefined
    if (named) {
      const hits = ranked(named.hits)
      if (strongNameHits(hits, request) >= STRONG_NAME_HITS) {
        // Both searches share this signal. The name search is done, so only the full one is
        // stopped.
        stop.abort()
        return found(hits, 'spotlight', { ...named.facts, contentSkipped: true })
      }
    }
    const whole = await searching
    // The full query can find the same files again, so the joined list has to go through `ranked`
    // as one.
    if (whole) return found(ranked([...(named?.hits ?? []), ...whole.hits]), 'spotlight', whole.facts)

    const date = request.sortBy ?? 'modified'
    const rows = await mdfind(query, scopes, date, timeoutMs).catch(() => undefined)
    if (rows) return found(ranked(rows.flatMap((row) => hitFromHelper(row) ?? [])), 'mdfind')
    // The fields after the spread matter: `found` sets `ok` to true, and this turns it back to
    // false.
    return { ...found([], 'none'), ok: false, error: 'spotlight_unavailable' }
  }
}
