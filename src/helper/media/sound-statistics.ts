import type { AudioCaptureStats } from '../../shared/desktop/helper/commands.ts'

const FULL_SCALE = 32_768
const LEAST_DB = -96
const ACTIVE_MS = 50
const ACTIVE_LEVEL = 0.001
const CLIPPED = 0.999 * FULL_SCALE

const SPECTRUM_LENGTH = 1024
const SPECTRUM_MS = 10
const BASS_MAX_HZ = 250
const MID_MAX_HZ = 4000

const SLOWEST_BPM = 60
const FASTEST_BPM = 180
const USUAL_BPM = 120
const BPM_STEP = 0.5
const LEAST_TEMPO_MS = 3000
/** A tempo is compared with this many beats in a row. */
const BEATS = 4
/** As a share of the recording. */
const LONGEST_LAG = 0.75
/** The rises at beats are this much higher than the median. Those of noise and of a lasting tone are not. */
const BEAT_RATIO = 2.5
const BEAT_PERCENTILE = 0.97
/** Beats reach at least 0.4, and speech stays below 0.2. */
const LEAST_FIT = 0.3

const decibels = (level: number) => Math.max(LEAST_DB, Math.round(200 * Math.log10(level)) / 10)
const percent = (share: number) => Math.round(1000 * share) / 10

function levelOf(samples: Int16Array): number {
  let sum = 0
  for (const sample of samples) sum += sample * sample
  return Math.sqrt(sum / (samples.length || 1)) / FULL_SCALE
}

/** The share of the time in which something can be heard. */
function activeShare(samples: Int16Array, rate: number): number {
  const length = (rate * ACTIVE_MS) / 1000
  const levels = Array.from({ length: Math.floor(samples.length / length) }, (_, at) =>
    levelOf(samples.subarray(at * length, (at + 1) * length)),
  )
  return levels.filter((level) => level > ACTIVE_LEVEL).length / (levels.length || 1)
}

/** Transforms complex numbers in place. Their count is a power of two. */
function transform(real: Float64Array, imaginary: Float64Array): void {
  const count = real.length
  for (let at = 1, mirrored = 0; at < count; at++) {
    let bit = count >> 1
    for (; mirrored & bit; bit >>= 1) mirrored ^= bit
    mirrored ^= bit
    if (at < mirrored) [real[at], real[mirrored]] = [real[mirrored]!, real[at]!]
  }
  for (let half = 1; half < count; half *= 2)
    for (let step = 0; step < half; step++) {
      const angle = (-Math.PI * step) / half
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
      for (let low = step; low < count; low += 2 * half) {
        const high = low + half
        const x = real[high]! * cos - imaginary[high]! * sin
        const y = real[high]! * sin + imaginary[high]! * cos
        real[high] = real[low]! - x
        imaginary[high] = imaginary[low]! - y
        real[low]! += x
        imaginary[low]! += y
      }
    }
}

/** The magnitudes of the frequencies, every 10 ms. */
function spectraOf(samples: Int16Array, rate: number): Float64Array[] {
  const hop = (rate * SPECTRUM_MS) / 1000
  const window = Float64Array.from(
    { length: SPECTRUM_LENGTH },
    (_, at) => (0.5 - 0.5 * Math.cos((2 * Math.PI * at) / SPECTRUM_LENGTH)) / FULL_SCALE,
  )
  const count = Math.max(0, Math.floor((samples.length - SPECTRUM_LENGTH) / hop) + 1)
  return Array.from({ length: count }, (_, place) => {
    const real = window.map((weight, at) => weight * samples[place * hop + at]!)
    const imaginary = new Float64Array(SPECTRUM_LENGTH)
    transform(real, imaginary)
    return real.subarray(0, SPECTRUM_LENGTH / 2).map((x, at) => Math.hypot(x, imaginary[at]!))
  })
}

