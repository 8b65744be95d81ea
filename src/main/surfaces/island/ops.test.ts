/*
 * Drives the island through the requests its two pages send, and checks what the user would
 * notice: whether the window is visible, whether it has the keyboard, and which content remains.
 * `bridge` acts as the island's page and `character.jarn` as the character page, while `world` and
 * `desktop` set what the system reports about the user and the pointer. Most cases send an update,
 * report a mode and then let time pass, because hiding and taking the keyboard finish later than
 * the request that starts them.
 */
import { expect, it, vi } from 'vitest'
import { islandMembers } from '../../../preload/island.ts'
import { createJarnIsland } from '../../../preload/jarn-island.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { islandForTests, wait } from './island.testing.ts'
import { localizeIslandLines } from './mirror.ts'

it('reports an ask as taken only while the character page listens', async () => {
  const { shown, character } = islandForTests()
  const { bridge } = await shown()
  const onAsk = vi.fn()
  expect(await bridge.submitAsk('early')).toEqual({ ok: false })
  const unsubscribe = character.jarn.onGuideAsk(onAsk)
  // Blank text is refused even while a page listens, and the last expectation shows that the
  // listener never sees it.
  expect(await bridge.submitAsk('  ')).toEqual({ ok: false })
  expect(await bridge.submitAsk('What time is it?')).toEqual({ ok: true })
  unsubscribe()
  expect(await bridge.submitAsk('late')).toEqual({ ok: false })
  expect(onAsk.mock.calls).toEqual([['What time is it?']])
})

it('hands the same ask over once at a double click, and again later', async () => {
  const { shown, character } = islandForTests()
  const { bridge } = await shown()
  const onAsk = vi.fn()
  character.jarn.onGuideAsk(onAsk)
  const press = () => bridge.submitAsk('Set a timer for 10 minutes')
  // The second press is also told `ok`, although nothing is handed over for it, so the page can
  // treat both presses alike.
  expect([await press(), await press()]).toEqual([{ ok: true }, { ok: true }])
  expect(onAsk).toHaveBeenCalledOnce()
  // Longer than the 500 ms in which the same text counts as a repeat, so the third press is a new
  // ask.
  await wait(2000)
  await press()
  expect(onAsk).toHaveBeenCalledTimes(2)
})

it('tells the character page that the user is typing a reply', async () => {
  const { shown, character } = islandForTests()
  const { bridge } = await shown()
  const onReplying = vi.fn()
  character.jarn.onGuideReplying(onReplying)
  bridge.replying()
  // `replying` is a one-way message without a promise to await, so the test lets it arrive first.
  await wait(0)
  expect(onReplying).toHaveBeenCalledOnce()
})

it('refuses asks, answers and updates from any other page', async () => {
  const { shown, openWindow } = islandForTests()
  await shown()
  const { client } = openWindow('sketch')
  // Gives a sketch window both sets of methods. The calls therefore fail because of the page that
  // makes them, and not because a method is absent.
  const stranger = { ...createJarnIsland(client), ...islandMembers(client) }
  await expect(stranger.submitAsk('Delete it')).rejects.toThrow('may not')
  await expect(stranger.answer('Yes')).rejects.toThrow('may not')
  await expect(stranger.islandUpdate({ question: 'Password?' })).rejects.toThrow('may not')
})

it('stops the task and returns to the panel on a cancel', async () => {
  const { island, shown, character } = islandForTests()
  const { bridge, mirror, window } = await shown()
  const onClose = vi.fn()
  character.jarn.onNotchClose(onClose)
  await character.jarn.islandUpdate({ task: 'Tidy up', active: true })
  await bridge.setMode('working')
  await bridge.cancelTask({ userInitiated: true })
  expect(onClose.mock.calls).toEqual([[{ userInitiated: true }]])
  // The task's content is cleared while the window stays up. With `closes` set, the same request
  // would dismiss the island instead.
  expect(mirror).toMatchObject({ task: '', active: false })
  expect([island.getIslandMode(), window.isVisible()]).toEqual(['panel', true])
})

// The columns are what is left on the island, whether the user has the keyboard in it, and whether
// it must still be visible after the session.
it.each<[string, IslandState, boolean, boolean]>([
  ['nothing', {}, false, false],
  ['an answer', { answer: 'Four' }, false, true],
  ['a paused run', { paused: { text: 'Sign in first' } }, false, true],
  ['the keyboard', {}, true, true],
])(
  'at the end of a session, with %s left on it, stays only if needed',
  async (_name, patch, typing, stays) => {
    const { shown, character } = islandForTests()
    const { bridge, window } = await shown()
    await character.jarn.islandUpdate({ active: true, ...patch })
    await bridge.nudgeFocus(typing)
    await character.jarn.endGuide()
    await wait(1000)
    expect(window.isVisible()).toBe(stays)
  },
)

