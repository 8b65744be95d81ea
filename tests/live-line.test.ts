/*
 * Tests a long conversation on one voice line: spoken answers, interruptions, tasks, approvals, a
 * cut connection and a refused one. What the person says goes through the practice microphone to
 * the service, and the checks read the session's items and events, the island's updates, the
 * screen and the action log. State carries over between the tests, so most take counts first and
 * look only at what was added. Some depend on the order: the reconnect test expects an answer from
 * an earlier one, and the refusal comes last.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import { loggedAsks } from '../practice/action-log.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { IslandState } from '../src/shared/island/state.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith } from './asks.testing.ts'
import { liveLineForTests } from './live-line.testing.ts'
import { soon } from './soon.testing.ts'

const STORY = 'A small robot lived by the sea and counted the waves. '.repeat(12).trim()
/** Chromium needs this long to notice a cut connection, and the line then waits for it to recover. */
const DROP_NOTICED_MS = 12_000
/** The time that the last word takes from the microphone to the service. */
const LAST_WORD_MS = 400

const { jarn } = liveLineForTests()
// Collects the island's updates from the start, so that a caption which is shown only briefly can
// still be found later.
beforeAll(async () => {
  await jarn.run(
    'island.html',
    `window.updates = []; void jarnIsland.onUpdate((update) => updates.push(update))`,
  )
})

const updates = () => jarn.run<Partial<IslandState>[]>('island.html', 'updates')
const captions = async () => (await updates()).map(({ realtime }) => realtime?.spokenLine)
/** Whether the voice still says the line with this caption. */
async function isSaying(caption: string) {
  // The caption must have appeared already, as its caller makes sure. Without a match `findIndex`
  // gives -1, and the slice would hold the last update alone.
  const all = await updates()
  const since = all.slice(all.findIndex(({ realtime }) => realtime?.spokenLine === caption))
  // Updates are partial, so the newest one that mentions `voiceTalking` decides. For true, no
  // mention, false, no mention, the result is false.
  return since.findLast((update) => 'voiceTalking' in update)?.voiceTalking
}
/**
 * Looked up on each call, so that after a reconnect it means the new session. While none is open
 * it is undefined, which `texts` passes on to the polling check.
 */
const line = () => jarn.voice.openSessions().at(-1)!
const texts = (role: string) =>
  line()
    ?.items()
    .flatMap((item) => (item.role === role ? item.text : []))
const { onScreen } = jarn
/**
 * The log keeps the asks of earlier tests, so callers slice off those from before or look at the
 * last one.
 */
const asksStarted = () => entriesOf(loggedAsks(jarn.userData), 'ask').map(({ said }) => said)

/** Like a person who was not understood, it says the words again. No sound may play during the hold. */
async function askOnLine(text: string) {
  const timesHeard = () => texts('user').filter((heard) => heard === text).length
  // The line clears the buffer when a hold begins, and when it ends without a turn.
  const inputChanges = () =>
    line()
      .events()
      .filter(({ type }) => /input_audio_buffer.clear$|transcription.completed/.test(`${type}`)).length
  const heardBefore = timesHeard()
  jarn.voice.acceptOnly(text)
  for (let attempt = 0; attempt < 5 && timesHeard() === heardBefore; attempt++) {
    const beforePress = inputChanges()
    await jarn.holdKeys()
    // The rising count shows that the line has taken note of the press. Speaking earlier could put
    // words into a buffer that is about to be cleared.
    await soon(inputChanges).toBeGreaterThan(beforePress)
    // Opening the device takes time as well, and words said before the page has it could be
    // missed.
    await soon(() => jarn.person.call('microphoneUsers')).toContain('index.html')
    await jarn.say(text)
    // This first result is thrown away. Only the one taken after the pause is checked for sound.
    await jarn.person.call('takeSpeakerSound')
    await sleep(LAST_WORD_MS)
    const [played, beforeRelease] = [await jarn.person.call('takeSpeakerSound'), inputChanges()]
    await jarn.releaseKeys()
    // Checked after the release, so that a failure does not leave the keys held down for the next
    // test.
    expect(played).toBeNull()
    // A hold ends in a transcript or, without a turn, in a cleared buffer. Both raise the count,
    // so a failed attempt does not block the next one.
    await soon(inputChanges).toBeGreaterThan(beforeRelease)
  }
  // The count must rise by exactly one, so a phrase that became two turns fails as well.
  expect(timesHeard()).toBe(heardBefore + 1)
}

