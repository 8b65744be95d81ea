/*
 * Checks what Jarn says unasked: the end of a timer, the result of an operation and the
 * acknowledgement of an order. It compares two kinds of evidence, the transcript events of the
 * voice sessions and the sound that reaches the practice speaker. The tests share one Jarn, and
 * the last one leaves the voice muted, so a test that needs speech belongs before it.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { OperationsSnapshot } from '../src/shared/daily/operations.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/** Long enough for the page to have looked for a free moment several times. */
const SEVERAL_FLUSHES_MS = 2000

const jarn = jarnForTests({ withVoice: true })
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'microphone'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  await soon.passes(async () => expect(await jarn.keysHealth()).toBe('ok'))
})

const inPage = <T>(script: string) => jarn.run<T>('index.html', script)
const voiceEvents = (type: string) => jarn.voice.sessions().flatMap((session) => session.events(type))
/**
 * Counts events, not occurrences, across all sessions. The search runs on JSON, in which quotes
 * and backslashes are escaped, so words that contain them would not match.
 */
const timesSaid = (words: string) =>
  voiceEvents('response.output_audio_transcript.done').filter((event) =>
    JSON.stringify(event).includes(words),
  ).length

it('says the end of a timer once, and not while the keys are held', async () => {
  await jarn.holdKeys()
  await soon(jarn.island).toContain('Listening…')
  await inPage(`jarn.setTimer({ durationMs: 1000, label: 'stretch', reminder: true })`)
  // The log line shows that the timer has ended and its narration is waiting. Only then does
  // silence during the pause mean something.
  await soon(jarn.log).toContain('route=ambient kind=narration')
  await sleep(SEVERAL_FLUSHES_MS)
  expect(await jarn.person.call('takeSpeakerSound')).toBeNull()

  await jarn.releaseKeys()
  await soon(() => timesSaid('reminder to stretch')).toBe(1)
  // This counts the whole run, so nothing may have been spoken before this test.
  await soon(() => voiceEvents('output_audio_buffer.stopped')).toHaveLength(1)
  await sleep(SEVERAL_FLUSHES_MS)
  // A busy machine drops parts of the sound.
  expect(await jarn.hear()).toMatch(/reminder|stretch/i)
  expect(timesSaid('reminder to stretch')).toBe(1)
})

it('says a result on the open line, after which the hub no longer holds it', async () => {
  // Both reports have the same id and the same words, yet the words may be said only once.
  for (const status of ['running', 'completed']) {
    const report = { id: 'background:1', kind: 'background-task', status, spoken: 'The report is ready.' }
    await inPage(`jarn.publishOperation(${JSON.stringify(report)})`)
  }
  await soon(() => timesSaid('The report is ready.')).toBe(1)
  await soon(async () => (await inPage<OperationsSnapshot>('jarn.getOperations()')).outcomes).toEqual([])
})

it('acknowledges orders in different words, and only shows them once the voice is switched off', async () => {
  const spoken = (said: string) => entriesOf(loggedAsk(jarn.userData, said), 'spoken').map(({ line }) => line)
  const linesHeard = () => voiceEvents('response.output_audio_transcript.done').length
  const opensNotes = wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [wireStep({ id: 'opens', tool: 'open', target: 'Notes' })],
  })
  async function acknowledgementOf(said: string) {
    // The plan's own line would make the acknowledgement unnecessary.
    const holdUntil = soon(() => spoken(said)).toMatchObject([{ kind: 'ack' }])
    // The plan is held back until the log shows the acknowledgement, so it has to be queued before
    // the ask goes out.
    jarn.model.queue({ json: opensNotes, holdUntil })
    await jarn.ask(said)
    await jarn.untilEnded(said)
    return spoken(said)[0]!.text
  }
  const lines = new Set<string>()
  for (const pile of ['red', 'blue', 'green', 'white', 'black'])
    lines.add(await acknowledgementOf(`Sort the ${pile} pile`))
  // Lines may repeat among the five asks, but they may not all be the same.
  expect(lines.size).toBeGreaterThan(1)
  await soon(linesHeard).toBeGreaterThan(0)

  await jarn.run('island.html', `localStorage.setItem('jarn.speech.muted', '1')`)
  // What was being said is still on its way to the speaker.
  await sleep(SEVERAL_FLUSHES_MS)
  // Takes away the sound that is left over, so that the later check sees only what the next ask
  // brings.
  await jarn.person.call('takeSpeakerSound')
  const [shown, heardBefore] = [await jarn.recordIsland(), linesHeard()]
  const line = await acknowledgementOf('Sort the yellow pile')
  await soon(shown).toContain(line)
  await sleep(SEVERAL_FLUSHES_MS)
  expect(await jarn.person.call('takeSpeakerSound')).toBeNull()
  // An unchanged count means that no line was even generated, which silence at the speaker alone
  // would not show.
  expect(linesHeard()).toBe(heardBefore)
})
