/*
 * Builds the real window functions on a fake helper, screen and clock, so that tests can run them
 * without a desktop. The functions read the settings, clock and rows anew at each call, and the
 * caller gets these same objects back. A test can therefore change them between two calls and
 * check in the list of requests what the helper was asked.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import type { Display } from '../../../platform/screen.ts'
import type { HelperWindow } from '../../../shared/desktop/helper/commands.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { createDesktopWindows } from './desktop-windows.ts'

export type Row = Partial<HelperWindow>
type Answer = (args: string[]) => object | Promise<object>

/**
 * The work area leaves out the top 25 of the bounds: a display 982 high has 957 left.
 */
export const display = (id: number, x: number, width: number, height: number): Display => ({
  id,
  bounds: { x, y: 0, width, height },
  workArea: { x, y: 25, width, height: height - 25 },
  scaleFactor: 2,
  label: '',
  builtIn: id === 1,
})

/** A desktop with these windows and a fake helper that gives the test's answers and records its requests. */
export function windowsForTests(
  name: SystemName,
  rows: Row[],
  answers: Record<string, Answer> = {},
  displays = [display(1, 0, 1511, 982), display(2, 1511, 2560, 1440)],
) {
  const asked: string[] = []
  const settings = { axControl: true, screenCapture: true, setup: false, helper: '/jarn-ax' as string | null }
  const clock = { now: 0 }
  // The test's answers are spread last, so its own listwindows replaces this one.
  const known: Record<string, Answer> = {
    // Each row overrides the defaults. An empty second row becomes "Window 2" of Notes with id 2.
    listwindows: () => ({
      ok: true,
      titles: true,
      axTrusted: true,
      windows: rows.map((row, at) => ({
        app: 'Notes',
        pid: 7,
        id: at + 1,
        title: `Window ${at + 1}`,
        x: 0,
        y: 0,
        w: 500,
        h: 400,
        ...row,
      })),
    }),
    ...answers,
  }
  const runHelper: RunHelper = async (args) => {
    const [word = '', ...rest] = args
    asked.push(args.join(' '))
    // A command without an answer succeeds with a plain ok, so tests need to supply only the
    // answers they care about.
    return { stdout: JSON.stringify((await known[word]?.(rest)) ?? { ok: true }), stderr: '' }
  }
  const windows = createDesktopWindows({
    os: { name, run: async () => ({ code: 0, stdout: '', stderr: '' }) },
    runHelper,
    runHelperOnce: runHelper,
    screen: { displays: () => displays, primaryDisplay: () => displays[0]! },
    axBinaryPath: () => settings.helper,
    axControlAllowed: () => settings.axControl,
    screenCaptureAllowed: () => settings.screenCapture,
    isLiveSetupActive: () => settings.setup,
    isDeskDisplayId: (id) => id === 99,
    runningAppsDetailed: async () => [{ name: 'Films', pid: 8 }],
    // Sleeping only moves the clock that now reads, so waits and time limits pass without real
    // delay.
    async sleep(ms) {
      clock.now += ms
    },
    now: () => clock.now,
  })
  return { ...windows, asked, settings, clock, rows }
}
