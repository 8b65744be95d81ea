/*
 * Drives a live voice line and checks who handles each turn: the loop, which starts a task, or the
 * voice, which answers chat itself. Most tests open a page with a line, feed it spoken words,
 * typed asks, line callbacks or key events, and then read the asks that started something, the
 * calls to the main process and the island's state. A `hear` that resolves to true means the
 * window took the words, and false leaves them to the voice. Later tests follow holds of the talk
 * key, where either the line or the page's own recording supplies the words, so a hold must end up
 * with one of them.
 */
import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../../shared/ipc/ipc.ts'
import { SECRET_ASK_LINE } from '../../../local-asks/secret-ask.ts'
import { SPEECH_MUTED_KEY } from '../../../speaking/speech.ts'
import { openWithLine } from '../line-window.testing.ts'
import { RT_LINGER_HIDE_MS } from '../view/line-view.ts'
import { liveTurnGoesToLoop } from './turn-kinds.ts'

const { connectors, island, overlay, ptt, voice } = IPC_DOMAIN

// The first flag is the result without chat before the words, the second after chat. Rows with
// true and false are ambiguous: "show me" may follow on from what the voice just said, while "show
// me my calendar" names its own task and goes to the loop in both cases.
it.each([
  ['open Notes', true, true],
  ['what is the weather in Paris today', true, true],
  ['what is on my calendar', true, true],
  ['what time is it', true, true],
  ["what's today's date", true, true],
  ['how many days until Christmas', true, true],
  ['is it going to rain', true, true],
  ['how much is 5 euros in dollars', true, true],
  ['why is the sky blue', true, false],
  ['actually, I need to send an email to Ben', true, true],
  ['yes', true, false],
  ['next song', true, true],
  ['louder', true, true],
  ['wake me at seven', true, true],
  ['how are you', false, false],
  ['thanks', false, false],
  ['Oh, that’s great.', false, false],
  ['Wow!', false, false],
  ['Got it, thanks.', false, false],
  ['great restaurants near me', true, false],
  ['okay', true, false],
  ['That’s fine.', true, false],
  ['say that again', false, false],
  ['okay, keep listening', true, true],
  ['Go on.', true, false],
  ['yes, please continue', true, false],
  ["Let's do it", true, false],
  ['show me', true, false],
  ['show me my calendar', true, true],
  ['go on YouTube', true, true],
])('%j goes to the loop: %s, and after chat: %s', (words, first, afterChat) => {
  // Both results are compared at once, so a failing row shows which of the two contexts changed.
  expect([liveTurnGoesToLoop(words, false), liveTurnGoesToLoop(words, true)]).toEqual([first, afterChat])
})

// The third argument carries the last search. With it, "what about Bergen?" is a follow-up that
// goes to the loop even after chat, but a plain request for talk still stays with the voice.
it.each([
  ['what about Bergen?', true],
  ['and how is Oslo in winter?', true],
  ['tell me a joke', false],
])('after a search for the weather in Oslo and some chat, %j goes to the loop: %s', (words, goes) => {
  expect(liveTurnGoesToLoop(words, true, 'weather in Oslo today')).toBe(goes)
})

// Only the second ask may reach the requests. The voice must not be marked as answering
// afterwards, since the loop owns that turn.
it('starts one task with the words that were heard, and leaves chat to the voice', async () => {
  const page = await openWithLine()
  expect([await page.hear('how are you'), await page.hear('open Notes')]).toEqual([false, true])
  expect(page.requests()).toMatchObject([{ said: 'open Notes', via: 'voice' }])
  expect(page.island().realtime?.answering).toBe(false)
})

/**
 * Just under a minute, so one wait stays inside the limit and two go past it.
 */
const WAITS_MS = 50_000

it.each([
  ['spoken', 'hear'],
  ['typed', 'ask'],
] as const)('leaves a %s "go on" to the voice for a minute after its last line', async (_, say) => {
  const page = await openWithLine()
  await page[say]('tell me a story')
  // The fake session does not change this flag by itself, so the test sets it for as long as the
  // story is told.
  page.line.session.speaking = true
  for (const part of ['Once upon a time.', 'Should I go on?']) {
    page.line.on.onSpokenLine(part)
    await page.wait(WAITS_MS)
  }
  page.line.session.speaking = false
  page.line.on.onTurn({ role: 'assistant', text: 'Once upon a time. Should I go on?', at: Date.now() })
  page.line.on.onSpokenLine('')
  // The last line began 100 seconds before the next "Go on", but the turn ended only 50 seconds
  // before it. The minute therefore has to count from the end of the speech, not from the start of
  // a line.
  await page.wait(WAITS_MS)
  await page[say]('Go on')
  expect(page.said()).toEqual([])

  page.line.say('The end.')
  // Now 100 seconds pass after the voice finished, so the same words no longer belong to its story
  // and start a task.
  await page.wait(2 * WAITS_MS)
  await page[say]('Go on')
  expect(page.said()).toEqual(['Go on'])
})

