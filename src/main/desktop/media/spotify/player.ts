/*
 * Joins the resolver and the media scripts into the dependencies of playOnSpotify, and returns a
 * function that needs only the request.
 */
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { CallAsUser } from '../../../backend/call-as-user.ts'
import type { Media } from '../install.ts'
import { playOnSpotify } from './play.ts'
import { createSpotifyResolver } from './resolve.ts'

export type SpotifyPlayer = ReturnType<typeof createSpotifyPlayer>

interface SpotifyPlayerDeps {
  os: Pick<OperatingSystem, 'name'>
  callAsUser: CallAsUser
  media: Pick<Media, 'runTemplate' | 'cancelVoiceMediaResume'>
}

/** Plays what the user asks for in the Spotify app. */
export function createSpotifyPlayer({ os, callAsUser, media }: SpotifyPlayerDeps) {
  // Built once per player, so its requests share one resolver and with it one cache of found
  // items.
  const deps = {
    isMac: os.name === 'darwin',
    resolve: createSpotifyResolver(callAsUser),
    runPlayUri: (uri: string) => media.runTemplate('spotify.play_uri', { uri }),
    cancelVoiceMediaResume: media.cancelVoiceMediaResume,
  }
  // The request type is taken from playOnSpotify, so the two cannot drift apart.
  return (request: Parameters<typeof playOnSpotify>[0]) => playOnSpotify(request, deps)
}
