/*
 * Runs the real island, its message handlers and the preload bridges against a fake desktop, with
 * stubs for the outside services. Each window that the island requests adds a page whose bridge
 * logs events and merges updates into `mirror`, so a test sees what a page would receive. Tests
 * steer the stubs through the mutable `world`, which is read at the time of each call, and move
 * time forward with `wait`.
 */
import { onTestFinished, vi } from 'vitest'
import type { Display, Point } from '../../../platform/screen.ts'
import { islandMembers } from '../../../preload/island.ts'
import { createJarnIsland } from '../../../preload/jarn-island.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import type { PageName } from '../../ipc/own-pages.ts'
import { fakeDesktop } from '../desktop.testing.ts'
import { createHandOver } from './hand-over.ts'
import { createIsland } from './island.ts'
import { registerIslandOps } from './ops.ts'

/**
 * The async variant also runs promise callbacks, so `wait(0)` flushes pending work without moving
 * the clock.
 */
export const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** Starts an island on a fake desktop and a fake clock, with a character page beside it. */
export function islandForTests(displays?: Display[]) {
  // Comes before anything is built, so that the island's timers and times belong to the fake
  // clock.
  vi.useFakeTimers({ now: new Date('2026-01-01T12:00:00Z') })
  const desktop = fakeDesktop(displays)
  const { platform } = desktop
  const world = {
    fileDialogAt: 0,
    synthInput: false,
    setupOnScreen: false,
    debug: false,
    untouched: true as boolean | Promise<boolean>,
    activeAt: 0,
  }
  const clickWatchers = new Set<(point: Point) => void>()

  function openWindow(name: PageName) {
    platform.windows.create({
      width: 1,
      height: 1,
      show: false,
      focusable: false,
      page: { name, bootArguments: [] },
    })
    return desktop.windows.at(-1)!
  }

  function openIslandPage(crash: () => void) {
    const opened = openWindow('island')
    const bridge = createJarnIsland(opened.client)
    const events: string[] = []
    const mirror: IslandState = {}
    bridge.onUpdate((patch) => Object.assign(mirror, patch))
    bridge.onOpened(() => events.push('opened'))
    bridge.onShown(() => events.push('shown'))
    bridge.onSlim(() => events.push('slim'))
    bridge.onExpand(() => events.push('expand'))
    bridge.onLeaving((leaving, keep) => events.push(leaving ? `leaving keep=${keep}` : 'left'))
    // The page draws its entry pose at once.
    opened.facts.scriptResult = true
    return { ...opened, bridge, events, mirror, crash }
  }

  const character = openWindow('character')
  const pages: ReturnType<typeof openIslandPage>[] = []
  const island = createIsland({
    platform,
    // Runs again after a rebuild, so `pages` can hold several and `page()` gives the newest.
    // Calling a page's `crash` rebuilds the island only while that page's window is the current
    // one.
    createWindow(onRendererGone) {
      pages.push(openIslandPage(onRendererGone))
      return pages.at(-1)!.window
    },
    fileDialogAt: () => world.fileDialogAt,
    watchClicks(onClick) {
      clickWatchers.add(onClick)
      return () => clickWatchers.delete(onClick)
    },
    isAppShuttingDown: () => false,
    isDebugRun: () => world.debug,
    synthInputHot: () => world.synthInput,
    // The value is read when the island asks, not when the watch starts. A promise lets a test
    // hold the answer back.
    watchUntouched: () => async () => world.untouched,
    isPressingSince: async (time) => world.activeAt > time,
    setupDisplay: () => null,
    setupWindowOnScreen: () => world.setupOnScreen,
    onContent() {},
  })
  registerIslandOps({
    settleHold() {},
    onNotchClose() {},
    messages: platform.messages,
    island,
    handOver: createHandOver({
      getCharacterWindow: () => character.window,
      releaseKeyboard: () => island.nudgeFocus(false),
    }),
    getCharacterWindow: () => character.window,
    captureBackdrop: async () => null,
    pickAndReadFiles: async () => [],
  })
  const stop = island.start()
  // Stops the island first, while the clock that its timers were set on is still installed.
  onTestFinished(() => {
    stop()
    vi.useRealTimers()
  })

  const page = () => pages.at(-1)!

  /** Shows the island, lets its page load, and forgets the events so far. */
  async function shown() {
    island.showIsland()
    page().bridge.listening()
    await wait(0)
    // Emptied in place, because the bridge callbacks keep pushing into this same array.
    page().events.length = 0
    return page()
  }

  return {
    island,
    desktop,
    world,
    page,
    shown,
    openWindow,
    clickWatchers,
    character: { ...character, jarn: islandMembers(character.client) },
    async hidden() {
      await shown()
      island.hideIsland()
      await wait(1000)
      page().events.length = 0
      return page()
    },
    click(point: Point) {
      for (const onClick of clickWatchers) onClick(point)
    },
  }
}
