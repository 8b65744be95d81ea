/*
 * Runs clicks, presses and typing against rows that count as read from a web page, with the page's
 * reply fixed for each test. The helper puts the mocks on a fake desktop, takes a first
 * observation as the guard, and hands back the executor with two logs. One log holds what the page
 * was asked to do, the other what went out as system input. Comparing both shows who acted: the
 * page, the pointer after it, or nobody.
 */
import { expect, it, vi } from 'vitest'
import type { BrowserActResult } from '../../../../browsers/page/act/browser-act.ts'
import { fakeDesktop, MESSAGE_FIELD } from '../desktop.testing.ts'

/**
 * Positions in the fake screen's rows, passed as `index`. Their labels are Message, Send and
 * Emoji, which the expectations below repeat.
 */
const [FIELD, SEND, EMOJI] = [0, 1, 2]
/** In screenshot pixels. */
const EMOJI_POINT: [number, number] = [200, 210]

const PRESSED: BrowserActResult = { ok: true, route: 'dom', method: 'dom-click', evidence: '' }
/**
 * `fallThrough` decides what follows a failure: true lets the pointer take over, false ends the
 * act with the error's text.
 */
const refused = (error: string, fallThrough: boolean): BrowserActResult => ({
  ok: false,
  route: 'dom',
  error,
  fallThrough,
})

/** A desktop whose rows were all read from a page. */
async function pageDesktop(reply: BrowserActResult) {
  const world = fakeDesktop()
  const { withBrowserDom, browserAct } = vi.mocked(world.desktop.browsers)
  // The label doubles as the target's id, so a logged call reads like "click Emoji". The source
  // "dom" is what marks a row as belonging to a page.
  withBrowserDom.mockImplementation(async (rows) => ({
    elements: rows.map((row) => ({ ...row, target: { source: 'dom', id: row.label, document: 'doc' } })),
    domCount: rows.length,
    browserNote: '',
  }))
  browserAct.mockResolvedValue(reply)
  const pageActions = () => browserAct.mock.calls.map(([{ action, target }]) => `${action} ${target.id}`)
  // The observation comes after the mocks are set, so that it can't run against the unprepared
  // ones.
  return Object.assign(world, { guard: await world.begin(), pageActions })
}

// The last column counts system inputs. Only the reply that falls through may lead to one, and the
// page is asked exactly once in each case.
it.each([
  ['pressed it', PRESSED, true, 0],
  ['did not answer', refused('maybe-acted', false), false, 0],
  ['has changed', refused('tab-changed', false), false, 0],
  ['leaves it to the pointer', refused('needs-pointer', true), true, 1],
])('clicks at most once when the page %s', async (_, reply, ok, inputs) => {
  const { act, guard, sent, pageActions } = await pageDesktop(reply)
  expect(await act.execAction({ ...guard, action: 'left_click', coordinate: EMOJI_POINT })).toMatchObject({
    ok,
  })
  expect(pageActions()).toEqual(['click Emoji'])
  expect(sent).toHaveLength(inputs)
})

it('holds a page’s Send button for the user, whatever a hit test finds at its place', async () => {
  const { act, guard, screen, pageActions } = await pageDesktop(PRESSED)
  // Relabelled after the guard was taken, so the observed row still says Send while the screen
  // says Preview. The hold has to come from the observed row, because that is the element the
  // page's script would press.
  screen.rows = screen.rows.map((row) => ({ ...row, label: 'Preview' }))
  expect(await act.axAction({ ...guard, action: 'press', index: SEND })).toMatchObject({
    danger: 'publish',
    label: 'Send',
  })
  expect(pageActions()).toEqual([])
})

it('presses Send no second time when the page did not answer', async () => {
  const { act, begin, pageActions } = await pageDesktop(refused('maybe-acted', false))
  const guard = await begin({ plan_effect: 'send' })
  const press = () => act.axAction({ ...guard, action: 'press', index: SEND })
  // This press is held for consent and never reaches the page. The second gets the unclear reply,
  // and the third is refused as already done, which leaves one page call for three presses.
  await press()
  act.dangerConsent('Send')
  expect(await press()).toMatchObject({ error: expect.stringMatching(/^maybe-acted/) })
  expect(await press()).toMatchObject({ error: expect.stringContaining('already_done') })
  expect(pageActions()).toEqual(['click Send'])
})

it('judges the control under the pointer before the pointer takes over', async () => {
  const { act, guard, screen, sent } = await pageDesktop(refused('js-off', true))
  // The observed row says Emoji and passes its own check. Once the page declines, the control now
  // under the pointer has another label, so it is judged anew and held before any input goes out.
  screen.rows = screen.rows.map((row) => ({ ...row, label: 'Send' }))
  expect(await act.axAction({ ...guard, action: 'press', index: EMOJI })).toMatchObject({ danger: 'publish' })
  expect(sent).toEqual([])
})

it('neither types nor double-clicks in a page that has changed', async () => {
  const { act, guard, sent, pageActions } = await pageDesktop(refused('tab-changed', false))
  const stale = { ok: false, error: expect.stringMatching(/^tab-changed: /) }
  expect(await act.axAction({ ...guard, action: 'type', index: FIELD, text: 'hello' })).toMatchObject(stale)
  expect(await act.execAction({ ...guard, action: 'double_click', coordinate: EMOJI_POINT })).toMatchObject(
    stale,
  )
  // Typing and double-clicking ask the page only to verify the row; a plain click would have sent
  // "click".
  expect(pageActions()).toEqual(['verify Message', 'verify Emoji'])
  expect(sent).toEqual([])
})

// Each case lists what differs from the message field, then the expected keyboard input. An empty
// list also means that the act must fail. The number field already holds 1, so it is selected
// first; otherwise typing 3 would add to the old value. A missing label is accepted, a different
// one is not.
it.each([
  ['a chat, which browsers call a text area', { role: 'AXTextArea' }, ['type 3']],
  ['a number field', { role: 'AXIncrementor', value: '1', editable: false }, ['key cmd+a', 'type 3']],
  ['a search box with suggestions', { role: 'AXComboBox' }, ['type 3']],
  ['a field without a name', { role: 'AXTextArea', label: undefined }, ['type 3']],
  ['another field', { role: 'AXTextArea', label: 'Subject' }, []],
  ['a button of the same name', { role: 'AXButton' }, []],
  ['nothing', { none: true, role: '', label: undefined }, []],
])('types into a field of a page only if a field has the focus then: %s', async (_, focus, typed) => {
  const { act, guard, screen, sent } = await pageDesktop(PRESSED)
  screen.focus = { ...MESSAGE_FIELD, ...focus }
  const { ok } = await act.axAction({ ...guard, action: 'type', index: FIELD, text: '3' })
  // Other input is filtered out, since this test is about the keyboard alone.
  expect([ok, sent.filter((input) => /^(?:key|type)/.test(input))]).toEqual([typed.length > 0, typed])
})
