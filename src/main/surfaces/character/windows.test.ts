/*
 * Drives the character window on a fake desktop under fake timers, from real settings in a
 * temporary folder to the messages its page would send. openCharacter wires windows, choice and
 * ops together and returns handles to each. A test changes the pointer, the idle time or the world
 * flags, lets time pass, then reads the window's bounds, opacity or focus. Nothing moves until the
 * timers are advanced, so each change needs a settle or an advance before its check.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { Rectangle } from '../../../platform/screen.ts'
import { characterMembers } from '../../../preload/character.ts'
import { CHARACTER_SCALE_MS } from '../../../shared/character/sizes.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'
import { fakeDesktop } from '../desktop.testing.ts'
import { createCharacterChoice } from './choice.ts'
import { FOLLOW_MS, IDLE_WATCH_MS } from './follow.ts'
import { registerCharacterOps } from './ops.ts'
import { createCharacterWindows } from './windows.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-01-01T12:00:00Z') }))
afterEach(() => void vi.useRealTimers())

/**
 * Three seconds of fake time is enough for each glide, flight or fade in these tests to end, so
 * the bounds read afterwards are final.
 */
const settle = () => vi.advanceTimersByTime(3000)

/**
 * Builds a fresh desktop for each test. The stored values must be set before the window is
 * created, because the resting position is read from the settings at that moment.
 */
function openCharacter(stored: Record<string, unknown> = {}) {
  const desktop = fakeDesktop()
  const { platform } = desktop
  const world = { guideBusy: false, isListening: false, ownAreas: [] as Rectangle[] }
  const trails = { sendFlightTrailPoint: vi.fn(), showPointingTrail: vi.fn() }
  const settings = createKeyValueStores(tempFolder()).open('jarn-desktop')
  for (const [key, value] of Object.entries(stored)) settings.set(key, value)
  const controls = createCharacterWindows({
    platform,
    settings,
    trails,
    // The world flags are passed as functions, so a test can flip one after the window exists and
    // the next tick sees it.
    guideBusy: () => world.guideBusy,
    isListening: () => world.isListening,
    ownAreas: () => world.ownAreas,
    isAppShuttingDown: () => false,
    hardenPageContents() {},
    registerStealthWindow() {},
  })
  const window = controls.createCharacterWindow(() => {})
  const choice = createCharacterChoice({ windows: platform.windows, settings, onChange() {} })
  registerCharacterOps({ platform, choice, controls, getCharacterWindow: () => window })
  // The character's window is the first one this desktop creates, hence index 0.
  const { facts, client } = desktop.windows[0]!

  // Moves the pointer around (700, 400), one sample per follow tick. The sign of turns gives the
  // direction, and the loop includes the end point: 2 turns at 24 samples make 49 positions, 15
  // degrees apart.
  function circle(radius: number, turns: number, samplesPerTurn = 24) {
    for (let sample = 0; sample <= Math.abs(turns) * samplesPerTurn; sample++) {
      const angle = (Math.sign(turns) * sample * 2 * Math.PI) / samplesPerTurn
      desktop.pointer = { x: 700 + radius * Math.cos(angle), y: 400 + radius * Math.sin(angle) }
      vi.advanceTimersByTime(FOLLOW_MS)
    }
  }
  return { desktop, settings, world, trails, controls, window, facts, circle, jarn: characterMembers(client) }
}

it('glides to the pointer, polls slowly at rest, and stays on the display', () => {
  const { window, desktop } = openCharacter()
  window.showInactive()
  settle()
  expect(window.bounds()).toEqual({ x: 682, y: 382, width: 90, height: 90 })

  // The spy starts after the glide has ended, so it counts the slow polling alone: ten idle
  // intervals give ten reads.
  const reads = vi.spyOn(desktop.platform.screen, 'pointer')
  vi.advanceTimersByTime(10 * IDLE_WATCH_MS)
  expect(reads).toHaveBeenCalledTimes(10)

  // The corner is out of reach for a window of 90 pixels: x stops at 1440 - 90 = 1350, and y at
  // 38, where the work area begins.
  desktop.pointer = { x: 1439, y: 0 }
  settle()
  expect(window.bounds()).toMatchObject({ x: 1350, y: 38 })
  // A hidden character must leave no timer running.
  window.hide()
  expect(vi.getTimerCount()).toBe(0)
})

