/*
 * Runs the banner module on fake windows and checks when it creates, places, shows and closes
 * them. The tests fire window and page events by hand, so they decide when a page has loaded, is
 * ready to show or has crashed.
 */
import { expect, test, vi } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { createJarnUpdate } from '../../preload/jarn-update.ts'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { createUpdateBanner } from './banner-window.ts'

/**
 * Returns the banner with a list of the windows it made, in order of creation. The length of that
 * list tells whether a window was reused or replaced.
 */
function createBanner(quitting = false) {
  const made: ReturnType<typeof makeWindow>[] = []
  function makeWindow() {
    const fake = fakeWindow()
    // Keeps one listener per event. Emitting an event that the banner didn't listen for throws and
    // fails the test.
    const pageEvents = new Map<string, () => void>()
    const setBounds = vi.fn()
    Object.assign(fake.window.page, {
      on: (event: string, listener: () => void) => void pageEvents.set(event, listener),
    })
    Object.assign(fake.window, {
      setBounds,
      setAlwaysOnTop: vi.fn(),
      setVisibleOnAllWorkspaces: vi.fn(),
      // Resolves at once without firing loaded, which the tests emit themselves.
      load: async () => {},
    })
    return { ...fake, setBounds, emitPage: (event: string) => pageEvents.get(event)!() }
  }
  const banner = createUpdateBanner({
    platform: {
      application: { packaged: true } as never,
      os: { name: 'darwin' } as never,
      screen: {
        pointer: () => ({ x: 1500, y: 10 }),
        // The pointer at x 1500 selects the second display, which starts at 1001. Any other point
        // gives a display of 1 by 1, so a wrong lookup shows in the bounds.
        displayNearest: ({ x }: { x: number }) => ({
          workArea:
            x > 1000 ? { x: 1001, y: 25, width: 800, height: 600 } : { x: 0, y: 0, width: 1, height: 1 },
        }),
      } as never,
      windows: {
        create: () => {
          made.push(makeWindow())
          return made.at(-1)!.window
        },
        pageAddress: (file: string) => file,
      } as never,
    },
    hardenPageContents: () => {},
    shutdown: { isAppShuttingDown: () => quitting },
  })
  return { banner, made }
}

test('shows the banner on the pointer’s display, without taking focus', () => {
  const { banner, made } = createBanner()
  banner.showBanner()
  banner.showBanner()
  const { window, emit, setBounds } = made[0]!
  // The second call finds the first window and makes no other. Nothing is visible until the page
  // is ready.
  expect([made.length, window.isVisible()]).toEqual([1, false])
  emit('ready-to-show')
  const { x, y, width } = setBounds.mock.lastCall![0]
  // The middle of the display is 1001 + 800 / 2 = 1401. The window is 580 wide, so its x is 1111.
  expect(x + width / 2).toBe(1401)
  expect(y).toBeGreaterThanOrEqual(25)
  // The window is visible although show, which would take the focus, was not called.
  expect([window.isVisible(), vi.mocked(window.show).mock.calls.length]).toEqual([true, 0])
})

test('does not block a quit with a banner', () => {
  const { banner, made } = createBanner(true)
  banner.showBanner()
  expect(made).toEqual([])
})

// The rounds end with a hidden banner, a crashed page and nothing, so the second and third must
// start with a new window.
test('sends each new page the current state, then every change', () => {
  const { banner, made } = createBanner()
  // Sent before there is a window, so the first page can know of it only if the banner remembers
  // the state.
  banner.broadcast({ phase: 'downloaded', backgroundWork: false })
  for (const end of [banner.hideBanner, () => made[1]!.emitPage('process-gone'), () => {}]) {
    banner.showBanner()
    const { endpoint, emitPage } = made.at(-1)!
    const heard: string[] = []
    createJarnUpdate(createIpcClient(endpoint)).onState(({ phase }) => heard.push(phase))
    emitPage('loaded')
    banner.broadcast({ phase: 'error', failure: 'apply', backgroundWork: false })
    // The first page starts with downloaded. Later pages start with the error that was broadcast
    // in the round before.
    expect(heard).toEqual([made.length === 1 ? 'downloaded' : 'error', 'error'])
    end()
  }
  expect(made).toHaveLength(3)
})

test('closes a banner with nothing to show, and creates a new window for the next', () => {
  const { banner, made } = createBanner()
  // An error without a failure has nothing to offer the user and closes the banner just as idle
  // does.
  for (const state of [{ phase: 'idle' }, { phase: 'error' }] as const) {
    banner.broadcast({ phase: 'downloading', backgroundWork: false })
    banner.showBanner()
    banner.broadcast({ ...state, backgroundWork: false })
    expect(made.at(-1)!.window.isDestroyed()).toBe(true)
  }
  expect(made).toHaveLength(2)
})
