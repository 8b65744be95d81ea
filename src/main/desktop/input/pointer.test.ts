/*
 * Checks the user's pointer on both systems against a scripted helper. `asked` records what was
 * sent, which shows the chosen command, the rounded coordinates and each release of the button.
 * Several tests stop the input through `cancel` and rearm it, because acts after a stop are
 * refused until then.
 */
import { expect, test } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { inputForTests } from './input.testing.ts'
import { createPointer } from './pointer.ts'

/**
 * Rounds to 10 and 21 in the requests.
 */
const at = { x: 10.4, y: 20.5 }
const start = { x: 0, y: 0 }

function setUp(...[name, answer]: Parameters<typeof inputForTests>) {
  const input = inputForTests(name, answer)
  return { ...input, pointer: createPointer({ ...input, screen: { pointer: () => start } }) }
}
type Pointer = ReturnType<typeof createPointer>

// Each row holds the request expected on macOS, the one on Windows, and the act. Null means that
// Windows refuses and sends nothing, as for a scroll with shift. Scrolling left by 45 is cut to 30
// clicks: 900 units on macOS, and -30 with `h` on Windows. Scrolling down by -5 becomes one click,
// but `axScrollAt` takes -4 as 4.
test.each<[onMac: string, onWindows: string | null, act: (pointer: Pointer) => Promise<unknown>]>([
  ['clickat 10 21 left', 'clickat 10 21 left', (pointer) => pointer.clickAt(at)],
  [
    'modifier_click 10 21 none left 2',
    'modifier_click 10 21 none left 2',
    (pointer) => pointer.clickAtWithMods(at, 'double'),
  ],
  [
    'modifier_click 10 21 alt+cmd+ctrl right 1',
    'modifier_click 10 21 alt+ctrl right 1',
    (pointer) => pointer.clickAtWithMods(at, 'right', 'Option+command+what+ctrl+cmd'),
  ],
  ['mouse_move 10 21', 'mouse_move 10 21', (pointer) => pointer.moveMouseTo(at)],
  [
    'left_click_drag 0 0 10 20 20 40 30 60 40 80 left',
    'left_click_drag 0 0 10 20 20 40 30 60 40 80 left',
    (pointer) => pointer.dragTo(start, { x: 40, y: 80 }),
  ],
  ['mouse_up left', 'mouse_up left', (pointer) => pointer.mouseUp()],
  [
    'scrollby 10 21 900 0 none',
    'scrollat 10 21 -30 h',
    (pointer) => pointer.scrollAtWithMods(at, 'left', 45),
  ],
  ['scrollby 10 21 0 -30 none', 'scrollat 10 21 -1', (pointer) => pointer.scrollAtWithMods(at, 'down', -5)],
  ['scrollby 10 21 0 60 shift', null, (pointer) => pointer.scrollAtWithMods(at, 'up', 2, 'shift')],
  ['scrollat 10 21 4', 'scrollat 10 21 4', (pointer) => pointer.axScrollAt(at, 'up', -4)],
  ['scrollat 10 21 3 h', 'scrollat 10 21 3 h', (pointer) => pointer.axScrollAt(at, 'right')],
])('sends "%s" on macOS, and "%s" on Windows', async (onMac, onWindows, act) => {
  const mac = setUp('darwin')
  expect(await act(mac.pointer)).toMatchObject({ ok: true })
  expect(mac.asked).toEqual([onMac])
  const windows = setUp('win32')
  expect(await act(windows.pointer)).toMatchObject({ ok: onWindows !== null })
  expect(windows.asked).toEqual(onWindows ? [onWindows] : [])
})

test('refuses what it can’t do, and sends nothing', async () => {
  const { pointer, asked } = setUp('win32')
  expect(await pointer.clickAtWithMods(at, 'left', 'shift+Win')).toEqual({
    ok: false,
    error: 'combo-blocked',
  })
  // A path needs more than one point, and its coordinates must be numbers.
  for (const path of [[at], [at, { x: Number.NaN, y: 0 }]])
    expect(await pointer.dragTo(at, at, path)).toEqual({ ok: false, error: 'invalid-drag-path' })
  // The cast lets through a direction that the types forbid, to reach the check at run time.
  expect(await pointer.scrollAtWithMods(at, 'north' as 'up', 1)).toEqual({
    ok: false,
    error: 'bad-direction',
  })
  expect(asked).toEqual([])
})

test('eases a glide to its point, and ends it early on a stop', async () => {
  const { pointer, asked, cancel } = setUp('darwin')
  expect(await pointer.glideMouseTo({ x: 260, y: -26 })).toEqual({ ok: true })
  expect(asked).toHaveLength(26)
  // Step 1 covers about 0.4% of the way, which is 1.1 of 260 pixels. Step 13 is exactly half of
  // it, and step 26 is the point itself.
  expect([asked[0], asked[12], asked[25]]).toEqual([
    'mouse_move 1 0',
    'mouse_move 130 -13',
    'mouse_move 260 -26',
  ])

  const glide = pointer.glideMouseTo({ x: 260, y: 0 })
  // The first glide sent 26 moves, so more than 28 means that the second is under way, and fewer
  // than 52 at the end means that it was cut short.
  await soon.passes(() => expect(asked.length).toBeGreaterThan(28))
  cancel.cancelSynthInput()
  // Rearming at once must not revive the glide, which still watches the signal it took at its
  // start.
  cancel.rearmSynthInput()
  expect(await glide).toEqual({ ok: false, error: 'aborted' })
  expect(asked.length).toBeLessThan(52)
})

test('never leaves the mouse button down after a failure', async () => {
  let answer: object = { ok: true }
  const { pointer, asked, cancel } = setUp('win32', () => answer)
  const drag = () => pointer.dragTo(at, start, [at, start])
  // Empties the record as it counts, so each call covers what was sent since the last one. The
  // release by `mouseUp(at)` carries coordinates and isn't counted.
  const releases = () => asked.splice(0).filter((line) => line === 'mouse_up left').length

  await pointer.mouseDownAt(at)
  expect(releases()).toBe(0)
  cancel.cancelSynthInput()
  expect(releases()).toBe(1)

  cancel.rearmSynthInput()
  await pointer.mouseDownAt(at)
  await pointer.mouseUp(at)
  await drag()
  // Both the click and the drag have ended well, so nothing is tracked as held and the stop has
  // nothing to release.
  cancel.cancelSynthInput()
  expect(releases()).toBe(0)

  // A drag with an unknown outcome may have left the button down.
  cancel.rearmSynthInput()
  answer = { ok: false, error: 'lost' }
  expect(await drag()).toMatchObject(answer)
  expect(releases()).toBe(1)
})

test('also releases a button that goes down after the stop', async () => {
  const pressed = Promise.withResolvers<object>()
  // The press stays unanswered until the test resolves it, which lets the stop arrive in between.
  const { pointer, asked, cancel } = setUp('darwin', ([verb]) =>
    verb === 'mouse_down' ? pressed.promise : { ok: true },
  )
  const press = pointer.mouseDownAt(at)
  cancel.cancelSynthInput()
  pressed.resolve({ ok: true })
  expect(await press).toEqual({ ok: false, error: 'aborted' })
  // The first release comes from the stop. The second follows the late press, which the first
  // could not undo.
  expect(asked).toEqual(['mouse_down 10 21 left', 'mouse_up left', 'mouse_up left'])
})
