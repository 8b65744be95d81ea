/*
 * Checks the sound statistics against signals whose loudness, frequencies or tempo can be worked
 * out beforehand, and against synthesised speech at its own rate.
 */
import { expect, test } from 'vitest'
import { soundBeat } from '../../../practice/mac/sound/beat.ts'
import { synthesise } from '../../../practice/speech/voice.ts'
import { soundStatistics } from './sound-statistics.ts'

const RATE = 16_000
const SECONDS = 4

const sound = (sampleAt: (seconds: number, at: number) => number) =>
  Int16Array.from({ length: SECONDS * RATE }, (_, at) => sampleAt(at / RATE, at))
/**
 * Int16Array wraps values out of range instead of limiting them, so a peak of 65,536 needs the
 * clamp to become a clipped tone.
 */
const tone = (hertz: number, peak: number) =>
  sound((seconds) => Math.max(-32_768, Math.min(32_767, peak * Math.sin(2 * Math.PI * hertz * seconds))))

/**
 * The fixed seed gives the same noise on each run, from -8000 to 7999.
 */
function noise(): Int16Array {
  let state = 1
  return sound(() => {
    state = (state * 48_271) % 2_147_483_647
    return (state % 16_000) - 8000
  })
}

test.each([90, 112, 128, 140])('finds a tempo of %i beats per minute in four seconds', (bpm) => {
  const { estimated_bpm } = soundStatistics(soundBeat(bpm, SECONDS, RATE), RATE)
  expect(Math.abs(estimated_bpm! - bpm)).toBeLessThanOrEqual(1)
})

test('finds no tempo in noise, a lasting tone or speech', async () => {
  const speech = await synthesise(
    'the garden behind the house is open for visitors until seven in the evening',
  )
  // Below 3000 ms of spectra no tempo is sought, so short speech would pass without testing
  // anything.
  expect(speech.samples.length / speech.rate).toBeGreaterThan(3)
  for (const { samples, rate } of [
    { samples: noise(), rate: RATE },
    { samples: tone(440, 8000), rate: RATE },
    speech,
  ])
    expect(soundStatistics(samples, rate)).not.toHaveProperty('estimated_bpm')
})

// The clipped tone has 16 samples per period, and 10 of them reach full scale: 62.5 percent. The
// low tone peaks at half of full scale, which is -6 dB, and a sine's rms lies 3 dB lower.
test.each([
  [
    'a low tone',
    tone(100, 16_384),
    { peak_db: -6, rms_db: -9, bass_pct: 100, active_pct: 100, clipping_pct: 0 },
  ],
  ['a clipped tone', tone(1000, 65_536), { peak_db: 0, clipping_pct: 62.5 }],
  ['a high tone', tone(5000, 3277), { peak_db: -20, high_pct: 100 }],
  [
    'sound in the first second',
    sound((seconds) => (seconds < 1 ? 3000 : 0)),
    { silent: false, active_pct: 25 },
  ],
  ['a sound too quiet to be heard', tone(440, 10), { silent: true, active_pct: 0 }],
  ['zeros', sound(() => 0), { silent: true, rms_db: -96, peak_db: -96 }],
])('measures %s', (_, samples, expected) => {
  expect(soundStatistics(samples, RATE)).toMatchObject({ duration_ms: 4000, samples: 64_000, ...expected })
})
