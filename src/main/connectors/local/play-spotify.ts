/*
 * Maps the player's answer to a local reply, which is a success only when the answer is both `ok`
 * and `verified`.
 */
import { presentFields } from '../../../shared/util/present.ts'
import type { SpotifyPlayer } from '../../desktop/media/spotify/player.ts'
import type { LocalReply } from './helper.ts'

const SIGNED_OUT = 'Sign in to Jarn to search and play on Spotify.'

/** Plays through Jarn's own Spotify player, and replies like an op of the helper. */
export const spotifyReply =
  (play: SpotifyPlayer) =>
  async (request: Parameters<SpotifyPlayer>[0]): Promise<LocalReply> => {
    const { ok, verified, error = 'failed', uri, title, track, artist, say } = await play(request)
    // An answer that is ok but unverified falls through and becomes `failed`, unless it names its
    // own error.
    if (ok && verified)
      return {
        ok: true,
        app: 'Spotify',
        state: 'playing',
        ...presentFields({ uri, title, track, artist, say }),
      }
    return { ok: false, error, ...(error === 'signed_out' && { detail: SIGNED_OUT }) }
  }
