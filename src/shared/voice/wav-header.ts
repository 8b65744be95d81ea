const HEADER_BYTES = 44

/** The start of a WAV file with mono 16-bit PCM, whose bytes follow it. */
export function wavHeader(dataBytes: number, sampleRate: number): Uint8Array<ArrayBuffer> {
  const header = new Uint8Array(HEADER_BYTES)
  const fields = new DataView(header.buffer)
  const tag = (offset: number, text: string) => header.set(new TextEncoder().encode(text), offset)
  tag(0, 'RIFF')
  fields.setUint32(4, HEADER_BYTES - 8 + dataBytes, true)
  tag(8, 'WAVEfmt ')
  fields.setUint32(16, 16, true) // length of the format block
  fields.setUint16(20, 1, true) // PCM
  fields.setUint16(22, 1, true) // channels
  fields.setUint32(24, sampleRate, true)
  fields.setUint32(28, sampleRate * 2, true)
  fields.setUint16(32, 2, true) // bytes per sample
  fields.setUint16(34, 16, true)
  tag(36, 'data')
  fields.setUint32(40, dataBytes, true)
  return header
}
