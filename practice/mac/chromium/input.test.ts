/*
 * Runs createInput against a fake DevTools that records each message and answers at once, unless a
 * test passes its own answer. The tests read the recorded events in order, and play Chromium's
 * part by calling the listeners that setUp keeps by event name.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import type { DevTools } from './devtools.ts'
import { createInput, type Who } from './input.ts'

function setUp(answer?: () => Promise<unknown>) {
  const sent: Record<string, unknown>[] = []
  const acted: Who[] = []
  const heard = new Map<string, () => void>()
  const devtools: DevTools = {
    async send(method, params, session) {
      // Recorded before the answer is awaited, so an event that is never answered still shows up.
      sent.push({ method: method.replace('Input.', ''), ...params, session })
      await answer?.()
    },
    tell: () => {},
    on(event, listener) {
      heard.set(event, () => listener({}, 'screen'))
      return () => {}
    },
  }
  const input = createInput({ devtools, screen: 'screen', async used() {}, acted: (who) => acted.push(who) })
  return { input, sent, acted, heard }
}

it('types characters that have keys, and inserts the others directly', async () => {
  const { input, sent } = setUp()
  await input.typeText('jarn', 'a?\r\n👩‍🚀')
  // The line break of two characters yields one Enter, and the emoji, several code points long,
  // stays one insertText. The 8 is the bit for shift.
  expect(sent.filter(({ type }) => type !== 'keyUp')).toMatchObject([
    { type: 'keyDown', key: 'a', code: 'KeyA', text: 'a', modifiers: 0 },
    { type: 'keyDown', key: '?', code: 'Slash', text: '?', modifiers: 8 },
    { type: 'keyDown', key: 'Enter', code: 'Enter', text: '\r' },
    { method: 'insertText', text: '👩‍🚀' },
  ])
})

it.each([
  ['cmd+a', 'a', ['selectAll']],
  ['cmd+shift+left', 'ArrowLeft', ['moveToBeginningOfLineAndModifySelection']],
  ['alt+backspace', 'Backspace', ['deleteWordBackward']],
  ['ctrl+a', 'a', []],
])('applies the macOS editing command of %s, and types nothing', async (chord, key, commands) => {
  const { input, sent } = setUp()
  await input.pressKeys('person', chord)
  expect(sent[0]).toMatchObject({ type: 'rawKeyDown', key, commands, text: undefined })
})

it('keeps a button held while it drags', async () => {
  const { input, sent } = setUp()
  await input.pressButton('person', { x: 1, y: 1 })
  await input.movePointer('person', { x: 5, y: 5 })
  await input.releaseButton('person', { x: 5, y: 5 })
  // The first move belongs to pressButton and comes before the button is down. The left button's
  // bit is 1, and it is cleared before the release is sent, hence the 0.
  expect(sent.map(({ type, button, buttons }) => [type, button, buttons])).toEqual([
    ['mouseMoved', undefined, 0],
    ['mousePressed', 'left', 1],
    ['mouseMoved', 'left', 1],
    ['mouseReleased', 'left', 0],
  ])
})

it('distinguishes its own events from a real device’s', async () => {
  const { input, acted } = setUp()
  const before = Date.now()
  await input.click('jarn', { x: 1, y: 1 })
  expect(new Set(acted)).toEqual(new Set(['jarn']))
  expect(input.caused(before)).toBe(true)
  expect(input.caused(Date.now() + 1)).toBe(false)
})

it.each([
  ['closed the page that had the keyboard', 'Target.detachedFromTarget'],
  ['led it to another page', 'Page.frameNavigated'],
])('continues when a key has %s', async (_, event) => {
  const { input, heard, sent } = setUp(() => new Promise(() => {}))
  const pressed = input.pressKeys('jarn', 'cmd+w')
  // The answer never comes, so each key event ends only through the page's event. The key event
  // must be sent first, because the listener settles only what waits at that moment.
  for (const type of ['rawKeyDown', 'keyUp']) {
    await soon.passes(() => expect(sent.at(-1)).toMatchObject({ type }))
    heard.get(event)?.()
  }
  await pressed
})
