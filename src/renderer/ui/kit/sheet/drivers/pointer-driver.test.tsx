/*
 * Runs the pointer driver on a real element and checks what it reports and where it puts the
 * sheet. `mount` builds a sheet with a button and a scrolling list, and writes the driver's main
 * callbacks into `reports` as short strings, so that a test can compare their order. `pointer`
 * sends made-up touch or mouse events with a clock of its own. The last test sends touches through
 * the browser's debugging protocol instead, because made-up events don't make the browser scroll.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { soon } from '../../../../../../tests/soon.testing.ts'
import { bindDrag } from '../../controls/drag.ts'
import type { GestureConfig } from '../gesture/gesture.ts'
import { sheetPhysics } from '../physics.ts'
import type { DriverOptions } from './driver.ts'
import { createPointerDriver } from './pointer-driver.ts'
import type { Side } from './side.ts'

/**
 * The translate is this length less the extent, so the sheet stands at 400px for an extent of 200
 * and at 100px for 500.
 */
const SIZE = 600
/**
 * The way a press must go before the sheet follows. The sheet doesn't make up for it, so tests add
 * it to the distance they want.
 */
const SLOP = 8
/** Long enough that a settling sheet never arrives while a test still looks at it. */
const SLOW = 5
/**
 * Short enough that a test can wait for the sheet to arrive.
 */
const FAST = 0.05

const cleanUps: (() => void)[] = []
afterEach(() => {
  vi.restoreAllMocks()
  // `splice(0)` empties the list as it hands out the entries, so no clean-up runs again after a
  // later test.
  for (const cleanUp of cleanUps.splice(0)) cleanUp()
})

/**
 * Puts a closed sheet into the page. Nothing has set its translate before the first `open`, so
 * `extent` can be read only after that.
 */
function mount({
  side = 'bottom',
  response = FAST,
  dismissible = true,
}: {
  side?: Side
  response?: number
  dismissible?: boolean
} = {}) {
  const sheet = document.createElement('div')
  sheet.style.cssText = `position: fixed; inset: auto 0 0; height: ${SIZE}px`
  // The list shows 200 of its 900 pixels, so it can scroll by 700 at most.
  sheet.innerHTML =
    '<button>Press</button><div data-list style="height: 200px; overflow: auto"><p style="height: 900px; margin: 0">Long</p></div>'
  document.body.append(sheet)
  // The driver gets this same object at each call of `config`. A test that replaces `snapPoints`
  // therefore changes what the driver sees from then on.
  const config: GestureConfig = {
    physics: { ...sheetPhysics.ios, response, touchSlop: SLOP, mouseSlop: SLOP },
    dismissible,
    expandOnScroll: true,
    dimension: 800,
    snapPoints: [
      { id: 'low', extent: 200 },
      { id: 'high', extent: 500 },
    ],
  }
  const reports: string[] = []
  const options: DriverOptions = {
    config: () => config,
    side: () => side,
    size: () => SIZE,
    closedExtent: () => 0,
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
  }
  const driver = createPointerDriver(sheet, options)
  cleanUps.push(() => {
    driver.destroy()
    sheet.remove()
  })
  const button = sheet.querySelector('button')!
  const list = sheet.querySelector<HTMLElement>('[data-list]')!
  /** Where the sheet would stand without an animation. */
  const extent = () => SIZE - Number.parseFloat(sheet.style.translate.split(' ')[1]!)
  return { sheet, config, options, reports, driver, button, list, extent }
}

