/*
 * Runs playOnSpotify with the real resolver against scripted backend replies. The play script is a
 * stub that reports River by Joni, so the spoken sentence shows whether the name came from the
 * target or from the player.
 */
import { expect, it } from 'vitest'
import { backendWith } from '../../../backend/call-as-user.testing.ts'
import { playOnSpotify } from './play.ts'
import { createSpotifyResolver } from './resolve.ts'

const ID = '4uLU6hMCjMI75M1A2tKUQC'
/**
 * The padded title and the foreign address show that the title is trimmed and the address is
 * replaced by one built from the URI.
 */
const found = (kind: string) => ({
  ok: true,
  uri: `spotify:${kind}:${ID}`,
  title: ' Blue ',
  url: 'https://elsewhere.org/',
})

function spotify(replies: (object | number)[], { signedIn = true, verified = true } = {}) {
  const { callAsUser, sent } = backendWith(replies, { signedIn })
  const deps = {
    isMac: true,
    resolve: createSpotifyResolver(callAsUser),
    runPlayUri: async () => ({ ok: true, verified, out: 'playing\tRiver\tJoni' }),
    async cancelVoiceMediaResume() {},
  }
  return { sent, play: (query: string) => playOnSpotify({ query }, deps) }
}

it('plays what the backend found after a renewed sign-in, and asks only once for the same words', async () => {
  const { play, sent } = spotify([401, found('album')])
  expect(await play('joni blue')).toMatchObject({
    verified: true,
    say: 'Playing Blue on Spotify.',
    url: `https://open.spotify.com/album/${ID}`,
  })
  // The first play took two requests, the 401 and its repeat. The count stays at two, so the query
  // in other letter case came from the cache.
  expect([(await play('Joni Blue')).ok, sent.length]).toEqual([true, 2])
})

it('plays a link without the backend, and names the track that the player reports', async () => {
  const { play, sent } = spotify([])
  expect(await play(`https://open.spotify.com/intl-de/track/${ID}?si=1`)).toMatchObject({
    uri: `spotify:track:${ID}`,
    say: 'Playing "River" by Joni on Spotify.',
  })
  expect(sent).toEqual([])
})

// A single 401 is retried, so it takes two to fail with http_401. In the last row the item is
// found, but the script could not verify that it plays.
it.each([
  [[], { signedIn: false }, 'signed_out'],
  [[401, 401], {}, 'http_401'],
  [[{ ok: false }], {}, 'not_found'],
  [[{ ok: true, uri: 'file:///a.mp3' }], {}, 'invalid_uri'],
  [[found('track')], { verified: false }, 'not_playing'],
])('fails for the replies %j and %j with %s', async (replies, options, error) => {
  expect(await spotify(replies, options).play('blue')).toMatchObject({ ok: false, verified: false, error })
})
