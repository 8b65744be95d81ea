import { setTimeout as sleep } from 'node:timers/promises'
import sharp from 'sharp'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { centreOf, type Point } from '../src/shared/desktop/frame.ts'
import { circle } from '../src/shared/overlay/pointing/strokes.testing.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { watchOverlay } from './overlay.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ withMotion: true })
const overlay = watchOverlay(() => jarn.person)
beforeAll(async () => {
  for (const permission of ['microphone', 'accessibility', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
  await soon.passes(async () => expect(await jarn.keysHealth()).toBe('ok'))
})

const RADIUS = 60

/** On an answer's card, the word "Listening…" is the placeholder of the reply field. */
const islandHtml = () => jarn.run('island.html', 'document.body.innerHTML')

/** Holds the keys and circles the spot twice. */
async function holdAndCircle(centre: Point): Promise<void> {
  const points = circle(centre, RADIUS, 2)
  await jarn.person.call('movePointer', points[0]!)
  await jarn.holdKeys()
  await soon(islandHtml).toContain('Listening…')
  for (const point of points) {
    await jarn.person.call('movePointer', point)
    // A person sees the trail stop when Jarn is busy, and would go over the spot again.
    await jarn.run('index.html', 'jarn.getDeviceId()')
    // The pointer is sampled, so a person's speed matters.
    await sleep(20)
  }
  await soon(() => overlay.drawn('.jarn-overlay-swirl-trail')).not.toBeNull()
}

/** Waits for the ask to end, and returns what the planner's model was sent for it. */
async function sentFor(said: string): Promise<string> {
  await soon(() => entriesOf(loggedAsk(jarn.userData, said), 'end')).toHaveLength(1)
  return JSON.stringify(jarn.model.requests('plan').at(-1))
}

const QUESTIONS = ['what is this', 'and what is this', 'tell me what this is']

/**
 * Asks about the circled spot, and returns the words and what the planner's model was sent for them. The planner waits
 * only a moment for the picture, which may be too little on a busy machine, and the user then asks again.
 */
async function askAbout(centre: Point) {
  for (const [at, question] of QUESTIONS.entries()) {
    jarn.model.queue(answerWith('A calculator key.'))
    await holdAndCircle(centre)
    await jarn.say(question)
    await jarn.releaseKeys()
    await soon(jarn.speech.transcriptions).toHaveLength(at + 1)
    const said = jarn.speech.transcriptions()[at]!.text
    const sent = await sentFor(said)
    if (sent.includes('the user circled a spot on their screen')) return { said, sent }
  }
  throw new Error('The planner was never told of the circle.')
}

it('sends the model the screen with the circle drawn in, for the spoken ask only', async () => {
  await jarn.person.call('openApp', { name: 'Calculator' })
  const centre = centreOf(await overlay.place('[data-app=Calculator]'))
  const { said, sent } = await askAbout(centre)
  expect(entriesOf(loggedAsk(jarn.userData, said), 'ask')[0]).toMatchObject({ pointing: true })

  const jpeg = Buffer.from(/"(\/9j\/[^"]+)"/.exec(sent)![1]!, 'base64')
  const { data, info } = await sharp(jpeg).raw().toBuffer({ resolveWithObject: true })
  const scale = info.width / (await overlay.onScreen<number>('innerWidth'))
  function isMarkAt({ x, y }: Point): boolean {
    const at = (Math.round(y * scale) * info.width + Math.round(x * scale)) * info.channels
    return data[at]! < 80 && data[at + 2]! > 190
  }
  expect(circle(centre, RADIUS).filter(isMarkAt).length).toBeGreaterThan(20)
  expect(circle(centre, RADIUS / 2).filter(isMarkAt)).toEqual([])
  await soon(overlay.overlayBounds).toBeNull()
})

it('does not give a typed ask the mark of a silent hold', async () => {
  await holdAndCircle({ x: 500, y: 500 })
  await jarn.releaseKeys()
  await soon(() => jarn.run('index.html', 'jarn.pointingMarkPending()')).toMatch(/^data:image\/jpeg/)
  await soon(islandHtml).not.toContain('Listening…')
  jarn.model.queue(answerWith('Oslo.'))
  await jarn.ask('Which city is the capital of Norway?')
  expect(await sentFor('Which city is the capital of Norway?')).not.toContain('circled a spot')
})