// The window of 1000 pixels at x 256 ends at 1256. A pointer at 900 puts the character at that
// right edge, and one at 400 puts it on the left, at 256 - 90 = 166. With the window at 40, the
// left side would need x = -50, so the right edge at 1040 is taken.
it.each([
  { pointer: { x: 900, y: 400 }, cardX: 256, x: 1256 },
  { pointer: { x: 400, y: 400 }, cardX: 256, x: 166 },
  // There is no room on the left.
  { pointer: { x: 200, y: 400 }, cardX: 40, x: 1040 },
])(
  'stays beside the window of Jarn’s over which the pointer is, until that closes: $cardX',
  ({ pointer, cardX, x }) => {
    const { window, desktop, world } = openCharacter()
    desktop.pointer = pointer
    window.showInactive()
    settle()
    const beside = window.bounds()
    world.ownAreas = [{ x: cardX, y: 170, width: 1000, height: 600 }]
    settle()
    expect(window.bounds()).toMatchObject({ x, y: 382 })
    world.ownAreas = []
    settle()
    expect(window.bounds()).toEqual(beside)
  },
)

it('hides while the user types, and not for the talk keys or the keys of a task', () => {
  const { window, desktop, world } = openCharacter()
  const opacity = vi.spyOn(window, 'setOpacity')
  window.showInactive()
  settle()
  // The fake desktop starts with 0 idle seconds, which counts as typing, so the first change of
  // opacity is to 0.
  expect(opacity.mock.calls).toEqual([[0]])
  // Two idle seconds are too few to bring it back, and no repeated call is made while the state
  // stays the same. Four are enough.
  desktop.idleSeconds = 2
  settle()
  expect(opacity).toHaveBeenCalledTimes(1)
  desktop.idleSeconds = 4
  settle()
  expect(opacity).toHaveBeenLastCalledWith(1)

  desktop.idleSeconds = 0
  // Input during a task or while listening does not count as the user's typing, so the number of
  // calls stays at two for both flags.
  for (const busy of ['guideBusy', 'isListening'] as const) {
    world[busy] = true
    settle()
    expect(opacity).toHaveBeenCalledTimes(2)
    world[busy] = false
  }
  settle()
  expect(opacity).toHaveBeenLastCalledWith(0)
  // A moved pointer brings the character back within one idle interval, though the idle time is
  // still 0.
  desktop.pointer = { x: 300, y: 300 }
  vi.advanceTimersByTime(IDLE_WATCH_MS)
  expect(opacity).toHaveBeenLastCalledWith(1)
})

it('stores where the user puts it at rest, but not where it moves by itself', () => {
  const { window, controls, settings } = openCharacter({ characterPos: { x: 9000, y: 100 } })
  // The stored x of 9000 is clamped to 1350 for display, but the setting keeps 9000, as the check
  // further down shows.
  expect(window.bounds()).toMatchObject({ x: 1350, y: 100 })
  window.showInactive()
  settle()
  controls.setCharacterScale(window, 2)
  expect(settings.get('characterPos')).toEqual({ x: 9000, y: 100 })
  // A change of bounds from outside stands in for a drag by the user, and is stored because the
  // character is at rest by then.
  window.setBounds({ x: 10, y: 50 })
  expect(settings.get('characterPos')).toEqual({ x: 10, y: 50 })
})

it('holds still for a ring, flies to a companion spot with a trail, and returns without one', () => {
  const { window, controls, trails } = openCharacter()
  const start = window.bounds()
  // The ring is set before the window is shown, so the character never starts for the pointer.
  controls.setCoachRingActive(true)
  window.showInactive()
  settle()
  expect(window.bounds()).toEqual(start)

  // The spot is rounded to (200, 200) and becomes the centre of the window: 200 - 45 = 155. The
  // second call has no finite x and leaves the first spot in force.
  controls.setOutlineCompanionPosition(window, { x: 200.4, y: 200 })
  controls.setOutlineCompanionPosition(window, { x: Number.NaN, y: 0 })
  settle()
  expect(window.bounds()).toMatchObject({ x: 155, y: 155 })
  expect(trails.sendFlightTrailPoint).toHaveBeenCalled()

  // Cleared so that the last check sees the way back alone.
  trails.sendFlightTrailPoint.mockClear()
  controls.setCoachRingActive(false)
  controls.setOutlineCompanionPosition(window, null)
  settle()
  expect(window.bounds()).toMatchObject({ x: 682, y: 382 })
  expect(trails.sendFlightTrailPoint).not.toHaveBeenCalled()
})