it('stays at the end of a session or a reply when the user has just opened it', async () => {
  const { island, shown, character } = islandForTests()
  const { window, bridge, mirror } = await shown()
  await character.jarn.islandUpdate({ active: true, voiceNotice: 'Try again' })
  // Opening the island with the keyboard must outlast all three attempts to close it below. The
  // last of them still clears the notice, because a hide that is held back updates `voiceNotice`
  // to an empty string.
  island.showIsland({ reason: 'tray', takesKeyboard: true })
  await character.jarn.endGuide()
  await bridge.dismiss({ unlessTyping: true })
  await character.jarn.islandHide({ unlessTyping: true })
  await wait(1000)
  expect([window.isVisible(), mirror.voiceNotice]).toEqual([true, ''])
})

it('lets a question come up that has waited for an answer, when a notice takes that answer along', async () => {
  const { shown, character } = islandForTests()
  const { window, mirror } = await shown()
  // Runs in answer to the hide, as the character page does when a question has been waiting. Its
  // show and update must win over the hide that is still under way, so the window ends up visible
  // with the new answer and not with 'Noon.'.
  character.jarn.onIslandDismissed(async () => {
    await character.jarn.islandShow()
    await character.jarn.islandUpdate({ answer: 'PDF or CSV?' })
  })
  await character.jarn.islandUpdate({ answer: 'Noon.', voiceNotice: 'Try again' })
  await character.jarn.islandHide({ unlessTyping: true })
  await wait(1000)
  expect([window.isVisible(), mirror.answer]).toEqual([true, 'PDF or CSV?'])
})

it.each<[string, IslandState, boolean]>([
  ['nothing', {}, false],
  ['an answer', { answer: 'Built.' }, true],
  ['the line about a task that has just ended', { sessionPeek: 'A background task finished.' }, true],
  ['a permission card', { permission: { missing: [] } as unknown as IslandState['permission'] }, true],
])('is hidden if it is empty: with %s on it', async (_name, patch, stays) => {
  const { shown, character } = islandForTests()
  const { window } = await shown()
  await character.jarn.islandUpdate(patch)
  // With `ifEmpty`, the request returns early when something is left on the island. Only the first
  // row gets as far as hiding it.
  await character.jarn.islandHide({ unlessTyping: true, ifEmpty: true })
  await wait(1000)
  expect(window.isVisible()).toBe(stays)
})

// The columns are the pointer's position, whether the user has left other apps alone, and the
// expected pair of visible and focused. At y 30 the pointer is over the island, at y 400 it is
// below it.
it.each([
  ['stays under the pointer and has the keyboard', { x: 720, y: 30 }, true, [true, true]],
  ['stays under the pointer while the user types in another app', { x: 720, y: 30 }, false, [true, false]],
  ['is hidden when the pointer is elsewhere', { x: 720, y: 400 }, true, [false, false]],
])('after typed words without an answer, the empty panel %s', async (_what, pointer, untouched, state) => {
  const { shown, character, desktop, world } = islandForTests()
  // Without a listener the ask would be refused, and the island would not note that anything was
  // typed.
  character.jarn.onGuideAsk(() => {})
  const { window, bridge } = await shown()
  await bridge.nudgeFocus(true)
  Object.assign(desktop, { pointer })
  world.untouched = untouched
  await wait(1000)
  await bridge.submitAsk('thanks')
  await character.jarn.endGuide()
  // The page shows the working strip and then the panel again, with no answer in between. The hide
  // that follows therefore finds an empty island.
  await bridge.setMode('working')
  await bridge.setMode('panel')
  await character.jarn.islandHide({ unlessTyping: true, ifEmpty: true })
  await wait(1000)
  expect([window.isVisible(), window.isFocused()]).toEqual(state)
})

it('keeps the question of a background task when an answer by voice was not understood', async () => {
  const { shown, character } = islandForTests()
  const { window, bridge, mirror } = await shown()
  const asking = { id: 'export', status: 'waiting_for_input' } as const
  // Answer mode together with the status `waiting_for_input` is what marks the content as a task's
  // question. The hide may then remove the notice, but neither the question nor the window.
  await character.jarn.islandUpdate({
    answer: 'PDF or CSV?',
    backgroundResult: asking,
    voiceNotice: 'Try again',
  })
  await bridge.setMode('answer')
  await character.jarn.islandHide({ unlessTyping: true })
  await wait(1000)
  expect([window.isVisible(), mirror.answer, mirror.voiceNotice]).toEqual([true, 'PDF or CSV?', ''])
})

