import { asObject, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { SpotifyPlayer } from '../../desktop/media/spotify/player.ts'
import type { LocalHelper, LocalReply } from './helper.ts'

/** What the person reads of the player's errors. The others have no words of their own. */
const DETAILS = new Map([
  ['signed_out', 'Sign in to Jarn to search and play on Spotify.'],
  ['http_501', 'Only links play on Spotify here'],
  ['not_playing', 'Spotify did not start it'],
])

/** Answers the op "spotify_play" with Jarn's own player, and leaves the others to the helper. */
export function withSpotify(helper: LocalHelper, play: SpotifyPlayer): LocalHelper {
  async function playOnSpotify(input: object, signal?: AbortSignal): Promise<LocalReply> {
    // macOS would ask the user where the app is.
    const access = await helper('access', {}, signal)
    if (access.ok && access.spotify === 'not_installed')
      return { ok: false, error: 'failed', detail: 'not_installed' }
    const { query, kind } = asObject(input) ?? {}
    const result = await play({
      query: textOr(query, ''),
      ...presentFields({ kind: textOr(kind, '') }),
      ...(signal && { signal }),
    })
    const { ok, verified, error = 'failed', uri, title, track, artist, say } = result
    if (!ok || !verified) return { ok: false, error, ...presentFields({ detail: DETAILS.get(error) }) }
    const facts = presentFields({ uri, title, track, artist, say })
    return { ok: true, app: 'Spotify', state: 'playing', ...facts }
  }
  return (op, ...request) => (op === 'spotify_play' ? playOnSpotify(...request) : helper(op, ...request))
}