async function startStory() {
  jarn.voice.reply({ say: STORY })
  await askOnLine('Tell me a story')
  await soon(() => texts('assistant')).toContain(STORY)
  await jarn.person.call('takeSpeakerSound')
  // The text can be complete before playback begins, so this waits for actual sound. Callers need
  // a story that is really being spoken.
  await soon(() => jarn.person.call('takeSpeakerSound')).not.toBeNull()
}

it('speaks the answer to a spoken ask, with a caption', async () => {
  const answer = 'The capital of France is Paris.'
  jarn.model.queue(answerWith(answer))
  await jarn.holdAndSay('What is the capital of France')
  await soon(captions).toContain(answer)
  // Waits for the end of the speech, so that the recording below can contain the whole answer.
  await soon(() => isSaying(answer)).toBe(false)
  // A busy machine drops parts of the sound.
  expect(await jarn.hear()).toMatch(/capital|France|Paris/i)
})

it('reads an explanation out until "Stop"', async () => {
  // Twelve repeats make the explanation long enough for "Stop" to arrive while it is being read.
  const explanation = 'The moon pulls the water, and the sea rises. '.repeat(12).trim()
  const interpretation = emptyInterpretation('explain', 'answer')
  const steps = [wireStep({ id: 'reply', tool: 'answer', text: explanation })]
  jarn.model.queue({ json: wirePlan({ interpretation, steps }) })
  await askOnLine('Explain how the tides work')
  await soon(() => texts('assistant')).toContain(explanation)
  await askOnLine('Stop')
  await soon(() => jarn.person.call('takeSpeakerSound')).toBeNull()
  // The explanation is still the latest ask, so "Stop" was handled without starting one.
  expect(asksStarted().at(-1)).toBe('Explain how the tides work')
})

it('starts nothing after "Alright, thanks" to an offer, nor after "Go on" to a story', async () => {
  const before = asksStarted().length
  jarn.model.queue(answerWith('Press Return and type the name.', { demo: true }))
  await askOnLine('How do I rename a file')
  await soon(captions).toContain('Want me to show you?')
  jarn.voice.reply({ say: 'You are welcome.' })
  await askOnLine('Alright, thanks')
  await soon(() => texts('assistant')).toContain('You are welcome.')

  jarn.voice.reply({ say: 'A small robot lived by the sea. Should I go on?' })
  await askOnLine('Tell me a story')
  await soon(() => texts('assistant')).toContain('A small robot lived by the sea. Should I go on?')
  jarn.voice.reply({ say: 'One day it found a shell.' })
  await askOnLine('Go on')
  await soon(() => texts('assistant')).toContain('One day it found a shell.')
  // Of the four things said, only the question about the file may become an ask. The thanks, the
  // story and "Go on" stay with the voice model.
  expect(asksStarted().slice(before)).toEqual(['How do I rename a file'])
})

it('stops the voice at a press of the keys, and tells the service where', async () => {
  await startStory()
  // Has to be found before the interruption, while the item still holds the full text. The last
  // check expects the same object's text to have become shorter.
  const story = line()
    .items()
    .find(({ text }) => text === STORY)!
  await askOnLine('How are you')
  await soon(captions).toContain('I am fine, thank you.')

  const [told] = line()
    .events('conversation.item.truncate')
    .filter(({ item_id }) => item_id === story.id)
  // The longest time the story can have played: from the last playback start before the truncation
  // up to the truncation. A start at 10,000 and a truncation at 13,200 allow up to 3,200 ms.
  // Looking only at earlier starts leaves out the one of the next answer.
  const playedMs =
    told!.at -
    line()
      .events('output_audio_buffer.started')
      .findLast(({ at }) => at < told!.at)!.at
  expect(told!.audio_end_ms).toBeGreaterThan(0)
  expect(told!.audio_end_ms).toBeLessThanOrEqual(playedMs)
  expect(story.text.length).toBeLessThan(STORY.length)
})

it('starts exactly one task for an ask on the line, with the words of the person', async () => {
  const before = asksStarted().length
  await askOnLine('Open Notes')
  await jarn.untilEnded('Open Notes')
  expect(await onScreen(`document.querySelector('.window[data-app=Notes]') !== null`)).toBe(true)
  expect(asksStarted().slice(before)).toEqual(['Open Notes'])
})

