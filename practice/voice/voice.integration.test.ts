/*
 * Runs the practice voice against a real Chromium page over WebRTC, with synthesised speech as the
 * person and the recogniser as the listener. One server, browser and page serve all the tests, and
 * each test opens its own call from that page. The tests steer the page with strings of script and
 * read the events that it has collected. After each test the call is closed and the server must
 * have no open session, so the next test starts with a free line.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { mintClientSecret } from '../../service/voice/mint.ts'
import { soon } from '../../tests/soon.testing.ts'
import { findChromium } from '../mac/chromium/launch.ts'
import { bytesOf, resample } from '../speech/pcm.ts'
import { createRecogniser } from '../speech/recogniser.ts'
import { decodeRecording } from '../speech/recording.ts'
import { synthesise } from '../speech/voice.ts'
import { RATE } from './protocol.ts'
import { type PracticeVoice, startPracticeVoice } from './server.ts'

/** A bare client. Its microphone plays what `say` is given, and it records the voice. */
const CLIENT = `window.connect = async (url, secret) => {
  const context = new AudioContext({ latencyHint: 'playback' })
  const microphone = context.createMediaStreamDestination()
  const silence = new ConstantSourceNode(context, { offset: 0 })
  silence.connect(microphone)
  silence.start()
  const connection = new RTCPeerConnection()
  connection.addTrack(microphone.stream.getAudioTracks()[0])
  const channel = connection.createDataChannel('oai-events')
  const events = []
  channel.onmessage = ({ data }) => events.push(JSON.parse(data))
  const voice = new Audio()
  connection.ontrack = ({ track }) => { voice.srcObject = new MediaStream([track]); voice.play() }
  await connection.setLocalDescription()
  const headers = { authorization: 'Bearer ' + secret, 'content-type': 'application/sdp' }
  const response = await fetch(url, { method: 'POST', headers, body: connection.localDescription.sdp })
  if (!response.ok) return response.status + ' ' + response.headers.get('retry-after')
  await connection.setRemoteDescription({ type: 'answer', sdp: await response.text() })
  await new Promise((resolve) => { channel.onopen = resolve })
  const recorder = new MediaRecorder(voice.srcObject)
  recorder.start()
  window.line = {
    connection, channel, events,
    say(b64) {
      const pcm = new Int16Array(Uint8Array.fromBase64(b64).buffer)
      const buffer = new AudioBuffer({ length: pcm.length, sampleRate: ${RATE} })
      buffer.copyToChannel(Float32Array.from(pcm, (sample) => sample / 32768), 0)
      const source = new AudioBufferSourceNode(context, { buffer })
      source.connect(microphone)
      source.start()
    },
    recorded: () => new Promise((resolve) => {
      recorder.ondataavailable = async ({ data }) => resolve((await data.bytes()).toBase64())
      setTimeout(() => recorder.stop(), 1000)
    }),
  }
  return 'open'
}`

const recogniser = createRecogniser()
let voice: PracticeVoice
let browser: Browser
let page: Page

beforeAll(async () => {
  voice = await startPracticeVoice(recogniser)
  browser = await chromium.launch({
    executablePath: findChromium(process.env),
    args: ['--allow-loopback-in-peer-connection', '--autoplay-policy=no-user-gesture-required'],
  })
  page = await browser.newPage()
  // The void keeps the result undefined. Playwright would otherwise call the function that the
  // assignment evaluates to, without a url or a secret.
  await page.evaluate(`void (${CLIENT})`)
})
afterEach(async () => {
  // Without an argument this ends the fault that a test has set, even if that test failed halfway.
  voice.failCalls()
  // There is no line yet if no call has opened. A line left from an earlier test is already
  // closed, and closing it again does nothing.
  await page.evaluate('window.line?.connection.close()')
  // The server learns of the closing a little later. A test that takes openSessions()[0] relies on
  // finding its own session there.
  await soon(voice.openSessions).toEqual([])
})
afterAll(() => Promise.all([browser.close(), voice.close()]))

const mint = (pttMode: boolean, key = voice.settings.key) =>
  mintClientSecret(
    { ...voice.settings, key },
    { platform: 'darwin', voiceStyle: 'chill', pttMode, vocabulary: [] },
    new AbortController().signal,
    () => {},
  )
/**
 * Gives 'open', or the status and the retry-after header of a refusal, such as '429 2'.
 */
const connect = (secret: string) =>
  page.evaluate(`connect('${voice.settings.url}/v1/realtime/calls', '${secret}')`)
const openLine = async (pttMode: boolean) => expect(await connect((await mint(pttMode)).value)).toBe('open')
/**
 * Stringified twice: the inner call makes the message, and the outer one makes it a quoted literal
 * within the script that the page runs.
 */
