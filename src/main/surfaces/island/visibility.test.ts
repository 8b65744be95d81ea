/*
 * Checks how the island comes on screen and leaves it, and what happens to its content, its
 * keyboard focus and shows that have to wait. The tests start from different stages: a bare island
 * whose page has yet to report that it listens, a loaded but hidden one, or one on screen. Several
 * time limits are tried on both sides, to pin down which side the limit itself belongs to.
 */
import { expect, it, vi } from 'vitest'
import type { PermissionCardPayload } from '../../../shared/ipc/permissions.ts'
import { LEAVE_MS } from '../../../shared/island/sizes.ts'
import { islandForTests, wait } from './island.testing.ts'
import { REVEAL_BACKSTOP_MS } from './reveal.ts'
import { HELD_SHOW_MAX_AGE_MS } from './setup-seal.ts'
import { KEYBOARD_WAIT_MS, PAGE_LOAD_WAIT_MS } from './visibility.ts'

const permission = { reason: 'To see your screen' } as PermissionCardPayload

it.each([
  [1000, true],
  [PAGE_LOAD_WAIT_MS + 1, false],
])('when the page loads %i ms after the show, appears: %s', async (ms, appears) => {
  const { island, page } = islandForTests()
  const onShown = vi.fn()
  // Neither call can start a reveal before the page listens. The first is kept with its time and
  // the second does not replace it, so repeated calls do not extend the 15 s.
  expect([island.showIsland(), island.showIsland()]).toEqual([false, false])
  // Kept as a waiter because a show is waiting. It is dropped together with a show that has become
  // too old.
  island.whenIslandShown(onShown)
  await wait(ms)
  page().bridge.listening()
  await wait(0)
  expect(page().events).toEqual(appears ? ['opened'] : [])
  expect(page().window.isVisible()).toBe(appears)
  expect(onShown).toHaveBeenCalledTimes(Number(appears))
})

it('stays hidden until the entry pose is drawn, but no longer than the backstop', async () => {
  const { island, hidden } = islandForTests()
  const { window, facts } = await hidden()
  // The poll for the entry pose accepts nothing but true, so only the backstop can show the window
  // here. The second `showIsland` finds a reveal pending and does not restart its 300 ms.
  facts.scriptResult = false
  expect([island.showIsland(), island.showIsland()]).toEqual([true, false])
  await wait(REVEAL_BACKSTOP_MS - 1)
  expect(window.isVisible()).toBe(false)
  await wait(1)
  expect(window.isVisible()).toBe(true)
})

it('does not appear when it is hidden during its reveal', async () => {
  const { island, hidden } = islandForTests()
  const { window } = await hidden()
  island.showIsland()
  island.hideIsland()
  // Twice the backstop, to show that hiding cancelled that timer as well as the poll.
  await wait(2 * REVEAL_BACKSTOP_MS)
  expect(window.isVisible()).toBe(false)
})

it.each([
  ['hideIsland', 'panel'],
  ['dismissIsland', 'answer'],
] as const)(
  '%s resets the content after the exit, keeps a permission card and ends in %s',
  async (leave, mode) => {
    const { island, shown } = islandForTests()
    const { bridge, mirror, events, window } = await shown()
    island.updateIsland({ answer: 'Four', active: true, permission })
    await bridge.setMode('answer')
    island[leave]()
    // Until the exit ends the page still draws the content, so a reset any earlier would blank the
    // island while it is in view.
    await wait(LEAVE_MS - 1)
    expect(mirror.answer).toBe('Four')
    await wait(1)
    expect(mirror).toMatchObject({ answer: '', active: false, permission })
    expect(events).toEqual(['leaving keep=false', 'left'])
    expect([window.isVisible(), island.getIslandMode()]).toEqual([false, mode])
  },
)

it('calls off a leave, and its reset, when it is shown again', async () => {
  const { island, shown } = islandForTests()
  const { mirror, events, window } = await shown()
  island.hideIsland()
  // The window is still visible here, but an island on its way out does not count as idle.
  expect(island.isIslandIdleVisible()).toBe(false)
  island.updateIsland({ answer: 'Four' })
  expect(island.showIsland()).toBe(false)
  // Past the end of the exit: a leave timer that was still running would have hidden the window
  // and emptied the answer.
  await wait(2 * LEAVE_MS)
  expect([window.isVisible(), mirror.answer]).toEqual([true, 'Four'])
  expect(events).toEqual(['leaving keep=false', 'shown'])
})

it('refuses the working strip only while a permission card is still up', async () => {
  const { island, shown } = islandForTests()
  const { bridge } = await shown()
  island.updateIsland({ permission })
  await bridge.setMode('permission', 150)
  expect(await bridge.setMode('working')).toBeUndefined()
  expect(await bridge.setMode('permission')).toBe(190)
  // The refusal depends on the card in the content, not on the mode alone: once the card is
  // cleared, the same request is accepted.
  island.updateIsland({ permission: null })
  expect(await bridge.setMode('working')).toBe(52)
})

