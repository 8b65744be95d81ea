/*
 * Runs the scroll-snap driver in a real page and checks where the sheet stands and what the driver
 * reports. Each test mounts a bottom sheet in a snapping host, then moves it through driver calls,
 * host scrolling or touches. The driver's callbacks append to one ordered log per mount, so
 * comparing it with an exact list also catches wrong order and extra reports. Animations and
 * scrolling finish asynchronously, so their outcomes are polled, while effects that must be
 * immediate are checked without waiting.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { soon } from '../../../../../../tests/soon.testing.ts'
import type { GestureConfig } from '../gesture/gesture.ts'
import { sheetPhysics } from '../physics.ts'
import { createScrollSnapDriver } from './scroll-snap-driver.ts'

const HEIGHT = 400
/** Long enough that a moving sheet never arrives while a test still looks at it. */
const SLOW = 5

const cleanUps: (() => void)[] = []
// Taking the entries out with splice leaves the list empty, so no later test repeats a cleanup.
afterEach(() => {
  for (const cleanUp of cleanUps.splice(0)) cleanUp()
})

function mount({ response = 0.05, dismissible = true } = {}) {
  const host = document.createElement('div')
  host.style.cssText = `position: fixed; inset: 0 0 auto; height: ${HEIGHT}px; overflow: hidden scroll; scroll-snap-type: y mandatory`
  // The list is shorter than its text, so it could take a swipe for itself. That makes the
  // driver's scroll lock observable.
  host.innerHTML = `<div style="position: absolute; width: 100%; height: 300px"><div style="height: 100px; overflow-y: auto"><p style="height: 900px">Long</p></div></div>`
  document.body.append(host)
  const sheet = host.firstElementChild as HTMLElement
  const config: GestureConfig = {
    physics: { ...sheetPhysics.ios, response },
    dismissible,
    expandOnScroll: true,
    dimension: HEIGHT,
    snapPoints: [
      { id: 'low', extent: 100 },
      { id: 'high', extent: 300 },
    ],
  }
  const reports: string[] = []
  const driver = createScrollSnapDriver(sheet, host, {
    config: () => config,
    side: () => 'bottom',
    size: () => 300,
    // With a dismissible sheet this is the extent at scroll position 0, so "low" lies at 100 + 20
    // = 120 and "high" at 320.
    closedExtent: () => -20,
    owns: () => true,
    canMouseDrag: () => true,
    isInteractive: () => false,
    onFrame: vi.fn(),
    onMotion: vi.fn(),
    onMotionStart: vi.fn(),
    onSnap: (id, reason) => reports.push(`snap ${id} ${reason}`),
    onRest: (id) => reports.push(`rest ${id}`),
    onDismiss: () => reports.push('dismiss'),
    onDismissAttempt: () => reports.push('attempt'),
    onDragChange: (dragging) => reports.push(dragging ? 'drag' : 'drop'),
  })
  cleanUps.push(() => {
    driver.destroy()
    host.remove()
  })
  const touch = (type: 'touchstart' | 'touchend') => {
    const finger = new Touch({ identifier: 1, target: sheet })
    // The driver ignores a touchend while fingers remain, so the list of touches must be empty
    // then.
    const touches = type === 'touchstart' ? [finger] : []
    sheet.dispatchEvent(new TouchEvent(type, { bubbles: true, touches, changedTouches: [finger] }))
  }
  return {
    host,
    driver,
    config,
    reports,
    touch,
    list: sheet.firstElementChild as HTMLElement,
    // The host starts at the top of the viewport, so a sheet whose top is at 420 has an extent of
    // 400 - 420 = -20.
    extent: () => Math.round(HEIGHT - sheet.getBoundingClientRect().top),
  }
}

it('rises, follows the scroll position to the next snap point, and slides out when it is closed', async () => {
  const { host, driver, reports, extent, list } = mount()
  driver.open('low', true)
  expect(extent()).toBe(-20)
  await soon(() => reports).toEqual(['rest low'])
  expect([extent(), list.style.overflowY]).toEqual([100, 'hidden'])

  // From 120 this leads to 270, which is 50 short of "high" but 150 past "low", so snapping
  // carries on to 320.
  host.scrollBy({ top: 150 })
  await soon(() => reports.slice(1)).toEqual(['snap high swipe', 'rest high'])
  expect([extent(), list.style.overflowY]).toEqual([300, 'auto'])

  driver.close()
  // The second call must change nothing, so a single "rest null" is expected.
  driver.close()
  await soon(() => reports.slice(3)).toEqual(['rest null'])
  expect(extent()).toBe(-20)
})

