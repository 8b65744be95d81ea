/**
 * Computes a decaying drum over a steady tone; the peaks add up to 14,000, within the 16-bit limit
 * of 32,767.
 */
const DRUM_HZ = 70
const DRUM_PEAK = 12_000
const DRUM_SECONDS = 0.08
const TONE_HZ = 440
const TONE_PEAK = 2000

const wave = (hertz: number, seconds: number) => Math.sin(2 * Math.PI * hertz * seconds)

/** A drum on each beat, over a lasting tone. */
export function soundBeat(bpm: number, seconds: number, rate: number): Int16Array {
  return Int16Array.from({ length: seconds * rate }, (_, at) => {
    const time = at / rate
    // At 120 bpm a beat lasts 0.5 s, so 0.6 s gives 0.1.
    const sinceBeat = time % (60 / bpm)
    const drum = DRUM_PEAK * Math.exp(-sinceBeat / DRUM_SECONDS) * wave(DRUM_HZ, sinceBeat)
    return drum + TONE_PEAK * wave(TONE_HZ, time)
  })
}
