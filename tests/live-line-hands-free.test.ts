/*
 * Runs one hands-free conversation from "keep listening" to the goodbye, with no key held at any
 * point. Phrases are spoken into the practice microphone and repeated until the service has
 * transcribed them or the line has ended. The steps build on each other: the story must be playing
 * when the next ask interrupts it.
 */
import { expect, it } from 'vitest'
import { loggedAsks } from '../practice/action-log.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { liveLineForTests } from './live-line.testing.ts'
import { soon } from './soon.testing.ts'

const { jarn, events, transcripts, lastSaid, shown, microphoneUsers } = liveLineForTests()
const STORY = 'A small robot lived by the sea and counted the waves. '.repeat(12).trim()
const asksStarted = () => entriesOf(loggedAsks(jarn.userData), 'ask').map(({ said }) => said)
const hasEnded = () => jarn.voice.openSessions().length === 0

const SAID_WITHIN_MS = 120_000

/** Like a person who was not understood, it says the words again. */
async function sayUntil(text: string, isDone: () => boolean): Promise<void> {
  jarn.voice.acceptOnly(text)
  // The deadline limits when another attempt may start. One that is already under way still gets
  // its full wait.
  for (const lastStart = Date.now() + SAID_WITHIN_MS; Date.now() < lastStart && !isDone(); ) {
    const before = transcripts().length
    await jarn.say(text)
    // A goodbye can close the line, so the end of the session also finishes the wait.
    await soon(() => transcripts().length > before || hasEnded()).toBe(true)
  }
  await soon(isDone).toBe(true)
}

/**
 * A phrase that was transcribed before counts as done at once, so each phrase in the conversation
 * must be new.
 */
const sayOnLine = (text: string) => sayUntil(text, () => transcripts().includes(text))

it('listens, answers and can be interrupted without the keys, until the user says goodbye', async () => {
  await jarn.ask('keep listening')
  await soon(lastSaid).toBe("I'm listening.")
  await soon(shown).toMatchObject({ status: 'live', handsFree: true, micLive: true })
  await sayOnLine('How are you')
  await soon(lastSaid).toBe('I am fine, thank you.')

  jarn.voice.reply({ say: STORY })
  await sayOnLine('Tell me a story')
  await soon(async () => (await shown()).spokenLine).toMatch(/small robot/)
  await sayOnLine('Open Notes')
  expect(events('output_audio_buffer.cleared')).not.toEqual([])
  await soon(asksStarted).toEqual(['Open Notes'])

  await sayUntil('Okay goodbye', hasEnded)
  await soon(microphoneUsers).toEqual([])
})
