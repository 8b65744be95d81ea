/*
 * Checks the targeted pointer against a scripted helper. `setUp` takes the function that answers
 * for the helper, and `asked` collects the requests as lines of text. The tests compare those
 * lines with the exact arguments, and the results with what is left of the reply after parsing.
 */
import { expect, test } from 'vitest'
import { inputForTests } from './input.testing.ts'
import { createTargetedPointer } from './pid-click.ts'

const at = { x: 10.4, y: 20.5 }

function setUp(answer?: () => object) {
  const input = inputForTests('darwin', answer)
  const deps = { ...input, runHelperOnce: input.runHelper, perform: input.routes.perform }
  return { ...input, pointer: createTargetedPointer(deps) }
}

test('reports how it reached the application', async () => {
  const reply = {
    ok: true,
    method: 'posted',
    delivery: 'exact',
    pid: 7,
    windowId: '9',
    settleMs: 120,
    changed: true,
  }
  const { pointer, asked } = setUp(() => reply)
  // The helper's window id is the text '9', which is not a number, so it is missing from the
  // result while the other facts pass through.
  const { windowId: _, ...facts } = reply
  expect(await pointer.pidClickAt(at, 'double', ' Shift + Cmd ')).toEqual(facts)
  // The amount 45.6 rounds to 46 and is cut to the limit of 30. On the next line NaN falls back to
  // 1.
  await pointer.pidScrollAt(at, 'down', 45.6)
  await pointer.pidScrollAt(at, 'left', Number.NaN, 'alt')
  await pointer.scrollToTextIn(7, ' Terms of use ')
  await pointer.scrollToTextIn(7, 'Name', { kinds: ['textfield', 'textarea'], beside: 'Company name' })
  expect(asked).toEqual([
    'pidclick 10 21 double --mods=shift,cmd',
    'pidscroll 10 21 --dir=down --amount=30',
    'pidscroll 10 21 --dir=left --amount=1 --mods=alt',
    'scrollto 7 Terms of use',
    'scrollto 7 Name --kinds=textfield,textarea --beside=Company name',
  ])
})

test.each<[error: string, answer: () => object]>([
  ['pid-scroll-unsupported', () => []],
  ['pid-scroll-failed', () => ({})],
  ['nothing-there', () => ({ ok: false, error: 'nothing-there' })],
  [
    'no helper today',
    () => {
      // A rejected run must not escape to the caller: `perform` turns it into a result that
      // carries the message.
      throw new Error('no helper today')
    },
  ],
])('returns a result for every failure: %s', async (error, answer) => {
  const { pointer } = setUp(answer)
  expect(await pointer.pidScrollAt(at, 'up', 1)).toEqual({ ok: false, error })
})

test('treats a list in reply to a click as a failure', async () => {
  expect(await setUp(() => []).pointer.pidClickAt(at, 'left')).toEqual({
    ok: false,
    error: 'pid-click-failed',
  })
})

test('sends only allowed requests to the helper', async () => {
  const { pointer, asked, cancel, settings } = setUp()
  // These two come before the stop, because `perform` would answer 'aborted' after it. Pid 0 and a
  // text that trims to nothing both fail the check.
  expect(await pointer.scrollToTextIn(0, 'Terms')).toEqual({ ok: false, error: 'usage' })
  expect(await pointer.scrollToTextIn(7, ' ')).toEqual({ ok: false, error: 'usage' })
  cancel.cancelSynthInput()
  expect(await pointer.pidClickAt(at, 'left')).toEqual({ ok: false, error: 'aborted' })
  settings.axControl = false
  // `hitAt` doesn't go through `perform`, so here it is the withdrawn permission that yields null.
  expect(await pointer.hitAt(at)).toBeNull()
  expect(asked).toEqual([])
})

// The frame needs all four numbers, so `x` alone gives none. A reply without `ok: true` is no hit,
// even if it has a role.
test.each([
  [
    { ok: true, role: 'AXButton', pid: 7, x: 1, y: 2, w: 3, h: 4 },
    { role: 'AXButton', label: '', pid: 7, frame: { x: 1, y: 2, w: 3, h: 4 } },
  ],
  [
    { ok: true, label: 'Send', x: 1 },
    { role: '', label: 'Send' },
  ],
  [{ role: 'AXButton' }, null],
])('hit-tests a point: %j', async (reply, hit) => {
  expect(await setUp(() => reply).pointer.hitAt(at)).toEqual(hit)
})
