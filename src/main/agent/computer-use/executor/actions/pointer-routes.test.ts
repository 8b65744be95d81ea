/*
 * Checks which routes a scroll or a click tries, in which order, and where it stops. Each test
 * builds a desktop with one front app and a list of windows, replaces the input calls with
 * recorders, and compares the recorded order. State that outlives a single scroll, such as keys
 * that have worked or a borrow already announced, is tested by repeating the act in the same
 * world. The terminal tests expect no input at all, because raising the window has to do the work.
 */
import { describe, expect, it, vi } from 'vitest'
import type { ExecActionInput } from '../../../../../shared/ipc/computer-acts.ts'
import { CHAT, fakeDesktop, MESSAGE_FIELD } from '../desktop.testing.ts'

/**
 * Focus on the page itself, which leaves the scroll keys to the page.
 */
const PAGE_FOCUS = { ...MESSAGE_FIELD, role: 'AXWebArea' }
/**
 * A posted scroll that was accepted and could be checked, but moved nothing. This is the reply
 * that sends the scroll on to its next route; a bare `ok: true` ends it.
 */
const UNMOVED = { ok: true, verifiable: true, changed: false }

/** `front` is pinned as the run's app, with these windows from front to back. */
async function runIn(front: typeof CHAT, windowXs = [-1800]) {
  const world = fakeDesktop()
  const { desktop, screen, act } = world
  // One window for each x, front to back. Every window is 800 wide, so those at -1800 and -900
  // don't overlap.
  const rows = windowXs.map((x, id) => ({
    ...front,
    app: front.name,
    title: `${id}`,
    id: id + 1,
    x,
    y: 200,
    w: 800,
    h: 600,
    onScreen: true,
  }))
  screen.front = front
  Object.assign(desktop.apps, { runningAppsDetailed: async () => [front] })
  // The depth is worked out at each call from the current order of `rows`, so a test can bring a
  // window forward by reordering that array.
  Object.assign(desktop.windows, {
    listWindows: async () => ({
      ok: true,
      caps: { titles: true },
      windows: rows.map((row, z) => ({ ...row, z })),
    }),
  })
  // Pinned only after the front app and the window list have been replaced.
  await act.taskFocusPin({ ask: `do it in ${front.name}`, app: front.name })
  const { sent, stop } = world
  return {
    desktop,
    screen,
    sent,
    stop,
    rows,
    // Observes before each act, so that no act runs on a stale guard.
    exec: async (input: ExecActionInput) => act.execAction({ ...(await world.observe()), ...input }),
  }
}