/** Events of one pointer, `step` milliseconds apart on their own clock, so that speeds don't depend on this machine. */
function pointer(target: Element, pointerType: 'touch' | 'mouse', step = 10) {
  // Moves on only by `step` and `rest`, however long the test really takes.
  let time = performance.now()
  const at = { x: 100, y: 400 }

  function send(kind: 'down' | 'move' | 'up' | 'cancel') {
    const common = { bubbles: true, cancelable: true, composed: true }
    const place = { clientX: at.x, clientY: at.y }
    const isTouch = pointerType === 'touch'
    let event: Event = new PointerEvent(`pointer${kind}`, {
      ...common,
      ...place,
      pointerType,
      pointerId: isTouch ? 7 : 1,
      isPrimary: true,
      buttons: kind === 'up' ? 0 : 1,
    })
    // Reads `event` when it is called, so after the variable is replaced below, a second call
    // sends the touch event. `timeStamp` is a getter on the prototype, which an own property
    // hides.
    const dispatch = () => {
      Object.defineProperty(event, 'timeStamp', { value: time })
      target.dispatchEvent(event)
    }
    // A touch sends a pointer event for the press alone, and touch events for everything. A mouse
    // sends pointer events only.
    if (!isTouch || kind === 'down') dispatch()
    if (isTouch) {
      const touch = new Touch({ identifier: 3, target, ...place })
      const type = { down: 'touchstart', move: 'touchmove', up: 'touchend', cancel: 'touchcancel' }[kind]
      // `touches` lists the fingers still on the screen, so it is empty at the end, while
      // `changedTouches` still names the one that left.
      const isOver = kind === 'up' || kind === 'cancel'
      event = new TouchEvent(type, { ...common, touches: isOver ? [] : [touch], changedTouches: [touch] })
      dispatch()
    }
    return event
  }

  const self = {
    down: () => send('down'),
    /** Moves by `y` pixels in `count` events. Returns the last. */
    move(y: number, count = 5, x = 0) {
      let last!: Event
      for (let i = 0; i < count; i += 1) {
        at.x += x / count
        at.y += y / count
        time += step
        last = send('move')
      }
      return last
    },
    // Only the clock moves on. The next event then comes that much later, as from a finger that
    // was held still.
    rest(ms: number) {
      time += ms
      return self
    },
    up: () => send('up'),
    cancel: () => send('cancel'),
  }
  return self
}

it('rises from its edge, reports its motion, and slides out when it is closed', async () => {
  const { sheet, driver, reports, options } = mount({ response: SLOW })
  driver.open('low', true)
  expect(getComputedStyle(sheet).translate).toBe(`0px ${SIZE}px`)
  await soon(() => vi.mocked(options.onMotionStart).mock.calls).toHaveLength(1)
  // At this slow response the sheet wouldn't arrive during the test, so the animation is ended by
  // hand.
  sheet.getAnimations()[0]!.finish()
  await soon(() => reports).toEqual(['snap low imperative', 'rest low'])
  expect(getComputedStyle(sheet).translate).toBe(`0px ${SIZE - 200}px`)

  driver.close()
  sheet.getAnimations()[0]!.finish()
  await soon(() => reports.at(-1)).toBe('rest null')
  expect(getComputedStyle(sheet).translate).toBe(`0px ${SIZE}px`)
  // The caller asked for this closing, so it isn't reported back as a swipe.
  expect(reports).not.toContain('dismiss')
})

it.each(['touch', 'mouse'] as const)('follows the %s and is flung to the next snap point', async (type) => {
  const { driver, reports, button, extent } = mount()
  driver.open('low', false)
  const finger = pointer(button, type)
  finger.down()
  // Of the 48 pixels, 8 are slop, so the sheet goes from 200 to 240. It is written in the next
  // animation frame, hence the wait.
  finger.move(-SLOP - 40)
  await soon(extent).toBe(240)
  finger.up()
  // The snap comes before the drop, because the driver runs the effects of an event before it
  // reports a change of dragging.
  await soon(() => reports).toEqual(['rest low', 'drag', 'snap high swipe', 'drop', 'rest high'])
})

it('can be dragged again after its owner refused a swipe', async () => {
  const { driver, reports, button, extent } = mount()
  driver.open('low', false)
  // Pulls down by 100 pixels in 50 milliseconds, which is fast enough to dismiss the sheet from
  // its lower snap point.
  const swipe = () => {
    const finger = pointer(button, 'touch')
    finger.down()
    finger.move(100)
    finger.up()
  }
  swipe()
  expect(reports.at(-2)).toBe('dismiss')
  // The sheet counts as closing until its owner answers, so this press isn't accepted and the
  // number of dismissals stays at one.
  swipe()
  expect(reports.filter((report) => report === 'dismiss')).toHaveLength(1)

  driver.snapTo('low', 'imperative')
  await soon(() => reports.at(-1)).toBe('rest low')
  expect(extent()).toBe(200)
  swipe()
  expect(reports.filter((report) => report === 'dismiss')).toHaveLength(2)
  // Unlike a swipe, a closing by call can't be taken back by `snapTo`, so the sheet still ends up
  // closed.
  driver.close()
  driver.snapTo('low', 'imperative')
  await soon(() => reports.at(-1)).toBe('rest null')
})

it('settles by its position alone when the touch is cancelled or has rested', async () => {
  const { driver, reports, button } = mount()
  for (const end of ['cancel', 'rest'] as const) {
    driver.open('low', false)
    const finger = pointer(button, 'touch')
    finger.down()
    // Brings the sheet to 300, which is 100 from the lower point and 200 from the upper. Without
    // speed it returns to the lower one, and no snap is reported.
    finger.move(-SLOP - 100)
    if (end === 'cancel') finger.cancel()
    else finger.rest(300).up()
    await soon(() => reports).toEqual(['rest low', 'drag', 'drop', 'rest low'])
    reports.length = 0
  }
})