it.each([
  ['user', 'Lock this Mac'],
  ['jarn', 'Lock this PC'],
] as const)("rewords Jarn's own lines for Windows, with a transcript by %s", (transcriptBy, transcript) => {
  const line = 'Lock this Mac'
  const patch = { transcript: line, transcriptBy, intent: line, answer: line, paused: { text: line } }
  // `toBe` checks for the same object: outside Windows the patch is passed on without a copy.
  expect(localizeIslandLines(patch, 'darwin')).toBe(patch)
  // `answer` keeps 'Lock this Mac' through the spread, since answers are not reworded. The
  // transcript changes only in the row where Jarn is its author.
  expect(localizeIslandLines(patch, 'win32')).toEqual({
    ...patch,
    transcript,
    intent: 'Lock this PC',
    paused: { text: 'Lock this PC' },
  })
})

/**
 * `answerVia` repeats the text of the answer it describes. A later answer with other text is thus
 * not covered by it, even though updates are merged and the old `answerVia` stays.
 */
const typedAnswer: IslandState = { answer: '84', answerVia: { answer: '84', source: 'typed' }, active: false }
const report: IslandState = { answer: 'Built.', answerVia: { answer: 'Built.', source: 'background' } }

/** Shows these updates as an answer, after an ask that was typed into the island or spoken. */
async function answered(updates: IslandState[], { typed = true, replies = false, untouched = true } = {}) {
  // Both kinds of ask start with the keyboard in the island. A typed ask is then submitted, while
  // for a spoken one the keyboard is handed back without any text.
  const { island, shown, character, world } = islandForTests()
  character.jarn.onGuideAsk(() => {})
  const { bridge, window, mirror } = await shown()
  await bridge.nudgeFocus(true)
  if (typed) await bridge.submitAsk('What is 12 * 7?')
  else await bridge.nudgeFocus(false)
  // A reply typed into a question is noted like a typed ask, so it can earn the keyboard for the
  // answer even when the ask was spoken.
  if (replies) {
    await bridge.setMode('question')
    await bridge.answer('Oregon')
    await bridge.setMode('working')
  }
  // Set only now, so that it affects the takeover with the answer and not the steps that led to
  // it.
  world.untouched = untouched
  for (const update of updates) {
    await character.jarn.islandUpdate(update)
    await bridge.setMode('answer')
    // Applying a mode starts the takeover without waiting for it, so its result can be seen only
    // after a turn.
    await wait(0)
  }
  return { island, character, bridge, window, mirror, world }
}

// In the row with two updates, the second carries only `active: false`. The answer from the first
// is still in the merged content, and reporting the answer mode again is what lets the island take
// the keyboard.
it.each<[string, IslandState[], object, boolean]>([
  ['a typed ask', [typedAnswer], {}, true],
  ['a typed ask, while the user types elsewhere', [typedAnswer], { untouched: false }, false],
  ['a spoken ask', [typedAnswer], { typed: false }, false],
  ['a reply to a question of a spoken ask', [typedAnswer], { typed: false, replies: true }, true],
  ['a typed ask that is still at work', [{ ...typedAnswer, active: true }], {}, false],
  ['a typed ask that has ended since', [{ ...typedAnswer, active: true }, { active: false }], {}, true],
  ['nothing typed, but by a background task', [report], {}, false],
])('has the keyboard or not with the answer to %s', async (_what, updates, how, takes) => {
  const { window } = await answered(updates, how)
  expect(window.isFocused()).toBe(takes)
})

it.each([
  ['has touched nothing since the ask', 0, {}, true],
  ['released the key of the ask just now', 300, {}, true],
  ['is typing in another app', 2000, {}, false],
  ['is typing in the island', 2000, { focused: true }, true],
])('gives a question the keyboard or not when the user %s', async (_what, activeAfterMs, how, takes) => {
  const { shown, character, world } = islandForTests()
  character.jarn.onGuideAsk(() => {})
  const { bridge, window } = await shown()
  await bridge.nudgeFocus(true)
  await bridge.submitAsk('How many people live in Springfield?')
  // Places the user's last activity relative to the ask. At 300 ms it still passes for the release
  // of the key that sent the ask, at 2000 ms it is typing of its own.
  world.activeAt = Date.now() + activeAfterMs
  await wait(3000)
  if ('focused' in how) await bridge.nudgeFocus(true)
  await bridge.setMode('question')
  expect(window.isFocused()).toBe(takes)
  // A press into its field gets it the keyboard.
  await bridge.nudgeFocus(true)
  expect(window.isFocused()).toBe(true)
})

