import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ToolCall } from '../practice/model/replies.ts'
import { TURN_LONG_EDGE } from '../src/main/agent/computer-use/hands/frames.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { Rectangle } from '../src/platform/screen.ts'
import { loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const FINISH = { name: 'finish', input: { wrap_up: 'Stopping.', unresolved: true } }

/** Covers the note with a button that shows another one a moment after its press. */
const LATE_BUTTON = `{
  const place = document.querySelector('.notes textarea').parentElement
  const button = (name, style) => Object.assign(document.createElement('button'), { textContent: name, style })
  const first = button('Tidy up', 'position: absolute; left: 40%; top: 40%; width: 50%; height: 40%; z-index: 9')
  first.onclick = () => setTimeout(() => first.replaceWith(button('Keep this note', first.style.cssText)), 300)
  place.append(first)
}`

describe.each(['darwin', 'win32'])('on %s', (system) => {
  const jarn = jarnForTests({ environment: { JARN_SYSTEM: system } })
  beforeAll(async () => {
    for (const permission of ['accessibility', 'screen', 'automation'] as const)
      await jarn.person.call('setPermission', { permission, word: 'granted' })
    await jarn.signIn()
    await jarn.press('Notes', '#dock')
  })
  const handsRequests = () => jarn.model.requests('hands')

  /** A place in the note, in the picture that the model gets. */
  async function coordinate(across: number): Promise<number[]> {
    const script = `document.querySelector('.notes textarea').getBoundingClientRect().toJSON()`
    const { x, y, width, height } = await jarn.onScreen<Rectangle>(script)
    const scale = TURN_LONG_EDGE / (await jarn.onScreen<number>('innerWidth'))
    return [x + across * width, y + height / 2].map((side) => Math.round(side * scale))
  }

  /** Asks, and lets the model act once the result is called. */
  async function askAndHold(said: string, name: string, input: ToolCall['input']) {
    const { promise: holdUntil, resolve: release } = Promise.withResolvers<void>()
    jarn.model.reset()
    jarn.model.queue(
      { kind: 'hands', holdUntil, calls: [{ name, toolset: 'computer', input }] },
      { kind: 'hands', calls: [FINISH] },
    )
    await jarn.ask(said)
    await soon(handsRequests).toHaveLength(1)
    return release
  }
  const untilEnded = (said: string) =>
    soon(() => entriesOf(loggedAsk(jarn.userData, said), 'end')).toHaveLength(1)

  it('takes the pointer only once the user has stopped moving it', async () => {
    await jarn.onScreen(`{
      window.pressedAt = []
      addEventListener('mousedown', () => pressedAt.push(Date.now()), true)
    }`)
    const said = `Press ${randomUUID().slice(0, 8)} in Notes`
    const [from, to] = [await coordinate(0.3), await coordinate(0.6)]
    const release = await askAndHold(said, 'left_click_drag', { start_coordinate: from, coordinate: to })
    const before = await jarn.onScreen<number>('pressedAt.length')
    const waits = () => jarn.log().split('the cursor borrow waits').length
    const waitsBefore = waits()
    release()
    // Jarn gives up after some seconds, in which a busy machine moves the pointer only a few times.
    for (let step = 0, after = 0; after < 3; step++) {
      await jarn.person.call('movePointer', { x: 500 + (step % 9), y: 700 })
      await sleep(100)
      if (waits() > waitsBefore) after++
    }
    const stoppedAt = Date.now()
    await untilEnded(said)
    const pressedAt = (await jarn.onScreen<number[]>('pressedAt')).slice(before)
    expect(pressedAt).toHaveLength(1)
    expect(pressedAt[0]).toBeGreaterThan(stoppedAt)
  })

  it('shows the model what a press opens a moment later', async () => {
    await jarn.onScreen(LATE_BUTTON)
    const said = `Press ${randomUUID().slice(0, 8)} in Notes`
    const release = await askAndHold(said, 'left_click', { coordinate: await coordinate(0.7) })
    release()
    await untilEnded(said)
    expect(handsRequests()[0]!.text).not.toContain('Keep this note')
    expect(handsRequests()[1]!.text).toContain('Keep this note')
  })
})