it('moves as it reports', () => {
  const { driver, sheet, options } = mount({ response: SLOW })
  driver.open('low', false)
  driver.snapTo('high', 'imperative')
  // The first motion is that of `snapTo`, since opening without animation reports none.
  const { extentAt } = vi.mocked(options.onMotion).mock.calls[0]![0]
  const [animation] = sheet.getAnimations()
  animation!.pause()
  // Compares the translate drawn at a given time with the extent reported for it. They may differ
  // by less than a pixel.
  for (const time of [0, 500, 1500, 3000]) {
    animation!.currentTime = time
    const shown = SIZE - Number.parseFloat(getComputedStyle(sheet).translate.split(' ')[1]!)
    expect(Math.abs(shown - extentAt(time))).toBeLessThan(1)
  }
})

it('catches a settling sheet, which goes on when a control inside takes the press', async () => {
  const { driver, reports, button, extent } = mount({ response: SLOW })
  driver.open('low', false)
  driver.snapTo('high', 'imperative')
  const mouse = pointer(button, 'mouse')
  const down = mouse.down() as PointerEvent
  expect(reports).toEqual(['rest low', 'snap high imperative', 'drag'])
  // The press stops the sheet on its way from 200 to 500.
  expect(extent()).toBeLessThan(499)

  // The browser throws when asked to capture a pointer that isn't active, which a made-up one need
  // not be.
  vi.spyOn(button, 'setPointerCapture').mockReturnValue()
  cleanUps.push(bindDrag(button, down, {}))
  mouse.move(60)
  expect(reports.slice(3)).toEqual(['drop'])
  // The style already holds the end of the motion while the animation still plays, so this reads
  // 500 although the sheet is moving.
  expect(extent()).toBe(500)
  expect(driver.isMoving()).toBe(true)
})

it('leaves a touch to the control that follows it', () => {
  const { driver, button, reports } = mount()
  driver.open('low', false)
  vi.spyOn(button, 'setPointerCapture').mockReturnValue()
  button.addEventListener('pointerdown', (event) => cleanUps.push(bindDrag(button, event, {})))
  const finger = pointer(button, 'touch')
  finger.down()
  // The control took the press on its way down, so the sheet neither blocks the browser nor
  // reports a drag.
  expect(finger.move(-100).defaultPrevented).toBe(false)
  expect(reports).toEqual(['rest low'])
})

it('keeps the browser from scrolling only when the sheet will follow the finger', () => {
  const { driver, button, list } = mount()
  const isPrevented = (target: Element, y: number, x = 0) => {
    driver.open('high', false)
    const finger = pointer(target, 'touch')
    finger.down()
    // One move of a few pixels stays below the slop, so the driver must decide before a drag has
    // begun.
    const { defaultPrevented } = finger.move(y, 1, x)
    finger.cancel()
    return defaultPrevented
  }
  expect(isPrevented(button, 3)).toBe(true)
  // Five pixels across outweigh three down, so the move isn't along the axis of the sheet.
  expect(isPrevented(button, 3, 5)).toBe(false)
  expect(isPrevented(list, 3)).toBe(true)
  // At the highest snap point a push up belongs to the list. A pull down goes to the sheet while
  // the list is at its top, but scrolls the list back once it stands at 50.
  expect(isPrevented(list, -3)).toBe(false)
  list.scrollTop = 50
  expect(isPrevented(list, 3)).toBe(false)
})

it('scrolls the list by the rest of a push, and lets it coast', async () => {
  const { driver, reports, list, extent } = mount()
  driver.open('low', false)
  const finger = pointer(list, 'touch')
  finger.down()
  // After 8 pixels of slop, 340 remain. The sheet takes 300 to get from 200 to 500, and the list
  // scrolls by the other 40.
  finger.move(-SLOP - 340, 10)
  await soon(() => [extent(), list.scrollTop]).toEqual([500, 40])
  finger.up()
  expect(reports).toEqual(['rest low', 'drag', 'snap high swipe', 'drop'])
  await soon(() => list.scrollTop).toBe(700)
})

it('swallows the click after a drag, but not after a press', () => {
  const { driver, button } = mount()
  const onClick = vi.fn()
  button.addEventListener('click', onClick)
  driver.open('low', false)
  const mouse = pointer(button, 'mouse')
  mouse.down()
  mouse.up()
  // Stands in for the click that a browser sends after the release.
  button.click()
  expect(onClick).toHaveBeenCalledOnce()
  mouse.down()
  mouse.move(-50)
  mouse.up()
  button.click()
  // Still the one call from before the drag.
  expect(onClick).toHaveBeenCalledOnce()
})

