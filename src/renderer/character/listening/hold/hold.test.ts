import { expect, it, vi } from 'vitest'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { KNOCK_IPC } from '../../../../shared/ipc/ptt.ts'
import { SECRET_ASK_LINE } from '../../local-asks/secret-ask.ts'
import { openListening } from '../listening.testing.ts'

const { island, ptt, voice } = IPC_DOMAIN
const QUIET_ROOM = 0.0005
const KEY = `sk-ant-api03-${'a1B2c3D4'.repeat(6)}`

it('shows the heard words, then asks them, and pauses the media until they are known', async () => {
  const page = await openListening()
  const resumes = () => page.main.calls(voice, 'jarn:media:resumeAfterVoice').filter(([atOnce]) => !atOnce)
  const words = Promise.withResolvers<string>()
  page.transcribe.mockReturnValue(words.promise)
  await page.hold()
  expect(page.main.calls(voice, 'jarn:media:pauseForVoice')).not.toEqual([])
  expect(resumes()).toEqual([])

  words.resolve('open the calculator')
  await page.wait()
  expect(page.island()).toMatchObject({ transcript: 'open the calculator', listening: true, heard: true })
  expect(page.requests()).toEqual([])
  expect(resumes()).toHaveLength(1)
  expect(await page.asked()).toEqual(['open the calculator'])
  expect(page.island()).toMatchObject({ listening: false, heard: false, active: true })
})

it('has the screen read again at the release, before the words are known', async () => {
  const page = await openListening()
  const prepareInput = vi.spyOn(window.jarn, 'prepareInput')
  page.transcribe.mockReturnValue(new Promise(() => {}))
  await page.hold()
  expect(prepareInput.mock.calls.flat()).toEqual(['ptt', 'release'])
})

