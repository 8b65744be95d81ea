/*
 * Runs the surface views of one worker against stubs for windows, tools and the split screen. The
 * stubs share one state object: showing or placing something sets the front application, and the
 * tool stub starts and stops a pretended Simulator. Tests choose the starting point through the
 * setting, then read the notes, the tile and the recorded windows and scripts. Time is simulated,
 * so waits pass without delay.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { WindowOptions } from '../../../../platform/windows.ts'
import type { CrewFocusReport } from '../../../../shared/crews/focus-report.ts'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import type { SplitScreen } from '../../contract/screen.ts'
import type { CrewWorkerContext } from '../../contract/worker-context.ts'
import { createCrewSurfaceViews } from './surface-views.ts'
import { terminalViewText } from './terminal-text.ts'

const DEVICE = '5F1B7C0E-3A52-4E8B-9C4D-0123456789AB'
const RECT = { x: 960, y: 25, w: 480, h: 438 }

// Polling and timeouts would otherwise take real seconds. A test that depends on a wait has to
// advance the clock itself.
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

// The first case has a progress line that rewrites itself, of which the last state remains. The
// second drops a window title, colours and a link's address but keeps the link's text. The third
// keeps tabs and blank lines while the bell and delete characters go.
it.each([
  ['10%\r 50%\r100%\r\ndone', '100%\ndone'],
  [
    '\x1b]0;user@mac: ~/a b\x07\x1b[32mok\x1b[0m\x1b[2K\n\x1b]8;;https://a.b\x1b\\link\x1b]8;;\x1b\\',
    'ok\nlink',
  ],
  ['left\r\n\r\n\tright\x07\x7f', 'left\n\n\tright'],
])('shows the output %j as text', (output, text) => {
  expect(terminalViewText(output, (plain) => plain)).toBe(text)
})

interface Setting {
  /** What the worker's tile holds already; null without a split screen. */
  held?: 'browser-window' | null
  /** The application that comes to the front when something is shown. */
  taken?: string
  isSimulatorRunning?: boolean
}

/**
 * The default for `taken` equals the application already in front, so by default showing something
 * changes no focus.
 */
function viewsFor({ held, taken = 'Notes', isSimulatorRunning = false }: Setting = {}) {
  const state = { front: 'Notes', tile: held as string | null | undefined, isRunning: isSimulatorRunning }
  const simulators: DesktopWindow[] = []
  const scripts: string[] = []
  const windows: WindowOptions[] = []
  // Windows that are open now, whereas `windows` keeps the options of each one ever created.
  // Together they tell a reused window from a new one.
  const opened = new Set<object>()
  const window = (title: string): DesktopWindow => ({
    app: 'Simulator',
    pid: 90,
    id: simulators.length + 1,
    title,
    display: 1,
    z: 0,
    onScreen: true,
    x: 0,
    y: 0,
    w: 400,
    h: 800,
  })
  // A split screen with a single tile: a claim succeeds while `state.tile` is empty, and whatever
  // `held` put there blocks it.
  const layout: SplitScreen = {
    claimTile(_worker, kind) {
      if (state.tile) return undefined
      state.tile = kind
      return { displayId: 1, rect: RECT, kind }
    },
    tileRect: () => (state.tile ? RECT : undefined),
    async placeWindow() {
      // Placing a window is a moment at which focus can be lost, so this sets the front
      // application and reports the loss in `stoleFocus` as well.
      state.front = taken
      return { ok: true, applied: RECT, stoleFocus: taken !== 'Notes' }
    },
    releaseTile() {
      state.tile = undefined
    },
    end: async () => ({ restored: false }),
  }
  const create = createCrewSurfaceViews({
    platform: {
      application: { packaged: true },
      windows: {
        pageAddress: (file: string) => file,
        create(options: WindowOptions) {
          windows.push(options)
          // Scripts are recorded and not run, so the tests compare the exact text sent to the
          // page.
          const page = { name: options.page.name, run: async (script: string) => void scripts.push(script) }
          const made = {
            page,
            load: async () => {},
            isDestroyed: () => !opened.has(made),
            destroy: () => opened.delete(made),
            showInactive() {
              state.front = taken
            },
            setBounds: () => {},
            setClickThrough: () => {},
          }
          opened.add(made)
          return made
        },
      },
    } as never,
    surfaces: { hardenPageContents: () => {}, registerStealthWindow: () => {} },
    redact: (text) => text.replace('hunter2', '***'),
    apps: {
      getFrontmostAppInfo: async () => ({ name: state.front, bundle: '', appKey: '' }),
      isJarnApp: (name) => name === 'Jarn',
    },
    windows: {
      listWindows: async () => ({
        ok: true,
        windows: simulators,
        caps: { platform: 'darwin', supported: true, axTrusted: true, titles: true },
      }),
    },
    os: {
      async run(tool, args) {
        // Starting the application makes its window appear at once, so the first look finds it and
        // no clock has to be advanced.
        if (tool === '/usr/bin/open') {
          state.isRunning = true
          simulators.push(window('iPhone 15 – iOS 17.2'))
        }
        if (tool === '/bin/kill') state.isRunning = false
        const devices = { 'iOS-17-2': [{ udid: DEVICE, name: 'iPhone 15' }] }
        // Built on each call, so the process list follows `isRunning`: "90" while it runs and
        // nothing after the kill.
        const outputs: Record<string, string> = {
          '/usr/bin/pgrep': state.isRunning ? '90\n' : '',
          '/usr/bin/xcrun': JSON.stringify({ devices }),
        }
        return { code: 0, stdout: outputs[tool] ?? '', stderr: '', args } as never
      },
    },
  })
  const context = {
    link: { workerId: 'qa', label: 'QA' },
    holder: { taskId: 'task' },
    ...(held !== null && { layout }),
    watch: { noteAction: () => {}, report: () => ({ events: [] }) as unknown as CrewFocusReport },
  } as unknown as CrewWorkerContext
  return { views: create(context), state, windows, scripts, opened, simulators, window }
}

