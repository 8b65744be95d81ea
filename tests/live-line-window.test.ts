import { beforeAll, expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ withVoice: true })
const session = () => jarn.voice.openSessions()[0]
const events = (type: string) => session()?.events(type) ?? []
const lastSaid = () =>
  session()
    ?.items()
    .findLast(({ role }) => role === 'assistant')?.text
const transcripts = () =>
  events('conversation.item.input_audio_transcription.completed').map(({ transcript }) => transcript)
const detectsTurns = () => JSON.stringify(events('session.update').at(-1) ?? {}).includes('semantic_vad')
const microphoneUsers = () => jarn.person.call('microphoneUsers')

beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'microphone'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  await soon.passes(async () => expect(await jarn.keysHealth()).toBe('ok'))
})

/** The line's audio is damaged on a busy machine, so misheard words are said again. */
async function replyWithoutKeys(text: string): Promise<void> {
  await soon(() => events('output_audio_buffer.stopped').length).toBe(
    events('output_audio_buffer.started').length,
  )
  await soon(detectsTurns).toBe(true)
  await soon(microphoneUsers).toContain('index.html')
  jarn.voice.acceptOnly(text)
  for (let attempt = 0; attempt < 4 && !transcripts().includes(text); attempt++) {
    const heard = transcripts().length
    await jarn.say(text)
    await soon(() => transcripts().length).toBeGreaterThan(heard)
  }
}

it('hears a reply without the keys after an answer, and gives the microphone back at a goodbye', async () => {
  await jarn.holdKeys()
  await jarn.say('How are you')
  await jarn.releaseKeys()
  await soon(lastSaid).toBe('I am fine, thank you.')

  await replyWithoutKeys('Please tell me a joke')
  await soon(lastSaid).toContain('a joke about paper')
  await soon(() => events('output_audio_buffer.started')).toHaveLength(2)

  await replyWithoutKeys('Okay goodbye')
  await soon(lastSaid).toBe('See you.')
  await soon(microphoneUsers).toEqual([])
  expect(detectsTurns()).toBe(false)
  expect(events('input_audio_buffer.commit')).toEqual([])
})
