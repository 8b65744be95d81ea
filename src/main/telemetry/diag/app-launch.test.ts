/*
 * Checks the line that logAppLaunch prints, using a fake platform and a silenced console.log whose
 * calls are collected as the result.
 */
import { expect, test, vi } from 'vitest'
import { logAppLaunch } from './app-launch.ts'

type Facts = Parameters<typeof logAppLaunch>[0]

/**
 * The bounds start at y 100, so the bar height must come from a difference: 132 - 100 = 32 reaches
 * the notch minimum, 131 - 100 = 31 does not.
 */
const display = (barPx: number, builtIn = true) => ({
  builtIn,
  bounds: { x: 0, y: 100, width: 1500, height: 900 },
  workArea: { x: 0, y: 100 + barPx, width: 1500, height: 800 },
})

async function launchOf(name: string, displays: () => unknown[], whenReady = async () => {}) {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  // The console may already be spied on by an earlier call in the same test, whose lines must not
  // be counted.
  log.mockClear()
  await logAppLaunch({
    application: { version: '1.2.3', packaged: false, isReady: () => false, whenReady },
    os: { name, version: '15.2' },
    screen: { displays, primaryDisplay: () => displays()[0] },
  } as unknown as Facts)
  return log.mock.calls.map(([line]) => line)
}

test.each([
  ['darwin', display(32), true],
  ['darwin', display(31), false],
  ['darwin', display(40, false), false],
  ['win32', display(40), false],
])(
  'logs for a launch on %s with the display %j whether there is a notch',
  async (name, primary, hasNotch) => {
    // The second display raises the count to 2, but the notch is decided by the primary one.
    expect(await launchOf(name, () => [primary, display(0)])).toEqual([
      `[jarn-diag] {"e":"app.launch","version":"1.2.3","build":"dev","os":"${name} 15.2","displays":2,"hasNotch":${hasNotch}}`,
    ])
  },
)

test('logs a launch without displays, and nothing when it fails', async () => {
  const noDisplays = () => {
    throw new Error('no displays')
  }
  expect(await launchOf('darwin', noDisplays)).toEqual([
    expect.stringContaining('"displays":0,"hasNotch":false'),
  ])
  // A display failure only resets the display facts, whereas a rejected whenReady ends the call
  // before anything is logged.
  expect(await launchOf('darwin', noDisplays, () => Promise.reject(new Error('quit')))).toEqual([])
})