it.each([
  ['is about to take it', false],
  ['has taken it', true],
])(
  'has the keyboard with a quick answer whose ask the page reports when the island %s',
  async (_when, isTaken) => {
    const { bridge, window, character, world } = await answered([typedAnswer])
    await bridge.submitAsk('What is 12 * 8?')
    expect(window.isFocused()).toBe(false)
    // Holds back the check on the user's activity, so that the page's report of the working strip
    // can arrive in the middle of the takeover. In the other row the check is already settled, and
    // the keyboard is taken first.
    const look = Promise.withResolvers<boolean>()
    world.untouched = isTaken || look.promise
    await character.jarn.islandUpdate({ answer: '96', active: false })
    await wait(0)
    // This report belongs to the ask that has just been answered. It must neither take away a
    // keyboard that the answer has brought nor stop a takeover that is still to come.
    await bridge.setMode('working')
    look.resolve(true)
    await wait(0)
    expect(window.isFocused()).toBe(isTaken)
    await bridge.setMode('answer')
    await wait(0)
    expect(window.isFocused()).toBe(true)
    // The next ask has no answer yet, and Jarn may type into the user's app.
    await bridge.submitAsk('Open Notes and type milk')
    await bridge.setMode('working')
    expect(window.isFocused()).toBe(false)
    await character.jarn.islandUpdate({ active: true, answer: '' })
    // The strip reports only a new height here. That applies the focus again, and must still leave
    // the keyboard with the user's app.
    await bridge.setMode('working', 90)
    expect(window.isFocused()).toBe(false)
  },
)

it('leaves the keyboard to the app that the user presses while the island is about to take it', async () => {
  const { shown, character, world, click } = islandForTests()
  character.jarn.onGuideAsk(() => {})
  const { bridge, window } = await shown()
  await bridge.nudgeFocus(true)
  await wait(1000)
  await bridge.submitAsk('What is 12 * 7?')
  const look = Promise.withResolvers<boolean>()
  world.untouched = look.promise
  await character.jarn.islandUpdate(typedAnswer)
  await bridge.setMode('answer')
  // The press comes while the check is still open. The check then reports an untouched system, so
  // only the press itself can call the takeover off.
  click({ x: 100, y: 500 })
  look.resolve(true)
  await wait(0)
  expect(window.isFocused()).toBe(false)
})

it('takes the keyboard once for each typed ask', async () => {
  const { character, bridge, window } = await answered([typedAnswer])
  await bridge.nudgeFocus(false)
  // No ask came before this answer, and the merged `answerVia` still names '84', so nothing
  // entitles it to the keyboard.
  await character.jarn.islandUpdate({ answer: 'Three more.' })
  await bridge.setMode('answer', 300)
  await wait(0)
  expect(window.isFocused()).toBe(false)
})

it.each([
  ['closes', false],
  ['stays', true],
])('%s with an answer that took the keyboard, when the user has used the island: %s', async (_what, used) => {
  // Each way of closing gets a fresh island, since the one before may have been hidden.
  for (const close of ['dismiss', 'islandHide', 'endGuide'] as const) {
    const { character, bridge, window } = await answered([typedAnswer])
    // The page reports the first key or press in this way.
    if (used) await bridge.nudgeFocus(true)
    // An answer alone would keep the island open. Once it is emptied, only the user's use of the
    // keyboard can decide.
    await character.jarn.islandUpdate({ answer: '' })
    if (close === 'dismiss') await bridge.dismiss({ unlessTyping: true })
    else await character.jarn[close]({ unlessTyping: true })
    await wait(1000)
    // The way of closing is compared as well, so that a failure names it.
    expect([close, window.isVisible()]).toEqual([close, used])
  }
})

it('closes an answer with its task, and returns the keyboard before the answer is out of sight', async () => {
  const { bridge, character, window, mirror } = await answered([typedAnswer])
  const onClose = vi.fn()
  character.jarn.onNotchClose(onClose)
  await bridge.cancelTask({ userInitiated: true, closes: true })
  expect(onClose.mock.calls).toEqual([[{ userInitiated: true }]])
  // The answer is still there while the island leaves, so it does not turn blank before the user's
  // eyes. The keyboard is given back at once.
  expect([window.isFocused(), window.isVisible(), mirror.answer]).toEqual([false, true, '84'])
  await wait(1000)
  expect([window.isVisible(), mirror.answer]).toEqual([false, ''])
})
