import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ withVoice: true })
const session = () => jarn.voice.openSessions()[0]
const count = (type: string) => session()?.events(type).length ?? 0
const transcripts = () =>
  session()!
    .events('conversation.item.input_audio_transcription.completed')
    .map(({ transcript }) => transcript)
const logged = (text: string) => jarn.log().split(text).length - 1
const microphoneUsers = () => jarn.person.call('microphoneUsers')

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'microphone'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  await soon.passes(async () => expect(await jarn.keysHealth()).toBe('ok'))
  await jarn.ask('how are you')
  await soon.passes(() => expect(count('output_audio_buffer.stopped')).toBeGreaterThan(0))
})

async function press(): Promise<void> {
  const before = logged('ptt-hot')
  await jarn.holdKeys()
  await soon(() => logged('ptt-hot')).toBeGreaterThan(before)
}

/** The device stays open only for a few seconds, so a press that had to open it is followed by another. */
const pressOnOpenDevice = () =>
  soon.passes(async () => {
    const warmPresses = () => jarn.log().match(/ptt-hot \d+ms \(device already open\)/g)?.length ?? 0
    const [before, cancelled] = [warmPresses(), logged('ptt-turn cancelled')]
    await press()
    if (warmPresses() > before) return
    await jarn.releaseKeys()
    await soon(() => logged('ptt-turn cancelled')).toBeGreaterThan(cancelled)
    throw new Error('The device had been given back.')
  })

/** Releases the keys, and resolves with the transcript of the one turn that the hold became. */
async function release(): Promise<unknown> {
  const [heard, commits] = [transcripts().length, count('input_audio_buffer.commit')]
  await jarn.releaseKeys()
  await soon(transcripts).toHaveLength(heard + 1)
  expect(count('input_audio_buffer.commit')).toBe(commits + 1)
  return transcripts().at(-1)
}

/** The line's audio runs in real time and is damaged on a busy machine, so a misheard turn is said again. */
async function untilHeard(text: string, hold: () => Promise<unknown>): Promise<void> {
  const heard: unknown[] = []
  while (heard.length < 3 && heard.at(-1) !== text) {
    await hold()
    heard.push(await release())
  }
  expect(heard).toContain(text)
}

it('sends words that begin before the line’s microphone is open as one complete turn', async () => {
  await untilHeard('Please tell me a joke', async () => {
    await soon(microphoneUsers, 20_000).toEqual([])
    await jarn.holdKeys()
    await jarn.say('Please tell me a joke')
  })
  expect(jarn.log()).toContain('ptt-late-head spliced')
  await soon(() => session()!.items().at(-1)?.text).toContain('a joke about paper')
  expect(jarn.speech.transcriptions()).toEqual([])
})

it('sends a hold on the open device as one complete turn', async () => {
  await untilHeard('Hello how are you', async () => {
    await pressOnOpenDevice()
    await jarn.say('Hello how are you')
  })
  await soon(() => session()!.items().at(-1)?.text).toBe('I am fine, thank you.')
})

it('asks for no reply to a hold without words', async () => {
  const replies = () =>
    session()!
      .events('response.create')
      .filter(({ response }) => !response).length
  await press()
  const [before, cancelled] = [replies(), logged('ptt-turn cancelled (no-audio)')]
  // A hold with less audio is dropped without being sent.
  await sleep(1000)
  await jarn.releaseKeys()
  await soon(() => logged('ptt-turn cancelled (no-audio)')).toBeGreaterThan(cancelled)
  expect(replies()).toBe(before)
})

it('goes on with the built-in microphone when the headset is unplugged during a hold', async () => {
  await soon(microphoneUsers, 20_000).toEqual([])
  await jarn.run('index.html', `localStorage.setItem('jarn.allowBluetoothMic', '1')`)
  await jarn.person.call('setHeadset', { plugged: true })
  await untilHeard('Please tell me a joke', async () => {
    await press()
    const before = logged('ptt-hot')
    if (logged('the input device went away') === 0) {
      await jarn.person.call('setHeadset', { plugged: false })
      await soon(() => logged('ptt-hot')).toBeGreaterThan(before)
    }
    await jarn.say('Please tell me a joke')
  })
  expect(jarn.log()).toContain('mic open "Practice AirPods"')
  expect(jarn.voice.sessions()).toHaveLength(1)
  await soon(microphoneUsers, 20_000).toEqual([])
})
