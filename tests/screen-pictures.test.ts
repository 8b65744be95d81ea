import { readFileSync } from 'node:fs'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { createPracticePhone } from '../practice/phone/phone.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { inspectImageDimensions } from '../src/main/desktop/perception/images/inspect.ts'
import { levelAt } from '../src/main/desktop/perception/pictures.testing.ts'
import { centreOf, type Point } from '../src/shared/desktop/frame.ts'
import type { AskScreen } from '../src/shared/ipc/perception.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { watchOverlay } from './overlay.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const { onScreen, place, dragWindow } = watchOverlay(() => jarn.person)
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const PRIVATE = '[data-app=Browser]:has(.private)'
const captureScreen = () => jarn.run<AskScreen>('index.html', 'jarn.captureScreen()')

/** How bright a picture of the whole screen is at a point of it. */
async function levelOn(picture: string, { x, y }: Point): Promise<number> {
  const size = await onScreen<Point>('({ x: innerWidth, y: innerHeight })')
  return levelAt(picture.split(',')[1]!, x / size.x, y / size.y)
}

/**
 * Has the planner run one step and then answer, until the step's result matches. Jarn gives a read only a second or two,
 * which may be too little on a busy machine, and the user then asks again.
 */
async function untilResult(said: string, step: Partial<WireStep> & { tool: string }, expected: RegExp) {
  const plan = wirePlan({
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: [wireStep({ id: 'only', ...step })],
    next: 'continue',
  })
  let asks = 0
  return soon.passes(async () => {
    const ask = `${said}, part ${++asks}`
    jarn.model.reset()
    jarn.model.queue({ json: plan }, answerWith('That is all.'))
    await jarn.ask(ask)
    await jarn.untilEnded(ask)
    const { out = '' } = entriesOf(loggedAsk(jarn.userData, ask), 'step')[0]!.result
    expect(out).toMatch(expected)
    return expected.exec(out)!
  })
}

it('does not read a private window, and blacks it out beside the front window', async () => {
  await jarn.person.call('openApp', { name: 'Browser' })
  await jarn.person.call('pressKeys', { keys: 'cmd+shift+n' })
  await soon(() => onScreen(`document.querySelector('${PRIVATE}') !== null`)).toBe(true)
  await untilResult('What is on this page', { tool: 'look' }, /never pictures/)

  await jarn.person.call('openApp', { name: 'Calculator' })
  const [hidden, front] = [await place(PRIVATE), await place('[data-app=Calculator]')]
  const picture = (await captureScreen()).screenshot!
  expect(await levelOn(picture, { x: hidden.x + hidden.w - 30, y: hidden.y + hidden.h - 30 })).toBe(0)
  expect(await levelOn(picture, { x: centreOf(front).x, y: front.y + 4 })).toBeGreaterThan(0)
})

it('finds an element, and pictures a window, on the second display', async () => {
  await jarn.person.call('setSecondDisplay', { on: true })
  await jarn.person.call('openApp', { name: 'Notes' })
  await dragWindow('Notes', { x: 1500 - (await place('[data-app=Notes]')).x, y: 0 })
  const notes = await place('[data-app=Notes]')
  await soon(async () => (await captureScreen()).meta).toMatchObject({ app: 'Notes', displays: 2 })

  const input = JSON.stringify({ find: 'New note' })
  const find = { tool: 'look', text: 'its icon', input }
  await untilResult('Where is the button', find, /- button "New note" id=\S+[\s\S]*picture f-/)
  const sent = /"(\/9j\/[^"]+)"/.exec(JSON.stringify(jarn.model.requests('plan').at(-1)))![1]!
  const shapeOf = (image: Buffer) => {
    const { width, height } = inspectImageDimensions(image)!
    return width / height
  }
  expect(shapeOf(Buffer.from(sent, 'base64'))).toBeCloseTo(notes.w / notes.h, 1)

  const shot = { tool: 'files', action: 'screenshot', effect: 'change', input: '{"window":"Notes"}' } as const
  const [, path] = await untilResult('Save a picture of the notes window', shot, /as ~(.+\.png)/)
  expect(shapeOf(readFileSync(jarn.home + path))).toBeCloseTo(notes.w / notes.h, 1)
})