it.each([
  ['a silent hold', QUIET_ROOM, 1000, /^$/, 0],
  ['a hold with too little audio', 0.1, 250, /^$/, 0],
  ['a tap', 0.1, 100, /^$/, 1],
  ['a dead microphone', 0, 1000, /^I couldn't hear you/, 0],
])('transcribes nothing of %s', async (_, level, ms, notice, greetings) => {
  const page = await openListening()
  await page.hold(level, ms)
  expect(await page.asked()).toEqual([])
  expect(page.transcribe).not.toHaveBeenCalled()
  expect(page.island()).toMatchObject({ listening: false, voiceNotice: expect.stringMatching(notice) })
  expect(page.liveLine.runTapGreeting).toHaveBeenCalledTimes(greetings)
  expect(page.listening.isCapturing()).toBe(false)
})

it.each([
  ['um', false, [], 0],
  ['okay, thanks', true, ['find my report'], 0],
  ['go ahead', true, ['find my report'], 0],
  ['perfect, now send it', true, ['find my report', 'perfect, now send it'], 1],
  ['Uh-oh, undo that', false, ['Uh-oh, undo that'], 0],
  ['ER opening hours', false, ['ER opening hours'], 0],
  ['Um 15 Uhr Notizen öffnen', false, ['Um 15 Uhr Notizen öffnen'], 0],
  ['uh, stop', true, ['find my report'], 1],
  ['um open Notes', true, ['find my report', 'open Notes'], 1],
])(
  'after %j, with a task running: %s, the asks are %j and the stops %i',
  async (heard, running, asks, stops) => {
    const page = await openListening()
    if (running) await page.ask('find my report')
    page.transcribe.mockResolvedValue(heard)
    await page.hold()
    expect(await page.asked()).toEqual(asks)
    expect(page.stops()).toHaveLength(stops)
  },
)

it.each([
  ['yes', 'I found it. Want me to send it to Ada?', ['find my report', 'yes']],
  ['yes', 'I can also send it to Ada if you like.', ['find my report', 'yes']],
  ['thanks', 'I found it. Want me to send it to Ada?', ['find my report']],
])('%j after Jarn has said %j in mid-task leads to the asks %j', async (heard, text, asks) => {
  const page = await openListening()
  await page.ask('find my report')
  page.send({ kind: 'say', line: { at: 0, kind: 'answer', text } })
  page.transcribe.mockResolvedValue(heard)
  await page.hold()
  expect(await page.asked()).toEqual(asks)
})

it('says so when an audible hold gave no words', async () => {
  const page = await openListening()
  page.transcribe.mockResolvedValue('')
  await page.hold()
  expect(await page.asked()).toEqual([])
  expect(page.island()).toMatchObject({
    listening: false,
    heard: false,
    voiceNotice: "Didn't catch that. Try again",
  })
  await page.wait(3000)
  expect(page.main.calls(island, 'jarn:island:hide')).toEqual([[{ unlessTyping: true }]])
})

it('tells why the words are not known, long enough to read it', async () => {
  const page = await openListening()
  const line = 'The speech service refused the key. Check JARN_SPEECH_KEY in service/.env.'
  await page.ask('open Notes')
  // Its receipt is about to go.
  await page.end({ done_basis: 'verified' })
  await page.wait(5000)
  page.transcribe.mockRejectedValue(new Error(line))
  await page.hold()
  expect(await page.asked()).toEqual(['open Notes'])
  await page.wait(5000)
  expect(page.island()).toMatchObject({ listening: false, heard: false, voiceNotice: line })
  expect(page.main.calls(island, 'jarn:guide:end')).toEqual([])
  expect(page.main.calls(island, 'jarn:island:hide')).toEqual([])
  await page.wait(5000)
  expect(page.main.calls(island, 'jarn:island:hide')).toEqual([[{ unlessTyping: true }]])
  expect(page.listening.isCapturing()).toBe(false)
})

it('leaves the answer to a later ask on the island when the line about a failed hold goes', async () => {
  const page = await openListening()
  page.transcribe.mockRejectedValue(new Error('The speech service refused the key.'))
  await page.hold()
  await page.ask('12 * 8')
  expect(page.island().answer).toContain('96')
  await page.wait(10_000)
  expect(page.main.calls(island, 'jarn:island:hide')).toEqual([])
  await page.hold()
  await page.wait(10_000)
  expect(page.main.calls(island, 'jarn:island:hide')).toHaveLength(1)
})

it.each([
  ['says so when another app has the microphone', 'NotReadableError', /^I couldn't hear you/],
  ['leaves it to the main process to say that no microphone is connected', 'NotFoundError', /^$/],
])('%s', async (_, name, voiceNotice) => {
  const page = await openListening({ deviceError: new DOMException('', name) })
  await page.hold()
  expect(await page.asked()).toEqual([])
  expect(page.island().voiceNotice).toMatch(voiceNotice)
})

it('waits for the last audio of a short hold', async () => {
  const page = await openListening()
  await page.hold(0.1, 250)
  await page.sound(0.1, 100)
  expect(await page.asked()).toEqual(['open the calculator'])
})

it('takes a hold whose press arrives only with its release for no tap', async () => {
  const page = await openListening()
  const b64 = Buffer.from(new Int16Array(24_000).fill(3000).buffer).toString('base64')
  page.main.emit(ptt, 'ptt:mic', { state: 'on' })
  page.main.emit(ptt, 'ptt:keydown', Date.now() - 1500)
  page.press()
  page.main.emit(ptt, 'ptt:mic-chunk', { endAt: Date.now(), rms: 0.1, b64 })
  await page.sound(0.1, 50)
  page.main.emit(ptt, 'ptt:up')
  expect(await page.asked()).toEqual(['open the calculator'])
  expect(page.liveLine.runTapGreeting).not.toHaveBeenCalled()
})

it('transcribes a hold of the line by itself when its audio arrives only after the release', async () => {
  const page = await openListening()
  page.liveLine.beginPttCapture.mockReturnValue(true)
  const b64 = Buffer.from(new Int16Array(24_000).fill(3000).buffer).toString('base64')
  page.main.emit(ptt, 'ptt:mic', { state: 'on' })
  page.main.emit(ptt, 'ptt:keydown', Date.now() - 1500)
  page.press()
  page.main.emit(ptt, 'ptt:up')
  page.main.emit(ptt, 'ptt:mic-chunk', { endAt: Date.now(), rms: 0.1, b64 })
  expect(await page.asked()).toEqual(['open the calculator'])
  expect(page.liveLine.cancelPttCapture).toHaveBeenCalledWith('late-audio')
})

it('sends nothing of a cancelled hold, and says so', async () => {
  const page = await openListening()
  page.press()
  await page.sound(0.1, 1000)
  page.main.emit(ptt, 'ptt:cancel')
  page.main.emit(ptt, 'ptt:up')
  expect(await page.asked()).toEqual([])
  expect(page.island()).toMatchObject({ listening: false, voiceNotice: 'Cancelled. Nothing was sent.' })
})

type Page = Awaited<ReturnType<typeof openListening>>
const INTERRUPTIONS = {
  'a new hold': (page: Page) => page.hold(QUIET_ROOM),
  'a stop': (page: Page) => page.stop(),
  'another account': (page: Page) => page.signInAs('bob'),
}
for (const [name, interrupt] of Object.entries(INTERRUPTIONS)) {
  it.each(['transcribed', 'shown'])(`drops a hold when ${name} comes while it is being %s`, async (stage) => {
    const page = await openListening()
    const words = Promise.withResolvers<string>()
    page.transcribe.mockReturnValue(words.promise)
    if (stage === 'shown') words.resolve('delete everything')
    await page.hold()
    await interrupt(page)
    words.resolve('delete everything')
    expect(await page.asked()).toEqual([])
    expect(page.island()).toMatchObject({ listening: false, transcript: '' })
    expect(page.listening.state.getPhase()).toBe('idle')
  })
}

it.each([
  ['what was said in the last one', 0.1, 'What you said before was not sent.'],
  ['nothing after a silent one', QUIET_ROOM, ''],
])('a new hold tells that it drops %s', async (_, level, voiceNotice) => {
  const page = await openListening()
  const words = Promise.withResolvers<string>()
  if (voiceNotice) page.transcribe.mockReturnValueOnce(words.promise)
  await page.hold(level)
  page.press()
  await page.sound(0.1, 1000)
  expect(page.island()).toMatchObject({ listening: true, voiceNotice })
  page.main.emit(ptt, 'ptt:up')
  words.resolve('delete everything')
  expect(await page.asked()).toEqual(['open the calculator'])
  expect(page.island().voiceNotice).toBe('')
})

it('neither shows nor notes a key, in a caption or in the transcript', async () => {
  const page = await openListening()
  page.microphone.startLiveCaptions.mockImplementation(async (onText) => {
    onText('my key is')
    onText(`my key is ${KEY}`)
    return null
  })
  page.transcribe.mockResolvedValue(`my key is ${KEY}`)
  await page.hold()
  expect(await page.asked()).toEqual([])
  const patches = JSON.stringify(page.main.calls(island, 'jarn:island:update'))
  expect(patches).toContain('my key is')
  expect(patches).not.toContain(KEY)
  expect(page.vocabulary.noteHeardTranscript).not.toHaveBeenCalled()
  expect(page.island()).toMatchObject({ answer: SECRET_ASK_LINE, listening: false })

  await page.app.controller.start(KEY, { source: 'realtime-tool' })
  expect(page.requests()).toEqual([])
})

it('offers a better reading for review, but not for two holds in a row', async () => {
  const page = await openListening()
  page.transcribe.mockResolvedValue('open knots')
  page.vocabulary.lastTranscriptGrounding.mockReturnValue({ text: 'open knots', didYouMean: 'open Notes' })
  await page.hold()
  expect(await page.asked()).toEqual([])
  expect(page.island()).toMatchObject({ review: true, transcript: 'open Notes' })
  await page.hold()
  expect(await page.asked()).toEqual(['open knots'])

  await page.end()
  await page.hold()
  page.main.emit(island, 'guide:voiceEnd', 'open Notes now')
  expect(await page.asked()).toEqual(['open knots', 'open Notes now'])
  expect(page.island().review).toBe(false)
})

it.each([false, true])(
  'answers the card on show with a spoken yes (carried by the line: %s)',
  async (carried) => {
    const page = await openListening()
    page.liveLine.beginPttCapture.mockReturnValue(carried)
    page.transcribe.mockResolvedValue('Um, yes.')
    await page.ask('send hello')
    page.showCard()
    await page.hold()
    await page.asked()
    expect(page.verdicts()).toMatchObject([{ yes: true }])
    expect(page.liveLine.endPttCapture).not.toHaveBeenCalled()
  },
)

it('does not approve a card that came up after the yes was spoken', async () => {
  const page = await openListening()
  page.transcribe.mockResolvedValue('yes')
  await page.ask('send hello')
  page.showCard({ confirm_id: 'first' })
  await page.hold()
  await page.reply('no')
  page.showCard({ confirm_id: 'second' })
  await page.asked()
  expect(page.verdicts().filter(({ yes }) => yes)).toEqual([])
})

it.each([
  [0.1, 1, []],
  [QUIET_ROOM, 0, [['no-audio']]],
])('leaves a carried hold at level %d to the line', async (level, commits, cancels) => {
  const page = await openListening()
  page.liveLine.beginPttCapture.mockReturnValue(true)
  await page.hold(level)
  expect(await page.asked()).toEqual([])
  expect(page.liveLine.endPttCapture).toHaveBeenCalledTimes(commits)
  expect(page.liveLine.cancelPttCapture.mock.calls).toEqual(cancels)
})

it.each([
  ['speech and a pause', [QUIET_ROOM, 400, 0.1, 600, QUIET_ROOM, 1300], 1],
  ['speech above a loud room', [0.03, 400, 0.1, 600, 0.03, 1300], 1],
  ['speech that does not end', [QUIET_ROOM, 400, 0.1, 30_000], 1],
  ['silence', [QUIET_ROOM, 6000], 0],
  ['two clicks', [QUIET_ROOM, 400, 0.3, 100, QUIET_ROOM, 50, 0.3, 100, QUIET_ROOM, 6000], 0],
])('ends a knock turn by itself after %s', async (_, sounds, asks) => {
  const page = await openListening()
  page.main.emit(voice, KNOCK_IPC.talk, 80)
  for (let index = 0; index < sounds.length; index += 2) {
    expect(page.listening.turn.isOpen).toBe(true)
    await page.sound(sounds[index]!, sounds[index + 1]!)
  }
  expect(page.listening.turn.isOpen).toBe(false)
  expect(await page.asked()).toHaveLength(asks)
  expect(page.island().voiceNotice).toBe('')
})

it('does not end a knock turn while the computer stands still in the middle of a sentence', async () => {
  const page = await openListening()
  page.main.emit(voice, KNOCK_IPC.talk, 80)
  await page.sound(QUIET_ROOM, 400)
  await page.sound(0.1, 500)
  vi.setSystemTime(Date.now() + 4000)
  // Timers that are due fire before the microphone's next sound arrives.
  await page.wait(100)
  await page.sound(0.1, 500)
  expect(page.listening.turn.isOpen).toBe(true)
  await page.sound(QUIET_ROOM, 1300)
  expect(page.listening.turn.isOpen).toBe(false)
})

it('keeps a knock turn open for as long as keys that took it over are held', async () => {
  const page = await openListening()
  page.main.emit(voice, KNOCK_IPC.talk, 80)
  page.press()
  await page.sound(QUIET_ROOM, 8000)
  expect(page.listening.turn.isOpen).toBe(true)
})