it("gives a task that the voice model starts the person's words, not the model's", async () => {
  const before = asksStarted().length
  const callsBefore = texts('function_call_output').length
  jarn.model.queue(answerWith('Here is a joke.'))
  // The model asks for a different task than the person did. The last check shows that the
  // person's words win and that no second task starts.
  jarn.voice.reply({ call: { name: 'start_task', args: { ask: 'Open the terminal and find a joke' } } })
  await askOnLine('Tell me a joke')
  await jarn.untilEnded('Tell me a joke')
  // Waits for the call's output first, because an exact count taken too early could miss it.
  await soon(() => texts('function_call_output').length).toBeGreaterThan(callsBefore)
  expect(texts('function_call_output')).toHaveLength(callsBefore + 1)
  expect(asksStarted().slice(before)).toEqual(['Tell me a joke'])
})

it("approves a card at the person's yes, and not at the voice model's", async () => {
  // Counts how often the word appears in the chat log: one message splits the text into two parts,
  // hence 1. Each approval test uses a word of its own.
  const timesSent = async () =>
    (await onScreen<string>(`document.querySelector('.chat .log').innerText`)).split('banana').length - 1
  await askOnLine('Send banana in Chat')
  await soon(jarn.cardButtons).toBeDefined()

  jarn.voice.reply({ call: { name: 'answer_step', args: { text: 'yes' } } })
  // Makes the service respond although nobody has spoken, so this "yes" comes from the model
  // alone. It is retried for as long as the request fails.
  await soon.passes(() => line().respond())
  await soon(() => texts('function_call_output')).toContainEqual(expect.stringMatching(/^failed/))
  expect(await jarn.cardButtons()).toBeDefined()
  // The refusal must have no side effect: the card still waits and nothing was sent.
  expect(await timesSent()).toBe(0)

  await jarn.holdAndSay('Yes')
  await jarn.untilEnded('Send banana in Chat')
  expect(await timesSent()).toBe(1)
})

it('takes an "okay" for the end of a timer, asks about the message again, and sends it at the next "okay"', async () => {
  const timesSent = async () =>
    (await onScreen<string>(`document.querySelector('.chat .log').innerText`)).split('cherry').length - 1
  const timesSaid = (words: string) => texts('assistant').filter((text) => text.includes(words)).length
  await askOnLine('Send cherry in Chat')
  await soon(jarn.cardButtons).toBeDefined()
  // The question must have been spoken before the timer starts. The timer's announcement is then
  // the last thing the person heard, and the first "Okay" belongs to that.
  await soon(() => timesSaid('cherry')).toBe(1)
  await jarn.run('index.html', 'jarn.setTimer({ durationMs: 1000 })')
  await soon(() => timesSaid('timer is done')).toBe(1)

  await jarn.holdAndSay('Okay')
  // The second mention is the repeated question. Only after it does an "Okay" count as approval.
  await soon(() => timesSaid('cherry')).toBe(2)
  expect(await jarn.cardButtons()).toBeDefined()
  expect(await timesSent()).toBe(0)
  await jarn.holdAndSay('Okay')
  await jarn.untilEnded('Send cherry in Chat')
  expect(await timesSent()).toBe(1)
})

it('returns with its history after the connection is cut in mid-answer', async () => {
  await startStory()
  const errors = line()
    .events('error')
    .map((event) => JSON.stringify(event))
  // A response may end just before an interrupt cancels and truncates it, and one that a test started may hold up Jarn's.
  const expected = /response_cancel_not_active|already shorter than|conversation_already_has_active_response/
  // Checks the errors before the cut, because `line()` means another session afterwards.
  expect(errors.filter((error) => !expected.test(error))).toEqual([])
  await jarn.voice.drop()
  await soon(() => texts('user'), DROP_NOTICED_MS).toContain('Tell me a story')
  // This answer was given in the test that interrupts the story, so it can be here only if the
  // history was carried over. That test must have run before.
  expect(texts('assistant')).toContain('I am fine, thank you.')
})

it('answers in the island when the service refuses the line', async () => {
  jarn.voice.failCalls('deny')
  // Closes the open line, so that the next ask has to place a new call, which the service now
  // denies. Nothing here lifts the denial, so a test added below would meet it too.
  await jarn.run('island.html', 'jarnIsland.endRealtime()')
  await soon(jarn.voice.openSessions).toEqual([])
  jarn.model.queue(answerWith('All is well here.'))
  await jarn.ask('How are you today')
  await soon(jarn.island).toContain('All is well here.')
  await soon(jarn.log).toContain('SDP refused: HTTP 403')
})
