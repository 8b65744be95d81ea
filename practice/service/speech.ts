const RATE = 16_000
const LETTER_S = 0.06
const PITCH_HZ = 190

/** A text as sound: one soft tone a word, as long as it takes to say it. A WAV file, 16 bit, mono. */
export function hum(text: string): Buffer {
  const tones = text.split(/\s+/).map((word, index) => {
    const samples = new Int16Array(Math.round(word.length * LETTER_S * RATE))
    const pitch = PITCH_HZ * (1 + 0.12 * (index % 3))
    return samples.map((_, at) => {
      const loudness = Math.sin((Math.PI * at) / samples.length)
      return 6000 * loudness * Math.sin((2 * Math.PI * pitch * at) / RATE)
    })
  })
  const sound = Buffer.concat(tones.map((tone) => Buffer.from(tone.buffer)))
  const header = Buffer.alloc(44)
  header.write('RIFF', 0)
  header.writeUInt32LE(36 + sound.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(RATE, 24)
  header.writeUInt32LE(RATE * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(sound.length, 40)
  return Buffer.concat([header, sound])
}
