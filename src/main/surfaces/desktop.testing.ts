/*
 * Stands in for the platform in tests: one display by default, a pointer, an idle time and windows
 * held in memory. Tests write to the desktop object, and the platform functions read it at each
 * call, so a change counts from the next read. All pages share one message link, through which
 * each window's client talks to handlers registered on the platform's messages. Window methods
 * change local state and emit events at once, within the call.
 */
import { vi } from 'vitest'
import { createEvents } from '../../platform/chromium/events.ts'
import type { PageEndpoint } from '../../platform/page-endpoint.ts'
import { pageAddress } from '../../platform/page-scheme.ts'
import type { Platform } from '../../platform/platform.ts'
import type { Display, Rectangle } from '../../platform/screen.ts'
import type { AppWindow, WindowEvents, WindowOptions } from '../../platform/windows.ts'
import { createIpcClient } from '../../preload/client.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import type { PageName } from '../ipc/own-pages.ts'

/**
 * The work area runs from y = 38 to 828 and is shorter than the display at both ends, so placement
 * by the wrong rectangle shows in a test.
 */
export const laptop: Display = {
  id: 1,
  bounds: { x: 0, y: 0, width: 1440, height: 900 },
  workArea: { x: 0, y: 38, width: 1440, height: 790 },
  scaleFactor: 2,
  builtIn: true,
  label: 'Built-in Display',
}

/** For tests: displays, a pointer, and windows whose pages speak to the main process. */
export function fakeDesktop(displays: Display[] = [laptop]) {
  const link = createMessageLink()
  const screenEvents = createEvents<{ 'displays-changed': () => void }>()
  const desktop = {
    displays,
    pointer: { x: 700, y: 400 },
    idleSeconds: 0,
    windows: [] as ReturnType<typeof createWindow>[],
  }

  // Gives the test more than the platform's caller sees: the window itself, plus its recorded
  // facts, a way to take its focus and the client of its page.
  function createWindow(options: WindowOptions) {
    const events = createEvents<WindowEvents>()
    const { page, endpoint } = link.connectPage(options.page.name as PageName, options.page.bootArguments)
    const facts = {
      clickThrough: false,
      focusable: options.focusable ?? true,
      focused: false,
      destroyed: false,
      /** What a script run in the page returns. */
      scriptResult: undefined as unknown,
    }
    let visible = options.show ?? true
    let bounds: Rectangle = {
      x: options.x ?? 0,
      y: options.y ?? 0,
      width: options.width,
      height: options.height,
    }
    // Asking for the state it already has emits nothing. Hiding drops the focus first, so blur
    // comes before hide.
    function setVisible(next: boolean) {
      if (visible === next) return
      visible = next
      if (!next) setFocused(false)
      events.emit(next ? 'show' : 'hide')
    }
    function setFocused(next: boolean) {
      if (facts.focused === next) return
      facts.focused = next
      events.emit(next ? 'focus' : 'blur')
    }
    const window = {
      page: Object.assign(page, {
        on: () => () => {},
        run: async () => facts.scriptResult,
        paint: async () => {},
      }),
      // Resolves at once, yet code that waits for it still runs in a later microtask, so a test
      // has to flush promises first.
      load: async () => {},
      isDestroyed: () => facts.destroyed,
      isVisible: () => visible && !facts.destroyed,
      showInactive: () => setVisible(true),
      hide: () => setVisible(false),
      show: () => setVisible(true),
      focus: vi.fn(() => setFocused(facts.focusable && visible)),
      isFocused: () => facts.focused,
      // The flag is set before the event, so a closed handler already sees the window as
      // destroyed. No blur or hide is emitted.
      destroy() {
        facts.destroyed = true
        events.emit('closed')
      },
      bounds: () => bounds,
      // Builds a new rectangle, so bounds that a test read earlier keep their old values for
      // comparison. The moved event follows each call, even for a mere change of size or none at
      // all.
      setBounds: (change: Partial<Rectangle>) => {
        bounds = { ...bounds, ...change }
        events.emit('moved')
      },
      setAlwaysOnTop() {},
      moveToTop() {},
      setResizable() {},
      setOpacity() {},
      setShadow() {},
      setVisibleOnAllWorkspaces() {},
      setContentProtection() {},
      setThrottleWhenHidden() {},
      setClickThrough(on: boolean) {
        facts.clickThrough = on
      },
      // A window that can't take focus loses what it has, with a blur event.
      setFocusable(on: boolean) {
        facts.focusable = on
        if (!on) setFocused(false)
      },
      on: events.on,
    } as unknown as AppWindow
    return { window, facts, blur: () => setFocused(false), client: createIpcClient(endpoint as PageEndpoint) }
  }

  // Compares x alone, so displays are told apart only side by side. The right edge is excluded: x
  // = 1440 lies outside the laptop, and a point outside every display gets the first one.
  const nearest = ({ x }: { x: number }) =>
    desktop.displays.find(({ bounds }) => x >= bounds.x && x < bounds.x + bounds.width) ??
    desktop.displays[0]!
  // The cast hides what is left out: a platform member that is not listed here is undefined at run
  // time.
  const platform = {
    application: { packaged: true },
    messages: link.messages,
    os: { name: 'darwin' },
    power: { idleSeconds: () => desktop.idleSeconds },
    screen: {
      displays: () => desktop.displays,
      primaryDisplay: () => desktop.displays[0],
      displayNearest: nearest,
      pointer: () => desktop.pointer,
      on: screenEvents.on,
    },
    windows: {
      create(options: WindowOptions) {
        const created = createWindow(options)
        // Kept in order of creation and never removed, so an index stays valid after a window is
        // destroyed. The platform's own list leaves destroyed windows out.
        desktop.windows.push(created)
        return created.window
      },
      all: () => desktop.windows.map(({ window }) => window).filter((window) => !window.isDestroyed()),
      pageAddress,
      fileAddress: (path: string) => `file://${path}`,
    },
  } as unknown as Platform
  // Extends the desktop object itself and returns it. With a copy, a pointer set by a test would
  // not reach the platform functions.
  return Object.assign(desktop, {
    platform,
    setDisplays(next: Display[]) {
      // Replaced before the event, so listeners that ask for the displays get the new ones.
      desktop.displays = next
      screenEvents.emit('displays-changed')
    },
  })
}