describe('a scroll', () => {
  async function scrolling(name: string, posted: object) {
    const world = await runIn({ ...CHAT, name })
    const { desktop, screen, sent } = world
    screen.focus = PAGE_FOCUS
    // `push` returns the new length, which is at least 1, so the expression always yields the
    // reply.
    const record = (line: string, reply: object) => async () => sent.push(line) && reply
    Object.assign(desktop.input, {
      pidScrollAt: record('posted', posted),
      scrollToTextIn: record('to text', { ok: false, error: 'text-not-found' }),
      scrollAtWithMods: record('wheel', { ok: true }),
      // The label under the point changes with every recorded input. A key press therefore looks
      // as if it had moved the content.
      hitAt: async () => ({ pid: CHAT.pid, role: 'text', label: `${sent.length}` }),
    })
    const scroll = (more: Partial<ExecActionInput> = {}) =>
      world.exec({ action: 'scroll', scroll_direction: 'down', scroll_amount: 10, ...more })
    return { ...world, scroll }
  }

  it.each([
    ['ends at a posted scroll that moved', 'Safari', { ok: true, changed: true }, {}, ['posted']],
    ['ends at the edge of the view', 'Safari', { ...UNMOVED, atEdge: true }, {}, ['posted']],
    [
      'goes by direction when its text is not found',
      'Chat',
      { ok: true },
      { scroll_to_text: 'Terms' },
      ['to text', 'posted'],
    ],
    ['stops when input is unavailable', 'Safari', { ok: false, error: 'input-unavailable' }, {}, ['posted']],
    ['tries keys in a browser', 'Safari', UNMOVED, {}, ['posted', 'key pagedown']],
    ['uses no keys with a modifier', 'Safari', UNMOVED, { text: 'shift' }, ['posted', 'wheel', 'move 5,5']],
    ['borrows the cursor last, and puts it back', 'Chat', UNMOVED, {}, ['posted', 'wheel', 'move 5,5']],
  ])('%s', async (_how, app, posted, request, expected) => {
    const { scroll, sent } = await scrolling(app, posted)
    await scroll(request)
    expect(sent).toEqual(expected)
  })

  // The first scroll posts and then uses a key, the second goes straight to the key, and the
  // third, with a field focused, takes the posted scroll, the wheel and the cursor's return.
  it('tries keys first once they have worked, but not while a field has the focus', async () => {
    const { scroll, sent, screen } = await scrolling('Safari', UNMOVED)
    await scroll()
    await scroll()
    screen.focus = MESSAGE_FIELD
    await scroll()
    expect(sent).toEqual(['posted', 'key pagedown', 'key pagedown', 'posted', 'wheel', 'move 5,5'])
  })

  it('announces the borrow once, and again after a scroll that did without the cursor', async () => {
    // A copy, because the loop below changes it and the constant is shared.
    const posted = { ...UNMOVED }
    const { scroll, desktop } = await scrolling('Chat', posted)
    // The first scroll borrows the cursor and says so, the second borrows silently, the third
    // moves without it, and the fourth announces again: two announcements and two glides.
    for (const changed of [false, false, true, false]) {
      posted.changed = changed
      await scroll()
    }
    expect(desktop.say).toHaveBeenCalledTimes(2)
    expect(desktop.input.glideMouseTo).toHaveBeenCalledTimes(2)
  })

  it('turns no wheel after a stop during the glide', async () => {
    const { scroll, desktop, sent, stop } = await scrolling('Chat', UNMOVED)
    // The glide itself still reports success, so only a check for the stop after it can prevent
    // the wheel.
    vi.mocked(desktop.input.glideMouseTo).mockImplementation(async () => {
      stop()
      return { ok: true }
    })
    expect([await scroll(), sent]).toEqual([{ ok: false, error: 'aborted' }, ['posted']])
  })
})

describe('a click into a terminal’s text', () => {
  // The click lands in the window at -1800. Listed first, that window is in front; listed second,
  // it has to be raised.
  it.each([
    ['in the front window', [-1800, -900], true, { ok: true, method: 'terminal-focus' }],
    ['in a window behind', [-900, -1800], true, { ok: true, method: 'terminal-focus' }],
    [
      'in a window that does not come forward',
      [-900, -1800],
      false,
      { ok: false, error: expect.stringMatching(/^raise-failed/) },
    ],
  ])('%s sends no click', async (_where, windowXs, raises, result) => {
    const { exec, desktop, screen, rows, sent } = await runIn(
      { ...CHAT, name: 'Terminal', bundle: 'com.apple.Terminal' },
      windowXs,
    )
    screen.rows[0]!.tag = 'textarea'
    // The system reports success either way.
    Object.assign(desktop.windows, {
      // `reverse` changes the shared array in place, so the next window listing shows the raised
      // order. With `raises` false the order stays, although the reply is still a success.
      raiseWindow: async () => ({ ok: true, rows: raises && rows.reverse() }),
    })
    expect(await exec({ action: 'left_click', coordinate: [200, 110] })).toMatchObject(result)
    expect(sent).toEqual([])
  })

  it('fails while the window stays behind that of another terminal process', async () => {
    const { exec, desktop, screen, rows, sent } = await runIn(
      { ...CHAT, name: 'Terminal', bundle: 'com.apple.Terminal' },
      [-900, -1800],
    )
    screen.rows[0]!.tag = 'textarea'
    // The front window now belongs to another process of the same app, so a matching app name
    // can't pass for the right window being in front.
    rows[0]!.pid += 1
    Object.assign(desktop.windows, { raiseWindow: async () => ({ ok: true }) })
    const { ok, error } = await exec({ action: 'left_click', coordinate: [200, 110] })
    expect([ok, error, sent]).toEqual([false, expect.stringMatching(/^raise-failed/), []])
  })
})
