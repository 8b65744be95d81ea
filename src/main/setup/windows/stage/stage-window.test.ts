/*
 * Runs the stage on a fake desktop and drives it as its page would, through the preload client and
 * the registered stage messages. The tests read the results from the fake window's bounds and
 * click-through, from the dock flag and from the recorded calls. They cover the change between
 * full display and window, dragging, unplugged displays, and what the page of a closed stage may
 * still do. The last one tests the notch seat on its own, without a stage.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createJarnStage } from '../../../../preload/jarn-stage.ts'
import { fakeDesktop, laptop } from '../../../surfaces/desktop.testing.ts'
import { registerStageOps } from '../../stage-ops.ts'
import { createSetupState } from '../../state.ts'
import { createNotchSeat } from './notch-seat.ts'
import { stageCardRect } from './placement.ts'
import { createStage } from './stage-window.ts'

beforeEach(() => {
  // A closed stage destroys its window only after a delay, so the tests move the clock themselves.
  // The function returned below runs after each test and brings the real timers back.
  vi.useFakeTimers()
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  return () => vi.useRealTimers()
})

const external = {
  ...laptop,
  id: 2,
  builtIn: false,
  bounds: { x: 1440, y: 0, width: 1920, height: 1080 },
  workArea: { x: 1440, y: 25, width: 1920, height: 1055 },
}

function setUp() {
  // The external display comes first, so taking simply the first of the list would open the stage
  // on the wrong one.
  const desktop = fakeDesktop([external, laptop])
  const { platform } = desktop
  const dock = { visible: false }
  const onGone = vi.fn()
  const stage = createStage({
    platform: {
      ...platform,
      application: {
        ...platform.application,
        focus() {},
        dockIcon: {
          isVisible: () => dock.visible,
          show: async () => void Object.assign(dock, { visible: true }),
          hide: () => void Object.assign(dock, { visible: false }),
        },
      },
    },
    hardenPageContents() {},
    registerStealthWindow() {},
    getCharacterWindow: () => null,
    // With false, closing takes the path with the fade, and a window that goes by itself is
    // reported through onGone.
    isAppShuttingDown: () => false,
    isFrontTaken: () => false,
    onGone,
  })
  const { progress } = createSetupState({ get: () => undefined, set: () => ({ ok: true }) })
  const notches: unknown[] = []
  const tourStops: unknown[] = []
  const relaunch = vi.fn()
  registerStageOps({
    messages: platform.messages,
    progress,
    stage,
    notch: { show: ({ mode }) => void notches.push(mode) },
    relaunch,
    setTourDemo() {},
    // The push returns the new length, which is at least 1, so a stop that gets this far answers
    // true.
    tourTo: async (target) => tourStops.push(target) > 0,
  })
  function open() {
    stage.openStage()
    const opened = desktop.windows.at(-1)!
    return { ...opened, page: createJarnStage(opened.client) }
  }
  return { desktop, dock, stage, open, onGone, notches, tourStops, relaunch }
}

test('covers the display with the notch, and becomes a window of the size of the card', async () => {
  const { open, desktop, dock } = setUp()
  const { window, page, facts } = open()
  expect([window.bounds(), facts.clickThrough]).toEqual([laptop.bounds, true])
  await page.setWindowed(true)
  const card = stageCardRect(laptop.bounds)
  expect([window.bounds(), facts.clickThrough, dock.visible]).toEqual([card, false, true])
  // A windowed stage keeps taking the mouse even when its page asks to let clicks through.
  page.setInteractive(false)
  expect(facts.clickThrough).toBe(false)

  // Without a start there is no drag to continue, so this move changes nothing.
  page.drag('move')
  expect(window.bounds()).toEqual(card)
  page.drag('start')
  // The pointer goes 40 left and far beyond the top. The window follows by 40, but its y stops at
  // the top of the work area.
  desktop.pointer = { x: desktop.pointer.x - 40, y: desktop.pointer.y - 5000 }
  page.drag('move')
  const moved = { ...card, x: card.x - 40, y: laptop.workArea.y }
  expect(window.bounds()).toEqual(moved)
  await page.setWindowed(false)
  expect([window.bounds(), facts.clickThrough, dock.visible]).toEqual([laptop.bounds, true, false])
})

test('goes to a display that is left when its own is unplugged', async () => {
  const { open, desktop } = setUp()
  const { window, page } = open()
  // The stage's display is no longer listed, so it picks another and remembers that one as its
  // own.
  desktop.setDisplays([external])
  expect(window.bounds()).toEqual(external.bounds)
  expect(await page.origin()).toEqual(external.bounds)
  await page.setWindowed(true)
  // A windowed stage keeps its size here and is only pushed back onto the work area. Coming from
  // the right, it ends at the right edge.
  desktop.setDisplays([laptop])
  expect(window.bounds()).toMatchObject({ x: laptop.bounds.width - window.bounds().width })
})

test('a stage that fades out neither comes back nor disturbs the next one', async () => {
  const { open, stage, onGone, notches } = setUp()
  const first = open()
  stage.closeStage()
  expect(stage.getStageWindow()).toBeNull()
  const second = open()
  expect(second.window).not.toBe(first.window)
  // The first page still runs while its window waits to be destroyed, so its messages have to be
  // refused by their sender.
  first.page.notch('clear')
  expect(await first.page.setLevel('low')).toEqual({ ok: false })
  second.page.notch('rest')
  // This is well past the 400 ms after which the closed window is destroyed.
  await vi.advanceTimersByTimeAsync(5000)
  expect([first.window.isDestroyed(), second.window.isDestroyed()]).toEqual([true, false])
  expect(notches).toEqual(['rest'])
  expect(onGone).not.toHaveBeenCalled()
  // Nobody asked this stage to close, so it is still the current one and its end is reported.
  second.window.destroy()
  expect(onGone).toHaveBeenCalledOnce()
})

test('a closed stage can end its tour, but can neither show a stop of it nor restart Jarn', async () => {
  const { open, stage, tourStops, relaunch } = setUp()
  const { page } = open()
  expect(await page.tour('connections')).toBe(true)
  stage.closeStage()
  expect(await page.tour('history')).toBe(false)
  // Ending the tour has to get through after the close, or the tour would stay open with no stage
  // to end it.
  await page.tour(null)
  expect(await page.relaunchForScreen('perms')).toEqual({ ok: false })
  await vi.advanceTimersByTimeAsync(1000)
  expect(tourStops).toEqual(['connections', null])
  expect(relaunch).not.toHaveBeenCalled()
})

test('the character leaves the notch at a press, or once the pointer clearly moves', async () => {
  const { desktop } = setUp()
  const seat = createNotchSeat(desktop.platform.screen)
  const release = vi.fn()
  seat.holdJarnInNotchUntilFirstPress(release)
  desktop.pointer = { x: 0, y: 0 }
  await vi.advanceTimersByTimeAsync(1000)
  expect(release).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(5000)
  expect(release).toHaveBeenCalledOnce()
  seat.holdJarnInNotchUntilFirstPress(release)
  seat.takeNotchSeatRelease('a press')
  // This hold gets a press and then a pointer move, yet the total of two leaves it a single
  // release.
  desktop.pointer = { x: 900, y: 0 }
  await vi.advanceTimersByTimeAsync(5000)
  expect(release).toHaveBeenCalledTimes(2)
})
