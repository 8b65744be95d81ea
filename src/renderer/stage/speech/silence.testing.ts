/**
 * Builds a mono WAV file in memory, with a 44-byte header and one byte for each sample, so that
 * its length is known exactly.
 */
const RATE = 8000

/** A silent WAV file of this length. */
export function silence(seconds: number): Uint8Array<ArrayBuffer> {
  const samples = Math.round(RATE * seconds)
  const bytes = new DataView(new ArrayBuffer(44 + samples))
  const text = (at: number, value: string) =>
    [...value].forEach((letter, i) => void bytes.setUint8(at + i, letter.charCodeAt(0)))
  text(0, 'RIFF')
  bytes.setUint32(4, 36 + samples, true)
  text(8, 'WAVEfmt ')
  bytes.setUint32(16, 16, true)
  bytes.setUint16(20, 1, true)
  bytes.setUint16(22, 1, true)
  bytes.setUint32(24, RATE, true)
  bytes.setUint32(28, RATE, true)
  bytes.setUint16(32, 1, true)
  bytes.setUint16(34, 8, true)
  text(36, 'data')
  bytes.setUint32(40, samples, true)
  // Unsigned 8-bit samples rest at 128; a zero is the lowest level, not the middle.
  for (let i = 44; i < 44 + samples; i += 1) bytes.setUint8(i, 128)
  return new Uint8Array(bytes.buffer)
}
