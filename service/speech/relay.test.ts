/*
 * Checks the speech functions from the client's side, against a practice speech service that can
 * both speak and recognise. Sound is synthesised, sent through the service and compared as text,
 * so the tests need no recordings. The last two groups cover a missing key and a wrong one.
 */
import { once } from 'node:events'
import { describe, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { serviceForTests } from '../../practice/service/service.testing.ts'
import { bytesOf, fromWav, toWav } from '../../practice/speech/pcm.ts'
import { PRACTICE_PHRASES } from '../../practice/speech/phrases.ts'
import { synthesise } from '../../practice/speech/voice.ts'
import { soon } from '../../tests/soon.testing.ts'
import type { SpeechSettings } from '../settings.ts'

/**
 * One second of silence: 16,000 samples at 16,000 a second.
 */
const SILENCE = { samples: new Int16Array(16_000), rate: 16_000 }
const TTS_BODY = { text: 'Open the calculator', style: 'chill', expressive: false }

/**
 * Binds the three calls to one service. Only `token` signs a user in; the other two send no user
 * token.
 */
function speechCalls(service: ReturnType<typeof serviceForTests>) {
  return {
    stt: (file: Uint8Array, headers = {}) =>
      service.call('/functions/v1/stt', {
        body: new Uint8Array(file),
        headers: { 'x-jarn-audio-mime': 'audio/wav', ...headers },
      }),
    token: async () => service.call('/functions/v1/stt-token', { body: {}, token: await service.token() }),
    tts: () => service.call('/functions/v1/tts', { body: TTS_BODY }),
  }
}

describe('with a speech service', () => {
  const service = serviceForTests()
  const { stt, token, tts } = speechCalls(service)

  it('transcribes every practice phrase, and an added one with words that no dictionary has', async () => {
    const added = 'Not Zorvan, but Zorvyka at 25.'
    // Made-up words show that the text comes from the sound and the added phrase, not from a fixed
    // list.
    service.speech.addPhrases(added)
    for (const phrase of [...PRACTICE_PHRASES, added]) {
      const reply = await stt(toWav(await synthesise(phrase)))
      // The transcript starts with a capital whatever the phrase does: "open notes" comes back as
      // "Open notes".
      expect(await reply.json()).toEqual({
        text: phrase[0]!.toUpperCase() + phrase.slice(1),
        language: 'eng',
        languageProbability: 1,
      })
    }
  })

  it('passes the vocabulary on, and fixes the language only for an English system', async () => {
    const headers = { 'x-jarn-stt-vocab': '["Jarn","Deep Work"]', 'x-jarn-stt-lang': 'en' }
    await stt(toWav(SILENCE), { ...headers, 'x-jarn-stt-locale': 'en-GB' })
    // The later vocabulary header replaces the one from `headers`. Its broken JSON must lead to an
    // empty list, not to a failed call.
    await stt(toWav(SILENCE), { ...headers, 'x-jarn-stt-locale': 'de-CH', 'x-jarn-stt-vocab': '{' })
    // Entries are compared in the order of the calls, so the two calls above must stay sequential.
    expect(service.speech.transcriptions()).toMatchObject([
      { text: '', keyterms: ['Jarn', 'Deep Work'], language: 'en' },
      { text: '', keyterms: [], language: null },
    ])
  })

  it('answers 400 for a file that is not sound', async () => {
    // A hundred zero bytes have no WAV header.
    const reply = await stt(new Uint8Array(100))
    expect([reply.status, await reply.json()]).toMatchObject([400, { error: 'speech_rejected' }])
  })

  it('reads a text aloud', async () => {
    // Recognising the returned sound proves that the words survived, which a check of the status
    // alone would not.
    const sound = fromWav(Buffer.from(await (await tts()).arrayBuffer()))
    expect(await service.speech.recognise(sound)).toBe('Open the calculator')
  })

  it('gives a token that opens the caption socket once', async () => {
    const query = `token=${Object(await (await token()).json()).token}&commit_strategy=vad`
    async function connect() {
      const socket = new WebSocket(`${service.speech.streamUrl}/v1/speech-to-text/realtime?${query}`)
      const messages: { message_type: string; text?: string }[] = []
      // Listens before waiting for "open", or a message that arrives right after the handshake
      // could be lost.
      socket.on('message', (message) => messages.push(JSON.parse(String(message))))
      await once(socket, 'open')
      return { socket, messages }
    }
    const { socket, messages } = await connect()
    // The two seconds of silence after the words let the server notice the pause and commit the
    // text; no message here asks for a commit.
    for (const { samples, rate } of [await synthesise('open notes'), SILENCE, SILENCE]) {
      const chunk = { audio_base_64: bytesOf(samples).toString('base64'), sample_rate: rate }
      socket.send(JSON.stringify({ message_type: 'input_audio_chunk', ...chunk }))
    }
    await soon(() => messages).toMatchObject([
      { message_type: 'session_started' },
      { message_type: 'partial_transcript', text: 'Open notes' },
      { message_type: 'committed_transcript', text: 'Open notes' },
    ])
    // Uses the same token again. The socket still opens, and the refusal comes as a message, so
    // waiting for "open" doesn't fail.
    const second = await connect()
    await soon(() => second.messages).toMatchObject([{ message_type: 'auth_error' }])
  })
})

describe('without a key', () => {
  // With `speech` undefined, `callSpeechService` throws before it sends anything.
  const { stt, token, tts } = speechCalls(serviceForTests({ speech: undefined }))

  it('refuses all three functions and names the setting', async () => {
    for (const reply of [await stt(toWav(SILENCE)), await token(), await tts()])
      expect([reply.status, await reply.json()]).toMatchObject([
        503,
        { message: expect.stringContaining('JARN_SPEECH_KEY') },
      ])
  })
})

describe('with a wrong key', () => {
  const speech: SpeechSettings = { key: 'wrong', url: '' }
  const service = serviceForTests({ speech })

  it('answers 503, which the application does not read as signed out', async () => {
    // The practice address is known only once the service exists. It is written into the object
    // that the service was given, so this works only while the service keeps that object and reads
    // the address at call time.
    speech.url = service.speech.settings.url
    const reply = await speechCalls(service).tts()
    expect([reply.status, await reply.json()]).toMatchObject([503, { error: 'speech_key_refused' }])
  })
})