describe('a terminal', () => {
  it('is mirrored in the tile, the newest in place of the one before', async () => {
    const { views, windows, scripts, opened, state } = viewsFor()
    await views.terminalStarted({ title: 'npm test' }, () => 'password hunter2')
    expect(windows).toMatchObject([{ focusable: false, x: RECT.x, width: RECT.w }])
    // The heading joins the worker's label and the title, and the text has passed through
    // `redact`, which turned "hunter2" into "***".
    expect(scripts).toEqual(['__jarnHead("QA · npm test (read-only)");__jarnTail("password ***")'])
    await views.terminalStarted({ title: 'npm start' }, () => 'ready')
    // Two seconds pass with unchanged output. The single script expected afterwards shows that
    // nothing was sent again.
    await vi.advanceTimersByTimeAsync(2000)
    expect(scripts.slice(1)).toEqual(['__jarnHead("QA · npm start (read-only)");__jarnTail("ready")'])
    await views.close()
    // One window was created for both terminals, and closing the views destroyed it and freed the
    // tile.
    expect([opened.size, state.tile, windows.length]).toEqual([0, undefined, 1])
  })

  it('is given up for good when its view takes the focus', async () => {
    // The view is a window of Jarn, so losing the focus to it means that Jarn comes to the front.
    const { views, opened, state, windows } = viewsFor({ taken: 'Jarn' })
    await views.terminalStarted({ title: 'npm test' }, () => '')
    expect(views.notShown).toEqual(['The terminal view took focus, so the terminal runs unshown.'])
    expect([opened.size, state.tile]).toEqual([0, undefined])
    // The second start must not open another window, even though the tile is free again.
    await views.terminalStarted({ title: 'npm test' }, () => '')
    expect(windows).toHaveLength(1)
  })

  it.each([
    [null, 'No split-screen region for this crew, so the terminal runs unshown.'],
    ['browser-window', "This worker's tile already shows its browser window, so the terminal runs unshown."],
  ] as const)('is not shown when the tile is %s', async (held, line) => {
    const { views } = viewsFor({ held })
    // Started twice on purpose: the reason may appear in the notes just once.
    await views.terminalStarted({ title: 'npm test' }, () => '')
    await views.terminalStarted({ title: 'npm test' }, () => '')
    expect(views.notShown).toEqual([line])
  })
})

describe('the simulated iPhone', () => {
  it('is put into the tile, and its application ends with the views', async () => {
    const { views, state } = viewsFor()
    await views.simulatorStarted(DEVICE)
    expect([state.tile, views.notShown]).toEqual(['simulator-window', []])
    // The simulator holds the worker's one tile, so the terminal is refused with a note that names
    // what is there.
    await views.terminalStarted({ title: 'npm start' }, () => '')
    expect(views.notShown).toEqual([
      "This worker's tile already shows its simulator, so the terminal runs unshown.",
    ])
    await views.close()
    // The application was started by the views and its one window bears the device's name, so
    // closing may end it.
    expect([state.tile, state.isRunning]).toEqual([undefined, false])
  })

  it('leaves the application open that shows another device', async () => {
    const { views, state, simulators, window } = viewsFor()
    await views.simulatorStarted(DEVICE)
    // This title does not contain "iPhone 15", so it counts as another device's window and the
    // application has to survive.
    simulators.push(window('iPad Air'))
    await views.close()
    expect(state.isRunning).toBe(true)
  })

  it('is not shown again once it has come to the front', async () => {
    // Simulator comes to the front when its window is placed, after the tile was claimed. The tile
    // therefore has to be released again.
    const { views, state } = viewsFor({ taken: 'Simulator' })
    await views.simulatorStarted(DEVICE)
    expect([state.tile, views.notShown]).toEqual([
      undefined,
      [
        'Simulator came to the front when it was shown, so the iPhone runs unshown for the rest of this crew.',
      ],
    ])
  })

  it('is given up when its window does not appear', async () => {
    // The application already runs but has no window, so it is not started and the list stays
    // empty throughout.
    const { views } = viewsFor({ isSimulatorRunning: true })
    // Not awaited yet, because the wait inside ends only when the clock is advanced. The 16
    // seconds below exceed its limit of 15.
    const shown = views.simulatorStarted(DEVICE)
    await vi.advanceTimersByTimeAsync(16_000)
    await shown
    expect(views.notShown).toEqual([
      "The task device's Simulator window did not appear, so the iPhone runs unshown.",
    ])
  })
})
