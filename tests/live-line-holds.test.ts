/*
 * Tests how holding the keys turns into turns on the voice line: with a slow microphone, without
 * words, and with a headset that disappears. Each hold starts only after the voice is silent and
 * the microphone has been given back, so that it has to open the device anew. Commits of the audio
 * buffer are the measure of a turn, and the tests compare them with a count taken before the hold.
 */
import { beforeAll, expect, it } from 'vitest'
import { liveLineForTests } from './live-line.testing.ts'
import { soon } from './soon.testing.ts'

const ASK = 'Please tell me a joke'
const { jarn, events, transcripts, lastSaid, shown, microphoneUsers } = liveLineForTests()
const commits = () => events('input_audio_buffer.commit').length

/** Makes the page's next microphone wait for `letMicrophoneOpen()`, as a slow device does. */
const DELAY_MICROPHONE = `{
  const gate = new Promise((resolve) => { window.letMicrophoneOpen = resolve })
  navigator.mediaDevices.getUserMedia = async function (constraints) {
    await gate
    return MediaDevices.prototype.getUserMedia.call(this, constraints)
  }
}; undefined`

beforeAll(async () => {
  await jarn.ask('how are you')
  await soon.passes(() => expect(events('output_audio_buffer.stopped')).not.toEqual([]))
})

/** Waits until the voice has finished, and any reply window has closed and given the device back. */
async function untilMicrophoneIsClosed(): Promise<void> {
  // Both readings must match in the same poll. The empty list matches only an empty list, so no
  // page may still use the microphone.
  await soon(async () => [await shown(), await microphoneUsers()], 20_000).toMatchObject([
    { spokenLine: '', answering: false, replyWindow: false, micLive: false },
    [],
  ])
}

async function press(): Promise<void> {
  await jarn.holdKeys()
  await soon(shown).toMatchObject({ capturing: true })
}

const untilMicrophoneIsLive = () => soon(shown).toMatchObject({ micLive: true })

/** Each hold must become exactly one turn. A busy machine damages the line's audio, so a misheard one is repeated. */
async function untilHeard(hold: () => Promise<unknown>): Promise<void> {
  const heardBefore = transcripts().length
  const heard = () => transcripts().slice(heardBefore)
  jarn.voice.acceptOnly(ASK)
  for (let holds = 1; holds <= 4 && !heard().includes(ASK); holds++) {
    await untilMicrophoneIsClosed()
    const before = commits()
    await hold()
    await jarn.releaseKeys()
    // Every hold, even a misheard one, must add one transcript. After the second hold there must
    // be exactly two, so a hold split into two turns fails here.
    await soon(heard).toHaveLength(holds)
    expect(commits()).toBe(before + 1)
  }
  expect(heard()).toContain(ASK)
}

it('joins the words from before and after the line’s microphone opens into one turn', async () => {
  jarn.speech.addPhrases(ASK)
  await untilHeard(async () => {
    // Installed inside the hold callback because a repeated attempt needs a new gate: once
    // resolved, the old one no longer delays anything. It must also come before the press, which
    // opens the microphone.
    await jarn.run('index.html', DELAY_MICROPHONE)
    await press()
    await jarn.say('Please tell me')
    await jarn.run('index.html', 'letMicrophoneOpen()')
    await untilMicrophoneIsLive()
    await jarn.say('a joke')
  })
  await soon(lastSaid).toContain('a joke about paper')
  expect(jarn.speech.transcriptions()).toEqual([])
  expect(jarn.log()).toMatch(/rt-connect mic=\d+ token=\d+ ready=/)
})

it('sends no turn for a hold without words', async () => {
  await untilMicrophoneIsClosed()
  // Remembers the log's length, so that only entries written after this point can satisfy the
  // search for a cancelled turn.
  const [before, { length }] = [commits(), jarn.log()]
  await press()
  await untilMicrophoneIsLive()
  await jarn.releaseKeys()
  // On a busy machine Jarn looks for sound that is still on its way.
  await soon(() => jarn.log().slice(length)).toMatch(/ptt-turn cancelled \((?:no|late)-audio\)/)
  await untilMicrophoneIsClosed()
  expect(commits()).toBe(before)
})

it('goes on with the built-in microphone when the headset is unplugged during a hold', async () => {
  await jarn.run('index.html', `localStorage.setItem('jarn.allowBluetoothMic', '1')`)
  await untilHeard(async () => {
    await jarn.person.call('setHeadset', { plugged: true })
    await press()
    await untilMicrophoneIsLive()
    // The headset's microphone is already live, so the gate delays just the one that replaces it.
    // That leaves time to see the hold go on with no live microphone.
    await jarn.run('index.html', DELAY_MICROPHONE)
    await jarn.person.call('setHeadset', { plugged: false })
    await soon(shown).toMatchObject({ capturing: true, micLive: false })
    await jarn.run('index.html', 'letMicrophoneOpen()')
    await untilMicrophoneIsLive()
    await jarn.say(ASK)
  })
  expect(jarn.log()).toContain('mic open "Practice AirPods"')
  // Changing the microphone must not cost the line: there is still a single session after all
  // holds.
  expect(jarn.voice.sessions()).toHaveLength(1)
  await untilMicrophoneIsClosed()
})
