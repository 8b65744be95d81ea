/*
 * Resolves a query to a Spotify item, runs the play script on it and turns the outcome into a
 * result with a sentence to say. A step that fails ends the request with an error code. Results
 * carry more facts the further the request got: first the resolve time, then also the target and
 * the play time.
 */
import { presentFields } from '../../../../shared/util/present.ts'
import type { TemplateRunResult } from '../../scripts/templates.ts'
import type { createSpotifyResolver, SpotifyTarget } from './resolve.ts'

export interface SpotifyPlayResult extends Partial<SpotifyTarget> {
  ok: boolean
  verified: boolean
  track?: string
  artist?: string
  say?: string
  error?: string
  resolveMs?: number
  playMs?: number
}

interface SpotifyPlayDeps {
  isMac: boolean
  resolve: ReturnType<typeof createSpotifyResolver>
  runPlayUri(uri: string): Promise<TemplateRunResult>
  cancelVoiceMediaResume(app: string): Promise<void>
}

/**
 * A playlist or album goes by its title, because the current track is just one of its items. Other
 * kinds go by the track. Each falls back to the other, and with neither the sentence is "Playing
 * on Spotify."
 */
function formatSpotifyPlaySay({ kind, title }: SpotifyTarget, track: string, artist: string): string {
  const byTrack = track && `"${track}"${artist && ` by ${artist}`}`
  const what = kind === 'playlist' || kind === 'album' ? title || byTrack : byTrack || title
  return `Playing ${what && `${what} `}on Spotify.`
}

/** Finds an item through the backend and plays it in the Spotify app. */
export async function playOnSpotify(
  { query, kind, signal }: { query: string; kind?: string; signal?: AbortSignal },
  deps: SpotifyPlayDeps,
): Promise<SpotifyPlayResult> {
  const failed = (error: string) => ({ ok: false, verified: false, error })
  if (!deps.isMac) return failed('unsupported_platform')
  const resolved = await deps.resolve(query, { kind, signal })
  const resolveMs = resolved.ms
  if (!resolved.ok) return { ...failed(resolved.error), resolveMs }
  // A cached or direct target is returned without a look at the signal, so an abort is checked
  // here, before the player is touched.
  if (signal?.aborted) return { ...failed('aborted'), resolveMs }

  await deps.cancelVoiceMediaResume('Spotify')
  const { target } = resolved
  const startedAt = performance.now()
  const run: TemplateRunResult = await deps.runPlayUri(target.uri).catch(() => failed('script_failed'))
  const facts = { ...target, resolveMs, playMs: Math.round(performance.now() - startedAt) }
  if (!run.ok || !run.verified) return { ...failed(run.error ?? 'not_playing'), ...facts }
  // The fields are separated by tabs, state first: 'playing\tRiver\tJoni' gives the track River
  // and the artist Joni.
  const [, track = '', artist = ''] = (run.out ?? '').split('\t').map((field) => field.trim())
  const say = formatSpotifyPlaySay(target, track, artist)
  return { ok: true, verified: true, ...facts, ...presentFields({ track, artist }), say }
}
