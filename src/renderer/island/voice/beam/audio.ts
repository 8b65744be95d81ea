/*
 * Turns a microphone stream or a plain loudness into one level and three band energies.
 * attachBeamSource hides which of the two it has behind `sample` and `release`. Results are scaled
 * by the sensitivity and may exceed 1, so the user of them has to clamp.
 */
import { floatInputRms } from '../../../shared/microphone/pcm.ts'

const LEVEL_GAIN = 5
const BAND_GAIN = 1.6
const BANDS_HZ = [
  [80, 300],
  [300, 2000],
  [2000, 6000],
] as const

export interface BeamAudio {
  level: number
  /** The energy of the low, middle and high frequencies. */
  bands: number[]
}

export interface BeamLevels extends BeamAudio {
  /** How strongly the band shows. */
  strength: number
}

/** A stream is analysed. A page that only knows the loudness, from 0 to 1, gives that instead. */
export type BeamSource = { stream: MediaStream } | { level(): number }

function sampleBeamAudio(analyser: AnalyserNode, sensitivity: number): BeamAudio {
  const samples = new Float32Array(analyser.fftSize)
  const bins = new Uint8Array(analyser.frequencyBinCount)
  analyser.getFloatTimeDomainData(samples)
  analyser.getByteFrequencyData(bins)
  // The width of one frequency bin: at 48,000 Hz and 1024 samples it is 46.875 Hz.
  const binHz = analyser.context.sampleRate / analyser.fftSize
  const bands = BANDS_HZ.map(([low, high]) => {
    // Rounds outwards, and adds 1 because the end is exclusive. At that bin width, 80 to 300 Hz
    // takes bins 1 to 7.
    const range = bins.subarray(Math.floor(low / binHz), Math.ceil(high / binHz) + 1)
    // A band above the highest frequency of the stream has no bins; dividing by 1 then gives 0 and
    // not NaN.
    const mean = range.reduce((sum, magnitude) => sum + magnitude, 0) / (range.length || 1)
    return (mean / 255) * BAND_GAIN * sensitivity
  })
  return { level: floatInputRms(samples) * LEVEL_GAIN * sensitivity, bands }
}

export function attachBeamSource(
  source: BeamSource,
  sensitivity: number,
): { sample(): BeamAudio; release(): void } {
  if ('level' in source) {
    const sample = () => {
      // One loudness has no spectrum, so it stands for all three bands.
      const level = source.level() * sensitivity
      return { level, bands: BANDS_HZ.map(() => level) }
    }
    return { sample, release() {} }
  }
  // The analyser is not connected to an output, so the speaker does not hear themselves. Releasing
  // closes this context but leaves the tracks of the stream running, which are up to their owner.
  const context = new AudioContext()
  const analyser = new AnalyserNode(context, { fftSize: 1024 })
  context.createMediaStreamSource(source.stream).connect(analyser)
  return { sample: () => sampleBeamAudio(analyser, sensitivity), release: () => void context.close() }
}