const SIGHTS = 'list the sights of Lima'

/** What starts, after what the model reads in the words if it has to. */
const OFFER_REPLIES: [string, string, string[]][] = [
  ['okay', '', [SIGHTS]],
  ['oh, okay, go ahead', '', [SIGHTS]],
  ['Oh, okay.', 'Yes', [SIGHTS]],
  ['Oh, okay.', 'No', []],
  ['fine', 'Yes', [SIGHTS]],
  ['Great', 'Yes', [SIGHTS]],
  ['Alright, thanks', '', []],
  ['cancel that', '', []],
  ['how many people live there?', '', ['how many people live there?']],
]

// Each row runs once spoken and once typed, because both ways in must treat a reply to an offer
// alike.
it.each(OFFER_REPLIES.flatMap((row) => [['spoken', ...row] as const, ['typed', ...row] as const]))(
  'after a %s "%s", read as "%s", to an offer starts %j',
  async (how, words, reading, starts) => {
    const page = await openWithLine()
    const say = how === 'typed' ? page.ask : page.hear
    await say('what is the capital of Peru?')
    page.answer('Lima.', { next: { ask: SIGHTS, line: 'Want the main sights?' } })
    await page.end({ mode: 'answer' })
    // This starts nothing itself, but it puts a turn between the offer and the reply, so the offer
    // has to outlast it.
    await say('one moment')
    // Queues what the model will read in the words. "Oh, okay." appears with both "Yes" and "No",
    // which shows that the reading decides there and not the wording.
    page.readings.push(reading)
    await say(words)
    // The first entry is the question about Peru, so it is cut off and what remains is what the
    // reply started.
    expect(page.said().slice(1)).toEqual(starts)
  },
)

// "how are you" is normally left to the voice. A muted voice could not be heard, so the ask is
// taken, and the answer that comes back must not be spoken either.
it('answers chat on the island while the voice is muted', async () => {
  const page = await openWithLine()
  page.stored.set(SPEECH_MUTED_KEY, '1')
  expect(await page.hear('how are you')).toBe(true)
  page.send({ kind: 'say', line: { at: 0, kind: 'answer', text: 'Fine, thanks.' } })
  await page.wait()
  expect([page.said(), page.line.spoken()]).toEqual([['how are you'], []])
})

// A yes during a task may answer the voice's own question. It must neither start a second ask nor
// stop the running task.
it('leaves a yes in mid-task to the voice, which has asked something', async () => {
  const page = await openWithLine()
  await page.hear('open Notes')
  expect(await page.hear('yes please')).toBe(false)
  expect([page.said(), page.stops()]).toEqual([['open Notes'], []])
})

// "stop talking" is taken by the window but silences speech only: no stop is sent, no new ask
// starts, and the answer that arrives later stays unspoken.
it('goes on with the task, and speaks no more of it, after "stop talking"', async () => {
  const page = await openWithLine()
  await page.hear('open Notes')
  expect(await page.hear('okay')).toBe(false)
  expect(await page.hear('stop talking')).toBe(true)
  page.send({ kind: 'say', line: { at: 0, kind: 'answer', text: 'Notes is open.' } })
  await page.wait()
  expect([page.said(), page.stops()]).toEqual([['open Notes'], []])
  expect(page.line.spoken()).toEqual([])
})

// The turn arrives through `onTurn` alone, without `interceptUserAsk`, so the look-up must not
// depend on the window taking the ask.
it('looks up the home city that a hands-free turn names, although the voice answers the turn', async () => {
  const page = await openWithLine({ handsFree: true })
  page.line.on.onTurn({ role: 'user', text: 'I live in Oslo', at: Date.now() })
  await page.wait()
  const lookUps = page.main.calls(connectors, 'jarn:quick:fetchJson')
  expect(lookUps).toEqual([[expect.objectContaining({ url: expect.stringContaining('Oslo') })]])
})

