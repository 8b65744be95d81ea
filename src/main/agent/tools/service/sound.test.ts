/*
 * Runs the volume and music tools against a fake Mac kept in one mutable object, so a test sets
 * the starting volume and player state and then checks the sentence that comes back. The fake
 * hands the current volume to the tool's own callback, which puts the clamping in the tool under
 * test and not in the fake.
 */
import { expect, it } from 'vitest'
import { createSoundTools } from './sound.ts'

function setUp({ volume = 0.8, state = 'playing' } = {}) {
  const mac = { volume, state, track: 2 }
  const tools = createSoundTools({
    async changeVolume(next) {
      const before = mac.volume
      mac.volume = next(before)
      return { before, after: mac.volume }
    },
    playingPlayer: async () => (mac.state === 'playing' ? 'Music' : undefined),
    async runMedia(verb, app) {
      // An empty state stands for no running player: the probe then fails for Music as it does for
      // Spotify, so the search ends without a player.
      if (app !== 'Music' || !mac.state) return { ok: false, verified: false }
      if (verb === 'next_track') mac.track++
      if (verb === 'play') mac.state = 'playing'
      return { ok: true, verified: true, out: `Song ${mac.track}\tNorthbound` }
    },
  })
  return { mac, ...tools }
}

// The third row starts below the 5 % floor, so lowering has to leave the volume where it is and
// not lift it to 5 %.
it.each([
  [{ by: -20 }, 0.8, 'The volume was 80 %, and is now 60 %.'],
  [{ by: -20 }, 0.1, 'The volume was 10 %, and is now 5 %.'],
  [{ by: -20 }, 0.02, 'The volume was 2 %, and is now 2 %.'],
  [{ to: 0 }, 0.4, 'The volume was 40 %, and is now 0 %.'],
])('volume_set(%j) at %f', async (input, volume, line) => {
  expect(await setUp({ volume }).volume_set(input)).toBe(line)
})

it('controls the player that plays, or one that runs, and says what is wrong', async () => {
  const playing = setUp()
  expect(await playing.music_control({ action: 'next' })).toBe(
    'Music went to another song: "Song 3" by Northbound.',
  )
  const paused = setUp({ state: 'paused' })
  expect(await paused.music_control({ action: 'play' })).toContain('Music plays')
  await expect(setUp({ state: '' }).music_control({ action: 'next' })).rejects.toThrow('are closed')
  await expect(playing.music_control({ action: 'louder' })).rejects.toThrow('needs {"action"')
  await expect(playing.volume_set({})).rejects.toThrow('volume_set needs')
})
