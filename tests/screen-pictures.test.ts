import { readFileSync } from 'node:fs'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { inspectImageDimensions } from '../src/main/desktop/perception/images/inspect.ts'
import { levelAt } from '../src/main/desktop/perception/pictures.testing.ts'
import { centreOf, type Point } from '../src/shared/desktop/frame.ts'
import type { AskScreen } from '../src/shared/ipc/perception.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { watchOverlay } from './overlay.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const { onScreen, place, dragWindow } = watchOverlay(() => jarn.person)
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const captureScreen = () => jarn.run<AskScreen>('index.html', 'jarn.captureScreen()')

/** Has the planner run one step and then answer. Returns the step's result. */
async function resultOf(said: string, step: Partial<WireStep> & { tool: string }) {
  jarn.model.reset()
  const steps = [wireStep({ id: 'only', ...step })]
  jarn.model.queue({
    json: wirePlan({ interpretation: emptyInterpretation('answer', 'answer'), steps, next: 'continue' }),
  })
  jarn.model.queue(answerWith('That is all.'))
  await jarn.ask(said)
  await jarn.untilEnded(said)
  return entriesOf(loggedAsk(jarn.userData, said), 'step')[0]!.result
}

it('does not read a private window, and blacks it out beside the front window', async () => {
  await jarn.person.call('openApp', { name: 'Browser' })
  await jarn.person.call('pressKeys', { keys: 'cmd+shift+n' })
  const PRIVATE = '[data-app=Browser]:has(.private)'
  await soon(() => onScreen(`document.querySelector('${PRIVATE}') !== null`)).toBe(true)
  expect((await resultOf('What is on this page?', { tool: 'look' })).out).toContain('never pictures')

  await jarn.person.call('openApp', { name: 'Calculator' })
  const [hidden, front] = [await place(PRIVATE), await place('[data-app=Calculator]')]
  const size = await onScreen<Point>('({ x: innerWidth, y: innerHeight })')
  const jpeg = (await captureScreen()).screenshot!.split(',')[1]!
  const level = ({ x, y }: Point) => levelAt(jpeg, x / size.x, y / size.y)
  expect(await level({ x: hidden.x + hidden.w - 30, y: hidden.y + hidden.h - 30 })).toBe(0)
  expect(await level({ x: centreOf(front).x, y: front.y + 4 })).toBeGreaterThan(0)
})

it('finds an element, and pictures a window, on the second display', async () => {
  await jarn.person.call('setSecondDisplay', { on: true })
  await jarn.person.call('openApp', { name: 'Notes' })
  await dragWindow('Notes', { x: 1500 - (await place('[data-app=Notes]')).x, y: 0 })
  const notes = await place('[data-app=Notes]')
  await soon(async () => (await captureScreen()).meta).toMatchObject({ app: 'Notes', displays: 2 })

  const input = JSON.stringify({ find: 'New note' })
  const { out } = await resultOf('Where is the button?', { tool: 'look', text: 'its icon', input })
  expect(out).toMatch(/- button "New note" id=\S+[\s\S]*picture f-/)
  const sent = /"(\/9j\/[^"]+)"/.exec(JSON.stringify(jarn.model.requests('plan').at(-1)))![1]!
  const shapeOf = (image: Buffer) => {
    const { width, height } = inspectImageDimensions(image)!
    return width / height
  }
  expect(shapeOf(Buffer.from(sent, 'base64'))).toBeCloseTo(notes.w / notes.h, 1)

  const shot = { tool: 'files', action: 'screenshot', effect: 'change', input: '{"window":"Notes"}' } as const
  const saved = await resultOf('Save a picture of the notes window', shot)
  const path = /as ~(.+\.png)/.exec(saved.out ?? '')?.[1]
  expect(path, saved.out).toBeDefined()
  expect(shapeOf(readFileSync(jarn.home + path))).toBeCloseTo(notes.w / notes.h, 1)
})