it('neither shows nor asks a spoken key', async () => {
  const page = await openWithLine()
  const key = 'sk-proj-Zx81kQw92LmN73bVc64Rt55yUi'
  // Partial words reach the page before the finished ask, so the key has to be held back here as
  // well.
  page.line.on.onUserPartial(`my key is ${key}`)
  expect(await page.line.on.interceptUserAsk(`my key is ${key}`)).toBe(true)
  await page.wait()
  expect(page.island().answer).toBe(SECRET_ASK_LINE)
  // Searching the serialized requests and island updates finds the key at any depth, including in
  // an update that a later one replaced.
  expect(JSON.stringify([page.requests(), page.main.calls(island, 'jarn:island:update')])).not.toContain(key)
})

// The stop arrives as a tool call from the voice, and it must end the snow although no task was
// started.
it('starts and stops the snow without the loop', async () => {
  const page = await openWithLine()
  await page.hear('make it snow')
  await page.tool('stop_task')
  expect(page.main.calls(overlay, 'jarn:overlay:snow').map(([{ action }]) => action)).toEqual([
    'start',
    'stop',
  ])
  expect(page.said()).toEqual([])
})

// The ask starts in both cases. If the line received the picture, the voice explains the thing
// itself and the later answer stays silent; if not, that answer is the one to be spoken.
it.each([
  [true, []],
  [false, ['It is a toolbar.']],
])('with a circled thing whose picture was sent: %s, the explanation speaks %j', async (sent, spoken) => {
  const page = await openWithLine()
  page.main.answer(island, 'jarn:pointing:pending', () => 'data:image/jpeg;base64,marked')
  page.line.session.injectImage.mockResolvedValue(sent)
  expect(await page.hear('what is this')).toBe(!sent)
  page.send({ kind: 'say', line: { at: 0, kind: 'answer', text: 'It is a toolbar.' } })
  await page.wait(5000)
  expect(page.said()).toEqual(['what is this'])
  expect(page.line.spoken()).toEqual(spoken)
})

it('starts nothing for a turn that was stopped while its mark was being made', async () => {
  const page = await openWithLine()
  const mark = Promise.withResolvers<string>()
  page.main.answer(island, 'jarn:pointing:pending', () => mark.promise)
  // Not awaited yet, because the stop has to come while the mark is still pending. The turn still
  // resolves to true, so the voice does not answer what the user stopped.
  const taken = page.hear('what is this')
  page.stop()
  mark.resolve('data:image/jpeg;base64,marked')
  expect(await taken).toBe(true)
  expect(page.said()).toEqual([])
})

it('listens for a reply once after a spoken ask, and then takes its view off the island', async () => {
  const page = await openWithLine()
  await page.hear('how are you')
  page.line.say('Very well.')
  // The view's linger timer starts again while the reply window is open, so after two periods,
  // 8000 ms, the view is still shown.
  await page.wait(RT_LINGER_HIDE_MS * 2)
  expect(page.island().realtime).toMatchObject({ ambient: false, replyWindow: true, answering: false })

  // While the window listens for a reply, this button must not mute the session.
  page.press('toggleMute')
  expect(page.line.session.setMuted).not.toHaveBeenCalled()
  page.line.say('Your timer is done.')
  // The second line follows no new ask, so it opens no further window. One linger period later the
  // view closes, its turns are dropped and, with no task active, the guide is ended once.
  await page.wait(RT_LINGER_HIDE_MS)
  expect(page.line.session.openConversationWindow).toHaveBeenCalledOnce()
  expect(page.island().realtime).toMatchObject({ status: 'live', ambient: true, turns: [] })
  expect(page.main.calls(island, 'jarn:guide:end')).toHaveLength(1)
})

// In contrast to a spoken question, neither of these may open the microphone once the task has
// ended and the voice has spoken.
it.each([
  ['a typed ask', 'typed', 'open Notes'],
  ['an ask for music', 'spoken', 'play some jazz'],
])('keeps the microphone shut after %s', async (_, how, ask) => {
  const page = await openWithLine()
  await (how === 'typed' ? page.ask(ask) : page.hear(ask))
  await page.end()
  page.line.say('Done.')
  await page.wait(1000)
  expect(page.line.session.openConversationWindow).not.toHaveBeenCalled()
})

it('restores the volume for the answer while the device is still open', async () => {
  const page = await openWithLine()
  const count = (op: 'pauseForVoice' | 'resumeAfterVoice') =>
    page.main.calls(voice, `jarn:media:${op}`).length
  page.main.emit(ptt, 'ptt:down', 'act')
  page.line.on.onMicDevice(true)
  expect([count('pauseForVoice'), count('resumeAfterVoice')]).toEqual([1, 0])
  // No `onMicDevice(false)` comes first: the end of the capture alone has to bring the volume
  // back, or the answer would play while it is still turned down.
  page.line.on.onCaptureEnd({ committed: true, reason: 'release' })
  expect([count('pauseForVoice'), count('resumeAfterVoice')]).toEqual([1, 1])
})

