/*
 * Checks how a voice hold changes what runMedia reports and which calls cancel the resume.
 */
import { expect, it, vi } from 'vitest'
import { createPlayerControl } from './player-control.ts'

function players(held?: string) {
  const cancelVoiceMediaResume = vi.fn()
  const control = createPlayerControl({
    // The script output is paused for every player, so a 'playing' result can only come from the
    // rewrite for a held player.
    runTemplate: async () => ({ ok: true, verified: true, out: 'paused\tBlue\tJoni' }),
    forgetHeldPosition() {},
    cancelVoiceMediaResume,
    isVoiceHoldingPlayer: (app) => app === held,
  })
  return { ...control, cancelVoiceMediaResume }
}

it('counts a player as playing while only the voice hold has paused it', async () => {
  const { runMedia, playingPlayer } = players('Music')
  expect((await runMedia('now_playing', 'Music')).out).toBe('playing\tBlue\tJoni')
  expect(await playingPlayer(['Spotify', 'Music'])).toBe('Music')
  expect(await players().playingPlayer(['Spotify', 'Music'])).toBeUndefined()
})

it('keeps the voice hold from resuming a player that the user paused', async () => {
  const { runMedia, cancelVoiceMediaResume } = players('Music')
  await runMedia('next_track', 'Music')
  // VLC has no template, so this returns before the cancel. Skipping does not cancel either, which
  // leaves the single call for Music.
  expect((await runMedia('pause', 'VLC')).error).toBe('no-template')
  await runMedia('pause', 'Music')
  expect(cancelVoiceMediaResume.mock.calls).toEqual([['Music']])
})
