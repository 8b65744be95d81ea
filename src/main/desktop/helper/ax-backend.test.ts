/*
 * Checks what the Mac backend sends to the daemon client and what it refuses to send. `setUp` puts
 * a recording `call` in place of the client and allows everything unless a test overrides part of
 * the policy. Tests then read the last call's lane, arguments and options, or make sure that no
 * call was made.
 */
import { expect, test, vi } from 'vitest'
import { type AxBackend, type AxPolicy, createAxBackend } from './ax-backend.ts'
import type { AxDaemonMacClient } from './mac-daemon-client.ts'

/**
 * The halves show the rounding in the requests below: 10.5 becomes 11 and -2.5 becomes -2.
 */
const at = { x: 10.5, y: -2.5 }
const rect = { x: 0, y: 25, w: 800, h: 600 }

function setUp(policy: Partial<AxPolicy> = {}) {
  // Answers ok to everything, so an error in a reply can only come from the backend itself.
  const call = vi.fn<AxDaemonMacClient['call']>(async (_path, lane) => ({
    ok: true,
    ms: 1,
    lane,
    result: {},
  }))
  const mac = createAxBackend({
    client: { call },
    axBinaryPath: () => 'jarn-ax',
    policy: {
      axControlAllowed: () => true,
      accessibilityTrusted: () => true,
      inputSignal: () => undefined,
      ...policy,
    },
  })
  return { mac, call }
}

// Each expected string is the lane, then the arguments joined by spaces; the optional third item
// is the JSON input. Options left out, such as the window's id for `raisewindow`, must leave no
// empty argument behind.
test.each<[string, (backend: AxBackend) => unknown, object?]>([
  ['1 clickat 11 -2 left', ({ input }) => input.click(at)],
  ['1 modifier_click 11 -2 none left 2', ({ input }) => input.click(at, 'left', 2)],
  ['1 modifier_click 11 -2 cmd+shift right 1', ({ input }) => input.click(at, 'right', 1, ['cmd', 'shift'])],
  ['1 left_click_drag 11 -2 0 25 left', ({ input }) => input.drag([at, rect])],
  ['1 mouse_up left', ({ input }) => input.mouseUp()],
  ['1 scrollby 11 -2 0 -90 none', ({ input }) => input.scroll(at, 0, -90)],
  ['1 typeraw --delay-ms=30 --a b', ({ input }) => input.typeText('--a b', 30)],
  ['0 hittest 11 -2', ({ ax }) => ax.hitTest(at)],
  ['1 axsemantic 11 -2 set-value 5', ({ ax }) => ax.axSemantic(at, 'set-value', '5')],
  ['3 axfind', ({ ax }) => ax.axFind({ text: 'Save' }), { text: 'Save' }],
  ['3 listwindows --no-ax-probe', ({ app }) => app.listWindows(false)],
  ['1 movewindow 7 0 25 800 600 1 2 3 4', ({ app }) => app.moveWindow(7, rect, { x: 1, y: 2, w: 3, h: 4 })],
  ['1 raisewindow --pid=7 --x=0 --y=25 --w=800 --h=600', ({ app }) => app.raiseWindow(7, undefined, rect)],
  ['0 pbstate --types --field', ({ app }) => app.pbState({ types: true, fieldText: 'a' }), { text: 'a' }],
])('sends the macOS request for: %s', async (expected, operate, input) => {
  const { mac, call } = setUp()
  await operate(mac)
  const [, lane, method, params] = call.mock.lastCall!
  const asked = params as { args: string[]; input?: string }
  expect(`${lane} ${asked.args.join(' ')}`).toBe(expected)
  expect(method).toBe(asked.args[0])
  // Without input this compares undefined with undefined, so a row without a third item also
  // proves that none was sent.
  expect(asked.input && JSON.parse(asked.input)).toEqual(input)
})

test('refuses disallowed input before it reaches the daemon', async () => {
  const stopped = AbortSignal.abort()
  const reasonOf = async (policy: Partial<AxPolicy>, point = at) => {
    const { mac, call } = setUp(policy)
    const reply = await mac.input.click(point)
    expect(call).not.toHaveBeenCalled()
    return !reply.ok && [reply.error.reason, reply.error.message]
  }
  const no = () => false
  // Both reasons apply here, which fixes the order: a stop is reported before a missing
  // permission.
  expect(await reasonOf({ inputSignal: () => stopped, axControlAllowed: no })).toEqual(['aborted', 'aborted'])
  expect(await reasonOf({ axControlAllowed: no })).toEqual(['permission_denied', 'input-unavailable'])
  expect(await reasonOf({ accessibilityTrusted: no })).toEqual(['permission_denied', 'input-unavailable'])
  expect(await reasonOf({}, { x: Number.NaN, y: 1 })).toEqual(['invalid_params', 'Invalid coordinate'])
  expect(await reasonOf({ layoutCheck: () => 'moved' })).toEqual(['stale_target', 'moved'])
})

test('ends running input on a stop, and never leaves a button down', async () => {
  const stop = new AbortController()
  // After the stop, both the signal and the layout would refuse ordinary input. Releasing the
  // button must pass both checks, and go out without the aborted signal, which could end the
  // request.
  const layoutCheck = () => (stop.signal.aborted ? 'moved' : undefined)
  const { mac, call } = setUp({ inputSignal: () => stop.signal, layoutCheck })
  await mac.input.drag([at, rect])
  expect(call.mock.lastCall![4]!.signal).toBe(stop.signal)
  stop.abort()
  expect(await mac.input.mouseUp(at)).toMatchObject({ ok: true })
  expect(call.mock.lastCall![4]!.signal).toBeUndefined()
})

test('neither reads other apps’ elements nor moves their windows without permission', async () => {
  const { mac, call } = setUp({ axControlAllowed: () => false })
  const allowed = async (ask: () => unknown) => {
    await ask()
    // These requests carry no point, so the backend does not refuse them itself but hands the
    // client an `allowed` check. A request without that check, such as `frontApp`, needs no
    // permission and counts as true.
    return call.mock.lastCall![4]!.allowed?.() ?? true
  }
  expect(await allowed(mac.ax.focusedElement)).toBe(false)
  expect(await allowed(() => mac.app.appTabs(1))).toBe(false)
  expect(await allowed(() => mac.app.moveWindow(7, rect))).toBe(false)
  expect(await allowed(mac.app.frontApp)).toBe(true)
})
