/*
 * Runs scripts in `index.html` that record, capture and play sound, while the test speaks, plugs a
 * headset in and out, and listens from outside. Each script runs in an async function of its own,
 * so whatever a later script needs, such as `recorder` or `trackEnded`, has to sit on
 * `globalThis`. Recording and playing are repeated as whole rounds until the words come out right.
 */
import { beforeAll, expect, it } from 'vitest'
import { toWav } from '../practice/speech/pcm.ts'
import { synthesise } from '../practice/speech/voice.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const inPage = <T>(script: string) => jarn.run<T>('index.html', `(async () => { ${script} })()`)
const microphoneUsers = () => jarn.person.call('microphoneUsers')

beforeAll(() => jarn.person.call('setPermission', { permission: 'microphone', word: 'granted' }))

async function recordAndTranscribe(text: string): Promise<string> {
  // The promise's own resolver serves as the `onstart` handler, so the script returns only once
  // the recorder runs and no words are spoken too early.
  await inPage(`
    globalThis.recorder = new MediaRecorder(await navigator.mediaDevices.getUserMedia({ audio: true }))
    await new Promise((onstart) => Object.assign(recorder, { onstart }).start())`)
  await soon(microphoneUsers).toEqual(['index.html'])
  await jarn.say(text)
  // `start()` got no time slice, so `stop()` delivers the whole recording in one event. Stopping
  // the tracks is a separate step, and it is what gives the microphone back.
  const reply = await inPage<string>(`
    const { data } = await new Promise((ondataavailable) => Object.assign(recorder, { ondataavailable }).stop())
    for (const track of recorder.stream.getTracks()) track.stop()
    return (await jarn.edge.stt({ audio: await data.bytes(), mime: data.type })).bodyText`)
  return JSON.parse(reply).text
}

it('transcribes what a page records while the person speaks', async () => {
  // A page drops sound when the machine is busy, and the person then speaks again.
  await soon(() => recordAndTranscribe('open the calculator')).toBe('Open the calculator')
  await soon(microphoneUsers).toEqual([])
})

it('ends the track of a headset that is removed', async () => {
  await jarn.person.call('setHeadset', { plugged: true })
  // The listener has to be in place before the headset goes, or the `ended` event could be missed.
  const label = await inPage(`
    const [track] = (await navigator.mediaDevices.getUserMedia({ audio: true })).getTracks()
    globalThis.trackEnded = new Promise((resolve) => track.addEventListener('ended', resolve))
    return track.label`)
  expect(label).toBe('Practice AirPods')
  await jarn.person.call('setHeadset', { plugged: false })
  const failure = await inPage(`
    await trackEnded
    return navigator.mediaDevices.getUserMedia({ audio: { deviceId: { exact: 'headset' } } }).catch(({ name }) => name)`)
  expect(failure).toBe('OverconstrainedError')
})

it.each([
  ['an audio context', 'source.connect(context.destination)'],
  [
    'an audio element',
    `const srcObject = source.connect(context.createMediaStreamDestination()).stream
     await Object.assign(new Audio(), { srcObject }).play()`,
  ],
])('hears what a page plays through %s', async (_, connect) => {
  const wav = toWav(await synthesise('what time is it')).toString('base64')
  // The buffer is one second longer than the speech, which starts half a second in. At 48000 Hz,
  // 96000 samples of speech fill 24000 to 119999 of 144000, with silence on both sides.
  const play = `
    const context = new AudioContext()
    const speech = await context.decodeAudioData(Uint8Array.fromBase64('${wav}').buffer)
    const buffer = context.createBuffer(1, speech.length + speech.sampleRate, speech.sampleRate)
    buffer.copyToChannel(speech.getChannelData(0), 0, speech.sampleRate / 2)
    const source = new AudioBufferSourceNode(context, { buffer })
    ${connect}
    await new Promise((onended) => Object.assign(source, { onended }).start())
    await context.close()`
  // A page drops sound when the machine is busy.
  await soon(async () => {
    await inPage(play)
    return jarn.hear()
  }).toBe('What time is it')
  expect(await jarn.hear()).toBe('')
})