it('keeps to its snap point when the layout changes, also during a press', async () => {
  const { driver, config, reports, button, extent } = mount()
  // Keeps as many points as there are extents, so a single number leaves only `low`.
  const resize = (extents: number[], immediate = false) => {
    config.snapPoints = extents.map((extent, i) => ({ id: ['low', 'high'][i]!, extent }))
    driver.relayout(immediate, 'low')
  }
  driver.open('high', false)
  resize([200, 500.3])
  // A change of 0.3 is taken over at once, with no animation and no second report.
  expect([extent(), reports.length]).toEqual([500.3, 1])
  resize([200, 450])
  // A change of 50 is animated and ends in another rest, but the id is the same, so no snap is
  // reported.
  await soon(() => reports).toEqual(['rest high', 'rest high'])
  expect(extent()).toBe(450)

  const finger = pointer(button, 'touch')
  finger.down()
  resize([250])
  // The point the sheet stood at is gone, yet it must not move under the finger. It goes to the
  // fallback after the release.
  expect(extent()).toBe(450)
  finger.up()
  await soon(() => reports.slice(2)).toEqual(['snap low content-resize', 'rest low'])
  expect(extent()).toBe(250)
})

it('comes from any side', async () => {
  // An extent of 200 leaves 400 of the 600 pixels outside the edge. Top and left count as
  // negative.
  for (const [side, translate] of [
    ['top', '0px -400px'],
    ['left', '-400px'],
    ['right', '400px'],
  ] as const) {
    const { driver, sheet } = mount({ side })
    driver.open('low', false)
    expect(getComputedStyle(sheet).translate).toBe(translate)
  }
})

it('dips on a nudge, and fades in place when the user prefers reduced motion', async () => {
  const { driver, sheet, reports } = mount()
  driver.open('low', false)
  driver.nudge()
  const [dip] = sheet.getAnimations()
  // A way there and back needs more than a start and an end.
  expect((dip!.effect as KeyframeEffect).getKeyframes().length).toBeGreaterThan(2)
  await soon(() => reports).toEqual(['rest low', 'rest low'])

  // The driver asks for this preference at the start of each motion, so it can change after the
  // sheet was opened.
  vi.spyOn(globalThis, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList)
  driver.close()
  // The sheet fades where it stands, and moves out to 600 only when the fade is over.
  expect(sheet.style.translate).toBe('0px 400px')
  expect(sheet.getAnimations()).toHaveLength(1)
  await soon(() => reports.at(-1)).toBe('rest null')
  expect(sheet.style.translate).toBe('0px 600px')
  expect(sheet.getAnimations()).toHaveLength(0)
})

it("shares a finger's moves with the browser's own scrolling", async () => {
  const { driver, reports, button, list, extent } = mount({ response: SLOW })
  driver.open('high', false)
  async function drag(el: Element, distance: number) {
    // The protocol counts from the corner of the outer page, while the test runs in a frame that
    // may be scaled, so the points are converted.
    const frame = window.frameElement!.getBoundingClientRect()
    const scale = frame.width / innerWidth
    const { left, top } = el.getBoundingClientRect()
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', moved = 0) => {
      const point = { x: frame.left + (left + 10) * scale, y: frame.top + (top + 10 + moved) * scale }
      return cdp().send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [point] })
    }
    await touch('touchStart')
    for (let i = 1; i <= 10; i += 1) await touch('touchMove', (distance * i) / 10)
    // The finger stays down until the caller lets go, so that a test can look at the sheet in
    // between.
    return () => touch('touchEnd')
  }
  // Listens before the drag starts, or the event could be missed.
  const scrolled = new Promise((resolve) => list.addEventListener('scrollend', resolve, { once: true }))
  await (await drag(list, -100))()
  await scrolled
  expect(list.scrollTop).toBeGreaterThan(20)
  expect(reports).toEqual(['rest high'])

  list.scrollTop = 30
  // The list uses up its 30 pixels first, then the sheet follows the same finger.
  const releaseList = await drag(list, 150)
  await soon(extent).toBeLessThan(480)
  expect(list.scrollTop).toBe(0)
  await releaseList()
  await soon(() => reports).toContain('drop')

  driver.open('high', false)
  // Drops the rest that `open` has just reported.
  reports.length = 0
  const release = await drag(button, 120)
  await soon(extent).toBeLessThan(400)
  expect(reports).toEqual(['drag'])
  await release()
  await soon(() => reports.length).toBeGreaterThan(1)
})
