/*
 * Runs handleTap against one plain object that holds the state of the island, the front app and
 * the armed key, and compares what is visible before and after each tap. The fakes write their
 * effects back into that object and into a map of settings, so a second tap in the same test
 * starts from what the first one left. Notices are counted too, because handleTap also speaks
 * through them.
 */
import { expect, test, vi } from 'vitest'
import type { PttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import { fakeWindow } from '../../lifecycle/application.testing.ts'
import { handleTap } from './tap.ts'

function setUp() {
  const { window: character } = fakeWindow()
  const stored = new Map<string, unknown>()
  const world = {
    trigger: 'rctrl' as PttTrigger,
    front: 'Notes',
    task: false,
    mode: 'panel',
    shown: false,
    keyboard: false,
  }
  const notice = vi.fn()
  const tap = () =>
    handleTap({
      armedTrigger: () => world.trigger,
      settings: {
        get: (key) => stored.get(key),
        set(key, value) {
          stored.set(key, value)
          return { ok: true }
        },
      },
      getFrontmostAppInfo: async () => ({ name: world.front }),
      liveCharacter: () => character,
      island: {
        isGuideActive: () => world.task,
        // A running ask makes this false even while the island is shown, so only an idle island
        // can be hidden by a tap.
        isIslandIdleVisible: () => world.shown && !world.task,
        getIslandMode: () => world.mode,
        nudgeFocus: (on) => Object.assign(world, { keyboard: on }),
        hasKeyboard: () => world.keyboard,
        hideIsland: () => Object.assign(world, { shown: false, keyboard: false }),
      },
      openNotch: () => Object.assign(world, { shown: true, keyboard: true }),
      notice,
    })
  const state = () => ({ island: world.shown, keyboard: world.keyboard, character: character.isVisible() })
  return { world, notice, tap, state }
}

const OPEN = { island: true, keyboard: true, character: true }
const AWAY = { island: false, keyboard: false, character: false }

test('a tap opens the island with the keyboard and shows the character, and the next tap hides both', async () => {
  const { tap, state, notice } = setUp()
  await tap()
  expect(state()).toEqual(OPEN)
  await tap()
  expect(state()).toEqual(AWAY)
  // Two taps give one notice, since the first stores the taught flag as true and the second finds
  // it.
  expect(notice).toHaveBeenCalledOnce()
})

test('a tap gives the keyboard to an island that only a resting pointer shows', async () => {
  const { world, tap, state } = setUp()
  // The island is visible but `keyboard` is still false, so the tap opens instead of hiding.
  world.shown = true
  await tap()
  expect(state()).toEqual(OPEN)
})

test('a tap during an ask tells that Jarn is at work, and gives only a question the keyboard', async () => {
  const { world, tap, state, notice } = setUp()
  Object.assign(world, { task: true, shown: true, mode: 'working' })
  await tap()
  // The character stays hidden, because the branch for a running ask returns before it touches the
  // window.
  expect(state()).toEqual({ ...AWAY, island: true })
  expect(notice.mock.calls).toEqual([['Still at work. Hold the keys to talk.']])
  world.mode = 'question'
  await tap()
  expect(state()).toEqual({ ...AWAY, island: true, keyboard: true })
  // The count stays at one: a question gets the keyboard and no line about work in progress.
  expect(notice).toHaveBeenCalledOnce()
})

// The first row returns before the front app is even read. The second matches the passthrough
// pattern, which ignores case.
test.each([
  ['the key switches the capitals', { trigger: 'capslock' }],
  ['a remote computer has the keyboard', { front: 'Screen Sharing' }],
])('a tap changes nothing while %s', async (_name, change) => {
  const { world, tap, state, notice } = setUp()
  Object.assign(world, change)
  const before = state()
  await tap()
  expect(state()).toEqual(before)
  expect(notice).not.toHaveBeenCalled()
})
