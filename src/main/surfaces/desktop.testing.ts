import { vi } from 'vitest'
import { createEvents } from '../../platform/chromium/events.ts'
import type { PageEndpoint } from '../../platform/page-endpoint.ts'
import type { Platform } from '../../platform/platform.ts'
import type { Display, Rectangle } from '../../platform/screen.ts'
import type { AppWindow, WindowEvents, WindowOptions } from '../../platform/windows.ts'
import { createIpcClient } from '../../preload/client.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'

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
  const desktop = { displays, pointer: { x: 700, y: 400 }, windows: [] as ReturnType<typeof createWindow>[] }

  function createWindow(options: WindowOptions) {
    const events = createEvents<WindowEvents>()
    const { page, endpoint } = link.connectPage(options.page.bootArguments)
    const facts = { clickThrough: false, focusable: options.focusable ?? true, destroyed: false }
    let visible = options.show ?? true
    let bounds: Rectangle = { x: 0, y: 0, ...options }
    function setVisible(next: boolean) {
      if (visible === next) return
      visible = next
      events.emit(next ? 'show' : 'hide')
    }
    const window = {
      page: Object.assign(page, { on: () => () => {} }),
      load: async () => {},
      isDestroyed: () => facts.destroyed,
      isVisible: () => visible && !facts.destroyed,
      showInactive: () => setVisible(true),
      hide: () => setVisible(false),
      focus: vi.fn(),
      destroy() {
        facts.destroyed = true
        events.emit('closed')
      },
      bounds: () => bounds,
      setBounds: (change: Partial<Rectangle>) => {
        bounds = { ...bounds, ...change }
      },
      setAlwaysOnTop() {},
      setVisibleOnAllWorkspaces() {},
      setContentProtection() {},
      setClickThrough(on: boolean) {
        facts.clickThrough = on
      },
      setFocusable(on: boolean) {
        facts.focusable = on
      },
      on: events.on,
    } as unknown as AppWindow
    return { window, facts, client: createIpcClient(endpoint as PageEndpoint) }
  }

  const nearest = ({ x }: { x: number }) =>
    desktop.displays.find(({ bounds }) => x >= bounds.x && x < bounds.x + bounds.width) ??
    desktop.displays[0]!
  const platform = {
    application: { packaged: true },
    messages: link.messages,
    os: { name: 'darwin' },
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
        desktop.windows.push(created)
        return created.window
      },
      pageAddress: (file: string) => `file:///app/${file}`,
    },
  } as unknown as Platform
  return Object.assign(desktop, {
    platform,
    setDisplays(next: Display[]) {
      desktop.displays = next
      screenEvents.emit('displays-changed')
    },
  })
}
