/*
 * Drives the toolset through toolResultFor with fake dependencies, and checks both what reaches
 * exec and what the call returns. The cases cover refused input, preflight refusals, exceptions,
 * aborts and a wait that is ended early.
 */
import { expect, test, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { JarnComputerToolset, type ToolsetDeps } from './computer-toolset.ts'
import { type ExecOutcome, STOPPED_TEXT } from './failure-texts.ts'

type Deps = ToolsetDeps<ExecOutcome, ExecOutcome>

function setUp(overrides: Partial<Deps> = {}) {
  // The default outcome puts the cursor at x 900 beside a screenshot 800 wide, so a click without
  // a coordinate is refused. The spy wraps an exec given by a test and is set after the overrides,
  // so calls are counted in either case.
  const exec = vi.fn<Deps['exec']>(overrides.exec ?? (async () => ({ ok: true, x: 900, y: 20 })))
  const toolset = new JarnComputerToolset({
    preflight: async () => null,
    capture: async () => ({ ok: true, screenshot: 'AAAA', width: 800, height: 600 }),
    geometry: () => ({ width: 800, height: 600 }),
    ...overrides,
    exec,
  })
  const stop = new AbortController()
  const call = (name: string, input: JsonObject = {}) =>
    toolset.toolResultFor(
      { type: 'tool_use', id: 'call', name, input, toolset_name: 'computer' },
      { signal: stop.signal, extras: { guard: { observationId: 'o1' } } },
    )
  // A click without a coordinate first asks where the cursor is. That moves and presses nothing,
  // so it does not count as input.
  const inputs = () =>
    exec.mock.calls.map(([input]) => input).filter(({ action }) => action !== 'cursor_position')
  return { toolset, exec, stop, call, inputs }
}

// The width is 800, so x ends at 799 and 800 is already outside. The region from x 5 to x 5 has no
// width. In the second drag both fields are wrong, and the message about text shows that modifiers
// are checked before points.
test.each([
  ['swipe', {}, /swipe/],
  ['left_click', { coordinate: [800, 10] }, /\[800, 10\] is outside the 800x600 screenshot/],
  ['left_click', {}, /the cursor is outside the screenshot/],
  ['left_click_drag', { start_coordinate: 1, coordinate: [1, 1] }, /start_coordinate must be/],
  ['left_click_drag', { start_coordinate: 1, text: 'x' }, /text must be modifier keys/],
  ['zoom', { region: [5, 0, 5, 10] }, /top-left before bottom-right/],
  ['scroll', { scroll_direction: 'down', scroll_amount: 1.5 }, /scroll_amount must be a whole number/],
  ['type', { text: '' }, /the text is empty/],
  ['hold_key', { text: 'a', duration: 0 }, /duration must be more than 0/],
])('refuses %s with %j and sends no input', async (name, input, text) => {
  const { call, inputs } = setUp()
  expect((await call(name, input)).result).toMatchObject({
    is_error: true,
    content: expect.stringMatching(text),
  })
  expect(inputs()).toEqual([])
})

test('sends an approved click unchanged, with its guard', async () => {
  const { call, exec } = setUp()
  expect(
    (await call('left_click', { coordinate: [799, 599], text: ' shift ' })).result.is_error,
  ).toBeUndefined()
  // The point [799, 599] is the last pixel inside the image. One single call shows that a given
  // coordinate needs no cursor lookup, and dialogChecked shows that the approval reached the
  // executor.
  expect(exec).toHaveBeenCalledExactlyOnceWith(
    { action: 'left_click', coordinate: [799, 599], text: 'shift', observationId: 'o1' },
    { dialogChecked: true },
  )
})

test('returns a preflight refusal beside its text, and still takes screenshots', async () => {
  const refusal = { ok: false, danger: 'publish' }
  const { call, inputs } = setUp({ preflight: async () => refusal })
  expect(await call('key', { text: 'Return' })).toMatchObject({
    result: { is_error: true, content: expect.stringContaining('that control publishes') },
    exec: refusal,
  })
  expect(inputs()).toEqual([])
  // The same refusing preflight is still in place, but a member that only observes is approved
  // without asking it.
  expect((await call('screenshot')).result.content).toMatchObject([{ type: 'image' }])
})

test('sends no input when the preflight throws', async () => {
  const { call, inputs } = setUp({ preflight: () => Promise.reject(new Error('helper died')) })
  // The call resolves with an error result here, unlike the executor's exception in the next test.
  expect((await call('type', { text: 'a' })).result.is_error).toBe(true)
  expect(inputs()).toEqual([])
})

test("rejects with the executor's exception instead of showing it to the model", async () => {
  const { call } = setUp({ exec: () => Promise.reject(new Error('/private/path')) })
  await expect(call('type', { text: 'a' })).rejects.toThrow('/private/path')
})

test('stops between the presses of a repeated key', async () => {
  const { call, exec, stop } = setUp()
  // The abort comes during the second press, which still completes; the check before the third
  // press then ends the call.
  exec.mockResolvedValueOnce({ ok: true }).mockImplementationOnce(async () => {
    stop.abort()
    return { ok: true }
  })
  expect((await call('key', { text: 'down', repeat: 5 })).result.content).toBe(STOPPED_TEXT)
  expect(exec).toHaveBeenCalledTimes(2)
})

test('ends a wait as a success when it is finished, and as stopped when it is aborted', async () => {
  const { toolset, call, stop } = setUp()
  const finished = call('wait', { duration: 50 })
  // finishWait returns false until the wait has registered itself, so it is tried again until it
  // finds one.
  await soon(() => toolset.finishWait('call')).toBe(true)
  expect((await finished).result.is_error).toBeUndefined()
  const aborted = call('wait', { duration: 50 })
  // The timer lets the call get under way before the abort.
  setTimeout(() => stop.abort())
  expect((await aborted).result.content).toBe(STOPPED_TEXT)
})