it('takes the keyboard for a question, also one that was set while hidden, and returns it for work', async () => {
  const { island, hidden } = islandForTests()
  const { bridge, facts, blur } = await hidden()
  await bridge.setMode('question')
  island.showIsland()
  await wait(0)
  expect(facts.focused).toBe(true)
  await bridge.setMode('working')
  expect(facts).toMatchObject({ focused: false, focusable: false })
  // A permission card may receive the keyboard but does not take it, unlike a question.
  await bridge.setMode('permission')
  expect(facts).toMatchObject({ focused: false, focusable: true })

  await bridge.setMode('question')
  blur()
  // The same mode reported again is no new question, so it must not take the keyboard back from
  // the app that the user has turned to.
  await bridge.setMode('question', 300)
  expect(facts.focused).toBe(false)
})

it.each([
  ['working', 'answer', KEYBOARD_WAIT_MS - 1, true],
  ['working', 'answer', KEYBOARD_WAIT_MS, false],
  ['realtime', 'panel', 0, true],
] as const)(
  'opened by the user while it shows %s, and %s after %i ms, takes the keyboard: %s',
  async (mode, next, ms, takes) => {
    const { island, shown } = islandForTests()
    const { bridge, facts } = await shown()
    await bridge.setMode(mode)
    island.showIsland({ reason: 'tray', force: true, takesKeyboard: true })
    // Runs at once, as the window is visible, yet the strip does not get the focus. The wish for
    // the keyboard stays open until a mode that accepts it arrives.
    island.whenIslandShown(() => island.getIslandWindow()?.focus())
    expect(facts.focused).toBe(false)
    await wait(ms)
    await bridge.setMode(next)
    expect(facts.focused).toBe(takes)
  },
)

it('takes the keyboard for a strip with a text field until the field goes', async () => {
  const { island, shown } = islandForTests()
  const { bridge, facts } = await shown()
  await bridge.setMode('working')
  island.showIsland({ reason: 'tray', force: true, takesKeyboard: true })
  await bridge.setMode('working', 80, undefined, { takesText: true })
  expect(facts.focused).toBe(true)
  await bridge.setMode('working', 90, undefined, { takesText: true })
  expect(facts.focused).toBe(true)
  // Without `takesText` the strip is an ordinary one again and must also stop being focusable.
  await bridge.setMode('working', 40)
  expect(facts).toMatchObject({ focused: false, focusable: false })
})

it('rebuilds a crashed page with the question that it held', async () => {
  const { island, shown, page } = islandForTests()
  const dead = await shown()
  island.updateIsland({ question: 'Which one?', choices: ['A', 'B'] })
  // From here `page()` is the replacement and `dead` the old window. The content outlives the
  // page, so the new one is given the question again.
  dead.crash()
  page().bridge.listening()
  await wait(0)
  expect([dead.window.isDestroyed(), page().window.isVisible()]).toEqual([true, true])
  expect(page().mirror).toMatchObject({ question: 'Which one?', choices: ['A', 'B'] })
})

it.each([
  ['a recent summons', {}, 0, true],
  ['an old summons', {}, HELD_SHOW_MAX_AGE_MS + 1, false],
  ['a gesture', { force: true }, 0, false],
])('holds %s during the setup', async (_name, options, ageMs, replayed) => {
  const { island, hidden, world } = islandForTests()
  const { window } = await hidden()
  // A gesture is held only while the setup window is on screen; otherwise it would show the island
  // despite the seal. A held gesture is recorded but not replayed when the seal is lifted.
  world.setupOnScreen = true
  island.sealIslandForSetup()
  expect(island.showIsland(options)).toBe(false)
  await wait(ageMs)
  island.allowIslandAutoShow()
  await wait(0)
  expect(window.isVisible()).toBe(replayed)
})

it('reveals for a caller until the page paints, and says why when it gives up', async () => {
  const { island, shown } = islandForTests()
  const { facts, bridge } = await shown()
  facts.scriptResult = 'unrevealed'
  // The page counts as painted only after a further show event, so the first attempt must fail and
  // the second succeed.
  bridge.onShown(() => {
    facts.scriptResult = 'painted'
  })
  expect(await island.revealIslandFor('tour', { wait })).toEqual({
    visible: true,
    detail: 'attempt 2, painted',
  })

  island.hideIsland()
  island.sealIslandForSetup()
  expect(await island.revealIslandFor('tour', { wait, tries: 2 })).toEqual({
    visible: false,
    detail: 'held behind the setup seal',
  })
})
