/*
 * Turns a recorded file into samples. One that begins with RIFF goes to `fromWav`; anything else
 * is opened as WebM or Ogg, and its Opus packets are decoded in order and joined.
 */
import { fromWav, joinSamples, type Sound, samplesOf } from './pcm.ts'

const OPUS_RATE = 16_000

/** Decodes a WAV file, or Opus in WebM or Ogg. Throws for anything else. */
export async function decodeRecording(file: Buffer): Promise<Sound> {
  if (file.toString('latin1', 0, 4) === 'RIFF') return fromWav(file)
  // Loaded only here, so a WAV file needs neither library.
  const [{ BufferSource, EncodedPacketSink, Input, OGG, WEBM }, { default: OpusScript }] = await Promise.all([
    import('mediabunny'),
    import('opusscript'),
  ])
  const input = new Input({ source: new BufferSource(file), formats: [WEBM, OGG] })
  const track = await input.getPrimaryAudioTrack()
  if (track?.codec !== 'opus') throw new Error('The file has no Opus track.')
  const decoder = new OpusScript(OPUS_RATE, 1)
  try {
    const parts: Int16Array[] = []
    for await (const { data } of new EncodedPacketSink(track).packets())
      parts.push(samplesOf(decoder.decode(Buffer.from(data))))
    return { samples: joinSamples(parts), rate: OPUS_RATE }
  } finally {
    // Frees the decoder even when a packet fails.
    decoder.delete()
  }
}