it("lets the user's phone ask and watch, until it is removed or the user signs out", async () => {
  await jarn.person.call('setSecondDisplay', { on: false })
  await panelKeys(jarn).openPage('Profile', 'Pair your phone')
  await jarn.run('island.html', `document.querySelector('[aria-label="Pair your phone"]').click()`)
  const CODE = `document.querySelector('[aria-label^="Pairing code"]')?.innerText`
  await soon(() => jarn.run('island.html', CODE)).toMatch(/\d{4} \d{4}/)

  const account = { address: jarn.serviceAddress, email: 'ada@example.com', password: 'a good secret' }
  const phone = await createPracticePhone({ account })
  onTestFinished(() => phone.disconnect())
  const { deviceId } = await phone.pair(await jarn.run('island.html', CODE))
  // Under the pointer, the island takes clicks.
  await jarn.person.call('movePointer', await onScreen('({ x: innerWidth / 2, y: innerHeight / 2 })'))
  const takesClicks = `document.elementFromPoint(innerWidth / 2, innerHeight / 2).title === 'Jarn island'`
  await soon(() => onScreen(takesClicks)).toBe(true)
  await onScreen(`void new MutationObserver(() => {
    if (document.querySelector('.alert')) window.alertWasCovered ??= ${takesClicks}
  }).observe(document.getElementById('screen'), { childList: true })`)
  phone.connect()
  await jarn.press('Allow', '.alert')
  expect(await onScreen('alertWasCovered')).toBe(false)
  await soon(() => phone.last('pair.ack')).toMatchObject({ os: 'macOS' })

  phone.send({ type: 'user.message', text: 'open Music' })
  const message = phone.envelopes.at(-1)!
  await soon(() => phone.last('run.end')).toMatchObject({ status: 'done' })
  expect(await onScreen(`document.querySelector('[data-app=Music]') !== null`)).toBe(true)
  expect(phone.last('screenshot')).toMatchObject({ caption: 'Your screen now' })

  phone.send({ type: 'user.message', text: 'open Chat, then send nine in Chat' })
  await soon(() => phone.last('question')).toBeDefined()
  const asked = phone.last('question')!
  phone.send({ type: 'user.answer', questionId: asked.id, text: 'who is Mara?' })
  await soon(() => phone.last('question')?.id).not.toBe(asked.id)
  phone.send({ type: 'user.answer', questionId: phone.last('question')!.id, text: 'yes' })
  await soon(() => phone.last('run.end')).toMatchObject({ runId: asked.runId, status: 'done' })
  const chat = await onScreen<string>(`document.querySelector('[data-app=Chat]').innerText`)
  expect(chat.match(/^nine$/gm)).toHaveLength(1)

  phone.send({ type: 'live.start', display: 'auto' })
  await jarn.person.call('openApp', { name: 'Browser' })
  const hidden = centreOf(await place(PRIVATE))
  await soon(() => levelOn(String(phone.last('live.frame')?.url), hidden).catch(() => -1)).toBe(0)
  await jarn.run('island.html', 'jarnPrivacy.set({ screenCapture: false })')
  await soon(() => phone.last('live.unavailable')?.reason).toContain('turned off')
  await jarn.run('island.html', 'jarnPrivacy.set({ screenCapture: true })')

  await jarn.service.begin({ path: '/functions/v1/companion-pair', answer: 503 })
  await jarn.run('island.html', `jarnPhone.remove('${deviceId}')`)
  await soon(() => phone.last('pair.reject')?.reason).toContain('removed')
  await jarn.service.end()
  phone.sendEnvelope(message)
  for (const type of ['pair.hello', 'user.message']) phone.send({ type, text: 'open Music' })
  await jarn.run('index.html', 'jarn.signOut()')
  await soon(phone.seesComputer).toBe(false)
  expect(new Set(loggedAsk(jarn.userData, 'open Music').map(({ ask_id }) => ask_id)).size).toBe(1)
})
