/*
 * Checks which playback action an ask gives, alone or joined with others, and which asks give
 * null.
 */
import { expect, test } from 'vitest'
import { mediaTransportIntent } from './media.ts'

// Joined asks collapse into one action. A skip joined to another clause, a clause about something
// else and a fourth clause each make the whole ask null.
test.each([
  ['Hey Jarn, could you skip this song?', { action: 'next' }],
  ['previous track on Spotify', { action: 'previous', player: 'Spotify' }],
  ['pause that', { action: 'pause', deictic: true }],
  ['pause that, stop the music', { action: 'pause' }],
  ['pause Spotify and pause VLC', { action: 'pause', player: 'Spotify' }],
  ['stop the music and quit Spotify', { action: 'quit-player', player: 'Spotify' }],
  ['pause and next song', null],
  ['pause the music and open Mail', null],
  ['pause, pause, pause, pause', null],
  ['how do I pause Spotify', null],
  ["don't stop the music", null],
  ['stop', null],
])('mediaTransportIntent(%j) is %j', (ask, transport) => {
  expect(mediaTransportIntent(ask)).toEqual(transport)
})
