// The vendors refuse in ways that only the user can end. What they reply leads to what the user reads.
import { beforeAll, expect, it } from 'vitest'
import type { QueuedReply } from '../practice/model/replies.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * The service is started with this name, and the line that the user reads has to repeat it.
 */
const RETIRED_VOICE_MODEL = 'gpt-realtime'

const jarn = jarnForTests({ withVoice: true })

beforeAll(async () => {
  for (const permission of ['microphone', 'accessibility'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

it('names the setting of a voice model that is gone, below the first answer only', async () => {
  await jarn.stopService()
  // The wrong speech key plays no part in this test. It stays in force for the next one, which
  // expects the speech service to refuse it.
  await jarn.startService({
    speech: { ...jarn.speech.settings, key: 'wrong' },
    voice: { ...jarn.voice.settings, model: RETIRED_VOICE_MODEL },
  })
  // A secret that was minted before would still open a line.
  await jarn.kill('SIGKILL')
  await jarn.start()

  const line = `Name another one than ${RETIRED_VOICE_MODEL} in JARN_VOICE_MODEL in service/.env.`
  await jarn.ask('open Notes')
  await soon(jarn.island).toMatch(/Opened Notes\.\s.*JARN_VOICE_MODEL/s)
  expect(await jarn.island()).toContain(line)
  // The line must be gone before the recording starts, or what is left of the first answer could
  // count as part of the second.
  await soon(jarn.island).not.toContain(line)
  const shown = await jarn.recordIsland()
  await jarn.ask('open Music')
  await soon(shown).toContain('Opened Music.')
  // That a line is missing can be judged only once the ask has ended, since it might still come
  // until then.
  await jarn.untilEnded('open Music')
  expect(await shown()).not.toContain('JARN_VOICE_MODEL')
})

it('names the key of the speech service after a hold', async () => {
  await soon(jarn.keysHealth).toBe('ok')
  await jarn.holdAndSay('open the calculator')
  await soon(jarn.island).toContain(
    'The speech service refused the key. Check JARN_SPEECH_KEY in service/.env.',
  )
})

// Each case pairs a reply with a part of the line it leads to. The 400 carries a text, because the
// status alone doesn't say that the credit has run out.
it.each<[refusal: QueuedReply, line: string]>([
  [{ status: 401 }, 'refused the key. Check JARN_MODEL_KEY in service/.env.'],
  [
    { status: 400, text: 'Your credit balance is too low to access the Anthropic API. …' },
    'out of credit. Top it up, or change JARN_MODEL_KEY in service/.env.',
  ],
  [{ status: 404 }, 'in JARN_MODEL in service/.env.'],
])('tells of the model’s %j after one call', async (refusal, line) => {
  const said = `What does ${refusal.status} mean?`
  // Starts from an empty model, so that the count of requests below covers this case alone.
  jarn.model.reset()
  jarn.model.queue(refusal)
  await jarn.ask(said)
  await soon(jarn.island).toContain(line)
  await jarn.untilEnded(said)
  // A refusal that only the user can end isn't tried again: one request, then the line.
  expect(jarn.model.requests('plan')).toHaveLength(1)
})

it('answers all the same when the model was overloaded for one call', async () => {
  jarn.model.reset()
  // Here a second call is right, unlike after the refusals above: the first gets the 529 and the
  // next one the answer.
  jarn.model.queue({ status: 529 }, answerWith('It is blue.'))
  await jarn.ask('What colour is the ferry?')
  await soon(jarn.island).toContain('It is blue.')
})
