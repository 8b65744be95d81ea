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
  expect([await press(), await press()]).toEqual([{ ok: true }, { ok: true }])
  expect(onAsk).toHaveBeenCalledOnce()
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
  await wait(0)
  expect(onReplying).toHaveBeenCalledOnce()
})

it('refuses asks, answers and updates from any other page', async () => {
  const { shown, openWindow } = islandForTests()
  await shown()
  const { client } = openWindow('sketch')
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
  expect(mirror).toMatchObject({ task: '', active: false })
  expect([island.getIslandMode(), window.isVisible()]).toEqual(['panel', true])
})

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
  island.showIsland({ reason: 'tray', takesKeyboard: true })
  await character.jarn.endGuide()
  await bridge.dismiss({ unlessTyping: true })
  await character.jarn.islandHide({ unlessTyping: true })
  await wait(1000)
  expect([window.isVisible(), mirror.voiceNotice]).toEqual([true, ''])
})

it.each([
  ['user', 'Lock this Mac'],
  ['jarn', 'Lock this PC'],
] as const)("rewords Jarn's own lines for Windows, with a transcript by %s", (transcriptBy, transcript) => {
  const line = 'Lock this Mac'
  const patch = { transcript: line, transcriptBy, intent: line, answer: line, paused: { text: line } }
  expect(localizeIslandLines(patch, 'darwin')).toBe(patch)
  expect(localizeIslandLines(patch, 'win32')).toEqual({
    ...patch,
    transcript,
    intent: 'Lock this PC',
    paused: { text: 'Lock this PC' },
  })
})

const action = { kind: 'connect', label: 'Connect Linear' } as unknown as IslandState['answerAction']

it.each<[string, IslandState, { asks: boolean; untouched: boolean }, boolean]>([
  ['"say connect"', { answerAction: action }, { asks: true, untouched: true }, true],
  [
    '"say connect", while the user types elsewhere',
    { answerAction: action },
    { asks: true, untouched: false },
    false,
  ],
  ['"say connect" to what was spoken', { answerAction: action }, { asks: false, untouched: true }, false],
  ['a result', {}, { asks: true, untouched: true }, false],
])('after an answer with %s, has the keyboard: %o', async (_what, patch, { asks, untouched }, takes) => {
  const { shown, character, world } = islandForTests()
  character.jarn.onGuideAsk(() => {})
  const { bridge, window } = await shown()
  await bridge.nudgeFocus(true)
  if (asks) await bridge.submitAsk('How many issues are open?')
  else await bridge.nudgeFocus(false)
  world.untouched = untouched
  await character.jarn.islandUpdate({ answer: 'Not connected yet.', ...patch })
  await bridge.setMode('answer')
  await wait(0)
  expect(window.isFocused()).toBe(takes)
})