const send = (type: string, fields = {}) =>
  page.evaluate(`line.channel.send(${JSON.stringify(JSON.stringify({ type, ...fields }))})`)
/**
 * Returns what has arrived so far and does not wait, so a test that expects an event has to poll
 * this.
 */
const received = (type: string) =>
  page.evaluate<Record<string, string>[]>(`line.events.filter(({ type }) => type === '${type}')`)
/**
 * The page builds its audio buffer at RATE, so speech of another rate would play too fast or too
 * slow.
 */
const spoken = async (text: string) => bytesOf(resample(await synthesise(text), RATE)).toString('base64')

it('detects a turn on the microphone track and answers it with sound', async () => {
  await openLine(false)
  // No commit and no response.create follow, so the server itself must find the end of the turn
  // and answer it.
  await page.evaluate(`line.say('${await spoken('what is the capital of France')}')`)
  // The recorder has run since the call opened. It is stopped a second after recorded() is called,
  // so the voice has to finish first.
  await soon(() => received('output_audio_buffer.stopped')).toHaveLength(1)
  const sound = await decodeRecording(Buffer.from(await page.evaluate<string>('line.recorded()'), 'base64'))
  expect(await recogniser.recognise(sound)).toMatch(/France is Paris/i)
})

it('transcribes a committed turn, starts a task only when asked to respond, and takes its result', async () => {
  await openLine(true)
  // This sound goes over the data channel, not the microphone track, and becomes a turn only with
  // the commit.
  await send('input_audio_buffer.append', { audio: await spoken('open notes') })
  await send('input_audio_buffer.commit')
  await soon(() => received('conversation.item.input_audio_transcription.completed')).toMatchObject([
    { transcript: 'Open notes' },
  ])
  // The commit alone must not start a response.
  expect(await received('response.created')).toEqual([])
  await send('response.create')
  await soon(() => received('response.done')).toHaveLength(1)
  const [call] = await received('response.function_call_arguments.done')
  // The arguments are a JSON string, and the practice rules add "on the computer" to the ask, so
  // only the person's words are looked for.
  expect(call).toMatchObject({ name: 'start_task', arguments: expect.stringContaining('Open notes') })
  // The first id belongs to the call just made and the second to none. The array below must match
  // in length, so exactly one error may come.
  for (const call_id of [call!.call_id, 'unknown'])
    await send('conversation.item.create', {
      item: { type: 'function_call_output', call_id, output: 'started' },
    })
  await soon(() => received('error')).toMatchObject([{ error: { code: 'invalid_tool_call_id' } }])
})

it('refuses a second response, and keeps only the heard words of a cancelled one', async () => {
  await openLine(true)
  // Two hundred words, so that the voice is still speaking when it is cut off.
  voice.reply({ say: 'One two three four five six seven eight nine ten. '.repeat(20) })
  await send('response.create')
  // Sent while the first response is active, so it must be refused without disturbing that one.
  await send('response.create')
  // The cut has to come after the sound has begun, or there would be no heard part to keep.
  await soon(() => received('output_audio_buffer.started')).toHaveLength(1)
  const { items } = voice.openSessions()[0]!
  await send('response.cancel')
  // No user turn was made, so the first item is the voice's own reply. It is cut to what fits in
  // the first second.
  await send('conversation.item.truncate', { item_id: items()[0]!.id, content_index: 0, audio_end_ms: 1000 })
  await send('output_audio_buffer.clear')
  // The server handles messages in order, so once this event is here, the cancel and the
  // truncation have been handled too.
  await soon(() => received('output_audio_buffer.cleared')).toHaveLength(1)
  expect(await received('response.done')).toMatchObject([{ response: { status: 'cancelled' } }])
  expect(await received('error')).toMatchObject([
    { error: { code: 'conversation_already_has_active_response' } },
  ])
  // One second holds two to four words: "One two" passes, and so does "One two three four".
  expect(items()[0]!.text).toMatch(/^One two( \w+){0,2}$/)
})

it('stops answering on a call that it drops', async () => {
  await openLine(true)
  await voice.drop()
  await soon(() => page.evaluate('line.connection.connectionState')).not.toBe('connected')
})

it('refuses a wrong key, an unknown secret, and on demand any call', async () => {
  // The server answers 401 to the wrong key, and the minting code turns that into its own error
  // with status 503.
  await expect(mint(true, 'wrong')).rejects.toMatchObject({ status: 503, reason: 'voice_key_refused' })
  // The refusal has no retry-after header, which the page reads as null.
  expect(await connect('ek_unknown')).toBe('401 null')
  // The server checks the secret before it applies a fault, so this one must be valid, or both
  // calls would give 401. A refused call does not use it up.
  const { value } = await mint(true)
  voice.failCalls('deny')
  expect(await connect(value)).toBe('403 null')
  voice.failCalls('rate-limit')
  expect(await connect(value)).toBe('429 2')
})