it('takes clicks as a card, and goes to a spot that was set meanwhile once it has shrunk', () => {
  const { window, controls, facts, jarn } = openCharacter()
  window.showInactive()
  jarn.setCharacterEngaged(true)
  const card = window.bounds()
  // While the card is open, the spot is merely remembered and the new scale has no effect, so the
  // bounds stay as they were.
  controls.setOutlineCompanionPosition(window, { x: 200, y: 200 })
  controls.setCharacterScale(window, 3)
  settle()
  expect(window.bounds()).toEqual(card)
  expect(facts).toMatchObject({ clickThrough: false, focusable: false })
  // Closing the card releases the remembered spot, and the window goes there at its collapsed
  // size.
  jarn.setCharacterEngaged(false)
  settle()
  expect(window.bounds()).toEqual({ x: 155, y: 155, width: 90, height: 90 })
  expect(facts.clickThrough).toBe(true)
})

it('grows before the page does and shrinks after it, around its centre', () => {
  const { window, controls, jarn } = openCharacter({ characterPos: { x: 500, y: 400 } })
  const seen: number[][] = []
  // Records the window's width at the moment the page hears of a scale, which is what shows the
  // order of the two changes.
  jarn.onCharacterScale((scale) => seen.push([scale, window.bounds().width]))
  // The scale 9 is capped at 4, so the 4 that follows changes nothing and sends no message. NaN
  // counts as 1. The page hears of that while the window is still 4 * 90 = 360 wide, and the
  // window shrinks after the page's motion.
  for (const scale of [9, 4, Number.NaN]) controls.setCharacterScale(window, scale)
  expect(seen).toEqual([
    [4, 360],
    [1, 360],
  ])
  vi.advanceTimersByTime(CHARACTER_SCALE_MS)
  expect(window.bounds()).toEqual({ x: 500, y: 400, width: 90, height: 90 })
})

// By the limits in swirl.ts, a radius of 50 gives a box of 100, between 30 and 240, while 8 gives
// 16 and 200 gives 400. One turn is 2π, short of the 3.2π needed. At 120 samples a turn, too
// little of the circle falls within the time window.
it.each([
  ['two turns', { radius: 50, turns: 2 }, true],
  ['two turns the other way', { radius: 50, turns: -2 }, true],
  ['one turn', { radius: 50, turns: 1 }, false],
  ['tiny turns', { radius: 8, turns: 3 }, false],
  ['wide turns', { radius: 200, turns: 3 }, false],
  ['slow turns', { radius: 50, turns: 3, samples: 120 }, false],
  ['turns during a task', { radius: 50, turns: 3, busy: true }, false],
] as [string, { radius: number; turns: number; samples?: number; busy?: true }, boolean][])(
  'decides whether %s of the pointer open the text field',
  (_name, { radius, turns, samples, busy }, opens) => {
    const { window, world, circle, facts } = openCharacter()
    world.guideBusy = busy === true
    window.showInactive()
    circle(radius, turns, samples)
    // An open text field shows in two ways: the window is 360 wide and has the keyboard.
    expect([window.bounds().width, facts.focused]).toEqual([opens ? 360 : 90, opens])
  },
)

it('returns the keyboard when the field closes, and ignores a second swirl right after it', () => {
  const { window, circle, facts, jarn, trails } = openCharacter()
  const onSwirl = vi.fn()
  jarn.onSwirl(onSwirl)
  window.showInactive()
  circle(50, 2)
  // An empty list clears the trail that was drawn while the circle was forming.
  expect(trails.showPointingTrail).toHaveBeenLastCalledWith([])
  jarn.exitTextInput()
  // The second circle starts at once, while the detector still ignores samples after the first
  // swirl.
  circle(50, 2)
  expect(onSwirl).toHaveBeenCalledOnce()
  expect(facts).toMatchObject({ focused: false, focusable: false, clickThrough: true })
})

it('stores and announces a known pick only', async () => {
  // A stored id that is no longer known falls back to talking.
  const { jarn } = openCharacter({ characterId: 'retired' })
  const onChanged = vi.fn()
  jarn.onCharacterChanged(onChanged)
  expect(await jarn.getCharacter()).toBe('talking')
  // Every plain object inherits the name constructor, so a lookup that did not check for own keys
  // would accept it as a character.
  for (const id of ['vibe', 'constructor']) await jarn.setCharacter(id)
  expect([await jarn.getCharacter(), onChanged.mock.calls]).toEqual(['vibe', [['vibe']]])
})

// The account's character applies just where nothing was chosen on this computer; none is a choice
// too and is kept.
it.each([
  [undefined, 'mint'],
  ['vibe', 'vibe'],
  ['none', 'none'],
])(
  "when %s was chosen on this computer, the account's character makes it %s",
  async (characterId, current) => {
    const { jarn } = openCharacter(characterId ? { characterId } : {})
    await jarn.adoptCharacter('mint')
    expect(await jarn.getCharacter()).toBe(current)
  },
)