it('is dragged by a finger on its content until it is fully open', async () => {
  const { driver, reports, list, extent } = mount()
  driver.open('low', false)
  // The protocol takes coordinates of the outer page, so points in this frame are shifted and
  // scaled.
  const frame = window.frameElement!.getBoundingClientRect()
  const scale = frame.width / innerWidth
  const { left, top } = list.getBoundingClientRect()
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', moved = 0) => {
    const point = { x: frame.left + (left + 10) * scale, y: frame.top + (top + 50 - moved) * scale }
    return cdp().send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [point] })
  }
  await touch('touchStart')
  for (let i = 1; i <= 10; i += 1) await touch('touchMove', i * 18)
  await soon(() => reports).toEqual(['rest low', 'drag'])
  await soon(extent).toBeGreaterThan(200)
  // Below the largest snap point the list's overflow is hidden, so the finger scrolls the host
  // instead.
  expect(list.scrollTop).toBe(0)
  await touch('touchEnd')
  await soon(() => reports.slice(2)).toEqual(['drop', 'snap high swipe', 'rest high'])
  expect(extent()).toBe(300)
})

it('is dismissed by a scroll to the top, and comes back when its owner refuses', async () => {
  const { host, driver, reports, extent } = mount()
  driver.open('low', false)
  // The second round proves that a refused dismissal leaves the driver able to report another.
  for (let i = 0; i < 2; i += 1) {
    reports.length = 0
    host.scrollTo({ top: 0 })
    await soon(() => reports).toEqual(['dismiss'])
    driver.snapTo('low', 'imperative')
    await soon(() => reports).toEqual(['dismiss', 'snap low imperative', 'rest low'])
    expect(extent()).toBe(100)
  }
})

it('goes where the user has scrolled it while it was moving', async () => {
  const { host, driver, reports } = mount({ response: SLOW })
  driver.open('low', false)
  driver.snapTo('high', 'imperative')
  const [animation] = host.firstElementChild!.getAnimations()
  // While the animation exists, the driver ignores the end of a scroll. Finishing it settles at
  // "high" first, then reads the real position, 0, and dismisses.
  animation!.pause()
  const scrolled = new Promise((resolve) => host.addEventListener('scrollend', resolve, { once: true }))
  host.scrollTo({ top: 0 })
  await scrolled
  expect(reports).toEqual(['rest low', 'snap high imperative'])
  animation!.finish()
  await soon(() => reports.at(-1)).toBe('dismiss')
})

it('holds a moving sheet under the finger, and sends it to the nearest snap point at the release', async () => {
  const { driver, reports, touch, extent, config } = mount({ response: SLOW })
  driver.open('low', false)
  driver.snapTo('high', 'imperative')
  touch('touchstart')
  expect(driver.isMoving()).toBe(false)
  // Below 200, the midpoint between 100 and 300, the nearest snap point is "low".
  expect(extent()).toBeLessThan(200)
  config.physics = { ...config.physics, response: 0.05 }
  touch('touchend')
  await soon(() => reports).toEqual(['rest low', 'snap high imperative', 'snap low swipe', 'rest low'])
})

it('keeps a sheet that can’t be dismissed at its smallest snap point until it is closed', async () => {
  const { host, driver, reports, extent } = mount({ dismissible: false })
  driver.open('high', false)
  // Position 0 is the "low" snap point here, because the scroll range of such a sheet starts at
  // its smallest extent.
  host.scrollTo({ top: 0 })
  await soon(() => reports).toEqual(['rest high', 'snap low swipe', 'rest low'])
  expect(extent()).toBe(100)
  driver.close()
  await soon(() => reports.at(-1)).toBe('rest null')
  expect(extent()).toBe(-20)
})

it('keeps to its snap point when the layout changes, but only once no finger holds it', async () => {
  const { driver, config, extent, touch } = mount()
  driver.open('low', false)
  config.snapPoints = [{ id: 'low', extent: 150 }]
  touch('touchstart')
  driver.relayout(false, 'low')
  // During a touch the relayout is only remembered. The release carries it out synchronously, so
  // neither check waits.
  expect(extent()).toBe(100)
  touch('touchend')
  expect(extent()).toBe(150)
})