// A hands-free device stays open throughout, so its closing cannot be the signal. The first spoken
// line is.
it('restores only the volume while the voice of a hands-free line speaks', async () => {
  const page = await openWithLine({ handsFree: true })
  const holds = () => page.main.calls(voice, 'jarn:media:holdForAnswer').length
  page.line.on.onMicDevice(true)
  expect(holds()).toBe(0)
  page.line.on.onSpokenLine('Hello.')
  expect(holds()).toBe(1)
})

type Page = Awaited<ReturnType<typeof openWithLine>>

/** Presses the keys and records one second of sound. */
async function holdForASecond(page: Page): Promise<void> {
  page.main.emit(ptt, 'ptt:mic', { state: 'on' })
  page.main.emit(ptt, 'ptt:down', 'act')
  await page.wait(1000)
  // The chunk ends at the current time, so it covers the second that was just waited and leaves
  // the page a recording to fall back on.
  const second = Buffer.alloc(48_000, 9).toString('base64')
  page.main.emit(ptt, 'ptt:mic-chunk', { b64: second, endAt: Date.now(), rms: 0.1 })
}

// After a release the page's recording matters only until the words are known. A newer ask or a
// stop also makes it obsolete, and transcribing it then would bring back a turn that is over.
it.each<[string, boolean, (page: Page) => unknown]>([
  ['at once', true, () => {}],
  ['once the words are known', false, ({ hear }) => hear('how are you')],
  ['after a newer ask', false, ({ ask }) => ask('open Notes')],
  ['after a stop', false, ({ stop }) => stop()],
])('when the line drops after a hold, %s, the page transcribes the hold: %s', async (_, isLost, happen) => {
  const page = await openWithLine()
  await holdForASecond(page)
  page.main.emit(ptt, 'ptt:up')
  expect(page.line.session.endPttCapture).toHaveBeenCalledOnce()
  await happen(page)
  page.line.drop()
  expect(page.app.listening.state.getPhase()).toBe(isLost ? 'transcribing' : 'idle')
})

// Here the line drops before the key comes up. Audio that the line had already sent at the hold
// ceiling must not be transcribed a second time on release.
it.each([
  ['the line drops', true],
  ['the line has sent it by itself, and then drops', false],
])('when %s during a hold, the page transcribes the hold: %s', async (_, isLost) => {
  const page = await openWithLine()
  await holdForASecond(page)
  if (!isLost) page.line.on.onCaptureEnd({ committed: true, reason: 'hold-ceiling' })
  page.line.drop()
  page.main.emit(ptt, 'ptt:up')
  expect(page.app.listening.state.getPhase()).toBe(isLost ? 'transcribing' : 'idle')
})

// Both presses cut the voice off, and neither opens a capture on the line. Only a muted line makes
// the page record, since that line cannot hear the words itself.
it.each([
  ['leaves the words of a hold to a hands-free line, which hears them anyway', false, 'idle'],
  ['transcribes a hold itself while a hands-free line is muted', true, 'recording'],
])('%s', async (_, muted, phase) => {
  const page = await openWithLine({ handsFree: true })
  if (muted) page.press('toggleMute')
  page.main.emit(ptt, 'ptt:down', 'act')
  expect(page.line.session.interrupt).toHaveBeenCalledOnce()
  expect(page.line.session.beginPttCapture).not.toHaveBeenCalled()
  expect(page.app.listening.state.getPhase()).toBe(phase)
})

it('gives a hold to the line, unless a question is up', async () => {
  const page = await openWithLine()
  const { session } = page.line
  page.main.emit(ptt, 'ptt:down', 'act')
  page.main.emit(ptt, 'ptt:drawing', true)
  expect(session.setPttDrawing).toHaveBeenCalledWith(true)
  expect(page.island()).toMatchObject({ drawing: true, realtime: { capturing: true } })
  page.main.emit(ptt, 'ptt:cancel')
  expect(page.island()).toMatchObject({ drawing: false, realtime: { pttTurnOpen: false, ambient: true } })

  await page.ask('send hello in Chat')
  page.showCard()
  // Clears the calls of the first hold, so the count below belongs to the second press.
  // `beginPttCapture` is not cleared: still one call means that the line was not given this hold.
  session.interrupt.mockClear()
  page.main.emit(ptt, 'ptt:down', 'act')
  expect(session.beginPttCapture).toHaveBeenCalledOnce()
  expect(session.interrupt).toHaveBeenCalledOnce()
  expect(page.app.listening.state.getPhase()).toBe('recording')
})
