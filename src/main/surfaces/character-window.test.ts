/*
 * Drives the character window through its page's own calls on a fake desktop. Covered are where it
 * first sits, when clicks reach it, and how a press becomes either a click or a drag whose end is
 * stored.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { characterMembers } from '../../preload/character.ts'
import { createKeyValueStores, type KeyValueStore } from '../storage/key-value-store.ts'
import { createCharacterWindow } from './character-window.ts'
import { fakeDesktop } from './desktop.testing.ts'

let settings: KeyValueStore
beforeEach(() => {
  settings = createKeyValueStores(mkdtempSync(join(tmpdir(), 'jarn-character-'))).open('jarn-desktop')
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

function setUp() {
  const desktop = fakeDesktop()
  const onPressed = vi.fn()
  const window = createCharacterWindow(
    {
      platform: desktop.platform,
      settings,
      registerStealthWindow: vi.fn(),
      hardenPageContents: vi.fn(),
      onPressed,
    },
    vi.fn(),
  )
  const { facts, client } = desktop.windows[0]!
  const page = characterMembers(client)
  const greeted = vi.fn()
  page.onCharacterGreet(greeted)
  const place = () => ({ x: window.bounds().x, y: window.bounds().y })
  return { desktop, window, facts, page, onPressed, greeted, place }
}

/**
 * The work area ends at 1440 and 828; the edge of 90 and the gap of 24 leave 1326 and 714.
 */
const corner = { x: 1326, y: 714 }

// A place off the display is clamped on each axis: x 3000 to 1440 - 90 = 1350, y -500 to the top
// at 38. Values that are not finite numbers count as nothing stored.
test.each([
  ['nothing', undefined, corner],
  ['a place on the screen', { x: 300, y: 200 }, { x: 300, y: 200 }],
  ['a place on a display that is gone', { x: 3000, y: -500 }, { x: 1350, y: 38 }],
  ['no place', { x: null, y: 'left' }, corner],
])('with %s stored the character sits there', (_what, stored, expected) => {
  if (stored) settings.set('characterPos', stored)
  expect(setUp().place()).toEqual(expected)
})

test('clicks reach the character only where it is, and it answers them', () => {
  const { facts, page, onPressed, greeted } = setUp()
  expect(facts.clickThrough).toBe(true)
  page.characterPointerOver(true)
  expect(facts.clickThrough).toBe(false)
  page.pressCharacter()
  expect([onPressed.mock.calls.length, greeted.mock.calls.length]).toEqual([1, 1])
  page.characterPointerOver(false)
  expect(facts.clickThrough).toBe(true)
})

test('a press that moves drags the character to its new place, which is kept', () => {
  const { desktop, page, onPressed, place } = setUp()
  function press(to: { x: number; y: number }) {
    // The window's corner plus the grip of 45, so the pointer starts at the character's middle.
    desktop.pointer = { x: 1371, y: 759 }
    page.holdCharacter({ x: 45, y: 45 })
    desktop.pointer = to
    // Long enough for several of the 16 ms steps that follow the pointer.
    vi.advanceTimersByTime(50)
    page.releaseCharacter()
    page.pressCharacter()
  }
  // A move of 2 and 1 is about 2.2 pixels, within the slop of 4, so it stays a click.
  press({ x: 1373, y: 758 })
  expect(place()).toEqual(corner)
  expect(onPressed).toHaveBeenCalledOnce()

  // Minus the grip this gives 455 and -35; the release then lifts y to 38 and stores the result.
  press({ x: 500, y: 10 })
  expect(onPressed).toHaveBeenCalledOnce()
  expect(place()).toEqual({ x: 455, y: 38 })
  expect(settings.get('characterPos')).toEqual({ x: 455, y: 38 })

  // After the release the pointer is no longer followed.
  desktop.pointer = { x: 900, y: 500 }
  vi.advanceTimersByTime(50)
  expect(place()).toEqual({ x: 455, y: 38 })
})
