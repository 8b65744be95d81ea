// Captured audio is mono 16-bit little-endian PCM, carried as base64.

export const SAMPLE_RATE = 24_000
const BYTES_PER_SAMPLE = 2
/** `String.fromCharCode` takes only so many arguments. */
const SLICE_BYTES = 8192
const WAV_HEADER_BYTES = 44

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
  const wav = new Uint8Array(WAV_HEADER_BYTES + dataBytes)
  let end = WAV_HEADER_BYTES
  for (const bytes of data)
    for (let index = 0; index < bytes.length; index++) wav[end++] = bytes.charCodeAt(index)
  const fields = new DataView(wav.buffer)
  const tag = (offset: number, text: string) => wav.set(new TextEncoder().encode(text), offset)
  tag(0, 'RIFF')
  fields.setUint32(4, WAV_HEADER_BYTES - 8 + dataBytes, true)
  tag(8, 'WAVEfmt ')
  fields.setUint32(16, 16, true) // length of the format block
  fields.setUint16(20, 1, true) // PCM
  fields.setUint16(22, 1, true) // channels
  fields.setUint32(24, SAMPLE_RATE, true)
  fields.setUint32(28, SAMPLE_RATE * BYTES_PER_SAMPLE, true)
  fields.setUint16(32, BYTES_PER_SAMPLE, true)
  fields.setUint16(34, 8 * BYTES_PER_SAMPLE, true)
  tag(36, 'data')
  fields.setUint32(40, dataBytes, true)
  return wav
}
