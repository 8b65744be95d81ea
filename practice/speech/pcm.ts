/*
 * Converts sound between samples, raw bytes and WAV files, and measures its length and loudness.
 * Memory is shared in one direction only: `bytesOf` returns a view of the samples, while
 * `samplesOf` makes a copy, and so does `joinSamples`, which is built on both.
 */
import { wavHeader } from '../../src/shared/voice/wav-header.ts'

/** Mono 16-bit sound. */
export interface Sound {
  samples: Int16Array
  rate: number
}

const FULL_SCALE = 32768

export const bytesOf = (samples: Int16Array): Buffer =>
  Buffer.from(samples.buffer, samples.byteOffset, samples.byteLength)

/** Copies the bytes, which may begin at an odd offset. */
export const samplesOf = (bytes: Uint8Array): Int16Array =>
  new Int16Array(new Uint8Array(bytes.subarray(0, bytes.length - (bytes.length % 2))).buffer)

export const joinSamples = (parts: Int16Array[]): Int16Array => samplesOf(Buffer.concat(parts.map(bytesOf)))

export const durationMs = ({ samples, rate }: Sound): number => (samples.length / rate) * 1000

/** From 0 to 1. */
export const rmsOf = (samples: Int16Array): number =>
  Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / (samples.length || 1)) / FULL_SCALE

/** Linear interpolation, which is enough for a voice that was synthesised at 16 kHz. */
export function resample({ samples, rate }: Sound, toRate: number): Int16Array {
  if (rate === toRate) return samples
  // From 48,000 to 16,000 the step is 3, so 9 samples become 3, read at 0, 3 and 6.
  const step = rate / toRate
  return new Int16Array(Math.floor(samples.length / step)).map((_, index) => {
    const at = Math.floor(index * step)
    // With a step of 1.5, index 1 falls at 1.5, halfway between samples 1 and 2. The last sample
    // has no neighbour, so its own value is used twice.
    const before = samples[at]!
    return before + ((samples[at + 1] ?? before) - before) * (index * step - at)
  })
}

export function toWav({ samples, rate }: Sound): Buffer {
  return Buffer.concat([wavHeader(samples.byteLength, rate), bytesOf(samples)])
}

/** Throws unless the file holds mono 16-bit PCM. */
export function fromWav(file: Buffer): Sound {
  const format = file.indexOf('fmt ')
  const data = file.indexOf('data', format)
  const field = (offset: number) => file.readUInt16LE(format + offset)
  // Offsets count from the chunk's name: 8 holds the encoding, where 1 is PCM, 10 the channels and
  // 22 the bits per sample. The searches are checked first, so no field is read for a missing
  // chunk.
  if (format < 0 || data < 0 || field(8) !== 1 || field(10) !== 1 || field(22) !== 16)
    throw new Error('The file is not a mono 16-bit WAV file.')
  return { samples: samplesOf(file.subarray(data + 8)), rate: file.readUInt32LE(format + 12) }
}
