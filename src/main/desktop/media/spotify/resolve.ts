/*
 * Turns a query into a Spotify target. A link or URI is parsed locally, and other words are looked
 * up in a cache and then through the backend. The backend's URI passes the same parser as a user's
 * link, so both give a URI rebuilt from kind and id. Failures come back as error codes and are not
 * cached, so the next request asks again.
 */
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { CallAsUser } from '../../../backend/call-as-user.ts'
import { SPOTIFY_URI_RE } from '../../scripts/templates.ts'

const WEB_PLAYER = 'https://open.spotify.com/'
/**
 * Skips a language segment and a query string: a path of /intl-de/track/ID?si=1 gives the kind
 * track and the id ID.
 */
const SPOTIFY_URL_RE =
  /^https:\/\/open\.spotify\.com\/(?:intl-[a-z-]+\/)?([a-z]+)\/([a-z\d]+)\/?(?:[?#]\S*)?$/i
const QUERY_MAX = 160
const TITLE_MAX = 140
const CACHE_MAX = 100
const CACHE_TTL_MS = 30 * 60_000
const RESOLVE_TIMEOUT_MS = 5000
const CALL_ERRORS: Record<string, string> = {
  'signed-out': 'signed_out',
  'not-configured': 'disallowed_supabase_host',
  timeout: 'timeout',
  aborted: 'timeout',
}

export interface SpotifyTarget {
  uri: string
  kind: string
  /** Empty for a link that the user gave. */
  title: string
  url: string
}

export type SpotifyResolveResult = { ms: number } & (
  | { ok: true; target: SpotifyTarget }
  | { ok: false; error: string }
)

function extractDirectSpotifyUri(raw: string): SpotifyTarget | undefined {
  // A web link is first rewritten as spotify:kind:id, so one pattern judges both forms. Text that
  // is no link passes through unchanged.
  const [, given, id] = SPOTIFY_URI_RE.exec(raw.trim().replace(SPOTIFY_URL_RE, 'spotify:$1:$2')) ?? []
  const kind = given?.toLowerCase()
  return kind
    ? { uri: `spotify:${kind}:${id}`, kind, title: '', url: `${WEB_PLAYER}${kind}/${id}` }
    : undefined
}

/** Returns the function that turns words or a link into an item that Spotify can play. It never rejects. */
export function createSpotifyResolver(callAsUser: CallAsUser, now = Date.now) {
  const cache = new Map<string, { target: SpotifyTarget; at: number }>()

  return async function resolveSpotifyQuery(
    query: string,
    { kind, signal }: { kind?: string; signal?: AbortSignal } = {},
  ): Promise<SpotifyResolveResult> {
    const ask = trimmedText(query, QUERY_MAX)
    if (!ask) return { ok: false, error: 'empty_query', ms: 0 }
    // The kind is part of the key, because the same words can name a track or an album.
    const key = `${kind ?? 'any'}:${ask.toLowerCase()}`
    const kept = cache.get(key)
    const known =
      extractDirectSpotifyUri(ask) ?? (kept && now() - kept.at < CACHE_TTL_MS ? kept.target : undefined)
    if (known) return { ok: true, target: known, ms: 0 }

    const request = { mode: 'spotify_resolve', ask, kind, surface: 'desktop' }
    const {
      status,
      body,
      error = '',
      ms,
    } = await callAsUser('desktop-answer', request, {
      timeoutMs: RESOLVE_TIMEOUT_MS,
      signal,
    })
    // Status 0 comes with an error name instead of an HTTP answer. A name that is not in the table
    // becomes fetch_error.
    if (status === 0) return { ok: false, error: CALL_ERRORS[error] ?? 'fetch_error', ms }
    if (status >= 300) return { ok: false, error: `http_${status}`, ms }
    if (body?.ok !== true || typeof body.uri !== 'string')
      return { ok: false, error: textOr(body?.reason, 'not_found'), ms }
    const found = extractDirectSpotifyUri(body.uri)
    if (!found) return { ok: false, error: 'invalid_uri', ms }
    // The backend's address replaces the one built from the URI only when it points to the web
    // player.
    const url = textOr(body.url, '')
    const target = {
      ...found,
      title: trimmedText(body.title, TITLE_MAX),
      ...(url.startsWith(WEB_PLAYER) && { url }),
    }
    setNewest(cache, key, { target, at: now() }, CACHE_MAX)
    return { ok: true, target, ms }
  }
}