function bandShares(spectra: readonly Float64Array[], rate: number) {
  const energies = { bass: 0, mid: 0, high: 0 }
  for (const spectrum of spectra)
    spectrum.forEach((magnitude, at) => {
      const hertz = (at * rate) / SPECTRUM_LENGTH
      energies[hertz < BASS_MAX_HZ ? 'bass' : hertz < MID_MAX_HZ ? 'mid' : 'high'] += magnitude ** 2
    })
  const all = energies.bass + energies.mid + energies.high
  return {
    bass_pct: percent(energies.bass / all),
    mid_pct: percent(energies.mid / all),
    high_pct: percent(energies.high / all),
  }
}

/** How much louder the frequencies have become since the spectrum before, each on a logarithmic scale. */
function risesIn(spectra: readonly Float64Array[]): number[] {
  const sum = spectra.reduce((all, spectrum) => all + spectrum.reduce((one, each) => one + each, 0), 0)
  const usual = sum / (spectra.length * spectra[0]!.length)
  const levels = spectra.map((spectrum) => spectrum.map((magnitude) => Math.log(1 + magnitude / usual)))
  return levels
    .slice(1)
    .map((level, before) =>
      level.reduce((rise, each, at) => rise + Math.max(0, each - levels[before]![at]!), 0),
    )
}

/** How similar the rises are to those before them, by the number of spectra between. */
function similaritiesOf(rises: readonly number[]): number[] {
  const mean = rises.reduce((sum, rise) => sum + rise, 0) / rises.length
  return Array.from({ length: Math.floor(LONGEST_LAG * rises.length) }, (_, lag) => {
    let sum = 0
    for (let at = lag; at < rises.length; at++) sum += (rises[at]! - mean) * (rises[at - lag]! - mean)
    return sum / (rises.length - lag)
  })
}

/** Undefined where no beat stands out and repeats. */
function tempoIn(spectra: readonly Float64Array[]): number | undefined {
  if (spectra.length * SPECTRUM_MS < LEAST_TEMPO_MS) return undefined
  const rises = risesIn(spectra)
  const sorted = rises.toSorted((a, b) => a - b)
  const riseAt = (share: number) => sorted[Math.floor(share * sorted.length)]!
  if (riseAt(BEAT_PERCENTILE) <= BEAT_RATIO * riseAt(0.5)) return undefined

  const similarities = similaritiesOf(rises)
  function fitOf(bpm: number): number {
    const found = Array.from({ length: BEATS }, (_, before) => {
      const lag = ((before + 1) * 60_000) / bpm / SPECTRUM_MS
      const [one = 0, next] = similarities.slice(Math.floor(lag), Math.floor(lag) + 2)
      return next === undefined ? undefined : one + (next - one) * (lag % 1)
    }).filter((similarity) => similarity !== undefined)
    const fit = found.reduce((sum, similarity) => sum + similarity, 0) / found.length / similarities[0]!
    // Twice and half the tempo fit nearly as well, and the usual one is more likely.
    return fit * Math.exp(-0.5 * Math.log2(bpm / USUAL_BPM) ** 2)
  }
  let best = { bpm: 0, fit: LEAST_FIT }
  for (let bpm = SLOWEST_BPM; bpm <= FASTEST_BPM; bpm += BPM_STEP) {
    const fit = fitOf(bpm)
    if (fit > best.fit) best = { bpm, fit }
  }
  return best.bpm > 0 ? Math.round(best.bpm) : undefined
}

/** Describes mono sound by its loudness, its frequencies and its tempo. */
export function soundStatistics(samples: Int16Array, rate: number): AudioCaptureStats {
  const active = activeShare(samples, rate)
  const spectra = active > 0 ? spectraOf(samples, rate) : []
  const tempo = tempoIn(spectra)
  return {
    duration_ms: Math.round((samples.length / rate) * 1000),
    sample_rate: rate,
    samples: samples.length,
    rms_db: decibels(levelOf(samples)),
    peak_db: decibels(samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0) / FULL_SCALE),
    silent: active === 0,
    active_pct: percent(active),
    clipping_pct: percent(
      samples.filter((sample) => Math.abs(sample) >= CLIPPED).length / (samples.length || 1),
    ),
    ...(spectra.length > 0 && bandShares(spectra, rate)),
    ...(tempo !== undefined && { estimated_bpm: tempo }),
  }
}
