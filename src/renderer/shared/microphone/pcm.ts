// Captured audio is mono 16-bit little-endian PCM, carried as base64.

import { wavHeader } from '../../../shared/voice/wav-header.ts'

export const SAMPLE_RATE = 24_000
const BYTES_PER_SAMPLE = 2
/** `String.fromCharCode` takes only so many arguments. */
const SLICE_BYTES = 8192

export const msOfSamples = (samples: number) => (samples * 1000) / SAMPLE_RATE

export function toBase64Pcm16(samples: Float32Array): string {
  const pcm = new DataView(new ArrayBuffer(samples.length * BYTES_PER_SAMPLE))
  samples.forEach((sample, index) => {
    const clamped = Math.max(-1, Math.min(1, sample))
    pcm.setInt16(index * BYTES_PER_SAMPLE, clamped * (clamped < 0 ? 32_768 : 32_767), true)
  })
  const bytes = new Uint8Array(pcm.buffer)
  let binary = ''
  for (let start = 0; start < bytes.length; start += SLICE_BYTES)
    binary += String.fromCharCode(...bytes.subarray(start, start + SLICE_BYTES))
  return btoa(binary)
}

export function floatInputRms(samples: ArrayLike<number> & Iterable<number>): number {
  let sum = 0
  for (const sample of samples) sum += sample * sample
  return samples.length > 0 ? Math.sqrt(sum / samples.length) : 0
}

export function samplesIn(b64: string): number {
  const padding = b64.endsWith('==') ? 2 : b64.endsWith('=') ? 1 : 0
  return Math.floor(((b64.length - padding) * 3) / 4 / BYTES_PER_SAMPLE)
}

/** A working microphone always picks up some noise, so exact zeros mean a dead stream. */
export const isDigitalZero = (b64: string) => /^A*=*$/.test(b64)

/** A whole recording in a format that its type names. */
export type Recording = Pick<Blob, 'size' | 'type' | 'arrayBuffer'>

/** No `Blob`, whose bytes go to Chromium's main process and come back. */
export function prebufferToRecording(prebuffer: { chunks: readonly string[] }): Recording {
  const { buffer } = prebufferToWav(prebuffer)
  return { size: buffer.byteLength, type: 'audio/wav', arrayBuffer: async () => buffer }
}

export function prebufferToWav({ chunks }: { chunks: readonly string[] }): Uint8Array<ArrayBuffer> {
  const data = chunks.map((b64) => atob(b64))
  const dataBytes = data.reduce((sum, { length }) => sum + length, 0)
  const header = wavHeader(dataBytes, SAMPLE_RATE)
  const wav = new Uint8Array(header.length + dataBytes)
  wav.set(header)
  let end = header.length
  for (const bytes of data)
    for (let index = 0; index < bytes.length; index++) wav[end++] = bytes.charCodeAt(index)
  return wav
}
