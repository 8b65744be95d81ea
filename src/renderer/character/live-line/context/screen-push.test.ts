/*
 * Tests the push of screen context with a fake bridge, a fake line and a fake clock. Each test
 * calls push and then reads the texts and pictures that reached the line. Together they cover the
 * limits on how often things are sent, private windows, reads that hang and a line that is
 * replaced midway.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createScreenPush, type ScreenPushDeps } from './screen-push.ts'

const PICTURE = 'data:image/jpeg;base64,AAAA'

beforeEach(() => {
  // Months count from 0, so 2 is March. The parts are local time, which keeps the expected "[now]"
  // text the same in any time zone.
  vi.useFakeTimers({ now: new Date(2026, 2, 9, 14, 5, 0) })
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

function createLine() {
  const texts: string[] = []
  return {
    texts,
    // Leaves out the "[now]" text, which goes through the same injectContext.
    screens: () => texts.filter((text) => text.startsWith('[screen]')),
    // The new length of the array is above 0, so this reports success.
    injectContext: (text: string) => texts.push(text) > 0,
    injectImage: vi.fn(async () => true),
  }
}

function setUp() {
  const jarn = {
    platform: 'darwin',
    frontmostApp: vi.fn(async () => 'Safari'),
    frontmostBrowserUrl: vi.fn(async () => 'https://example.com/tides?access_token=abc123#key'),
    runningApps: vi.fn(async () => ['Safari', 'Notes']),
    getWorkContext: vi.fn(async () => ({ summary: '', sessions: [] })),
    userWindowIsPrivate: vi.fn(async () => false),
    captureScreen: vi.fn(async (): Promise<{ screenshot?: string }> => ({ screenshot: PICTURE })),
    islandUpdate: vi.fn(async () => {}),
  }
  const line = createLine()
  // Held in an object that activeLine reads at each call, so that a test can swap the line during
  // a push.
  const active = { line }
  const { pushRealtimeScreenContext: push } = createScreenPush({
    jarn: jarn as unknown as ScreenPushDeps['jarn'],
    activeLine: () => active.line,
    userName: () => ({ name: 'Ada', told: true }),
    serviceConnections: async () => [],
  })
  return { jarn, line, active, push }
}

it('sends the time, the facts without the address’s tokens, and a screenshot', async () => {
  const { jarn, line, push } = setUp()
  await push()
  expect(line.texts[0]).toMatch(/^\[now\] Monday 2026-03-09 14:05/)
  expect(line.screens()[0]!.split('\n').slice(3)).toEqual([
    "the user's name: Ada",
    'frontmost app: Safari',
    'browser tab: example.com/tides',
    'apps open: Safari, Notes',
  ])
  expect(line.injectImage).toHaveBeenCalledExactlyOnceWith(
    PICTURE,
    expect.stringContaining('live screenshot'),
  )
  expect(jarn.islandUpdate).toHaveBeenCalledWith({ contextSharedAt: Date.now() })
})

it('limits text and screenshots, except when forced or after a change of app', async () => {
  const { jarn, line, push } = setUp()
  // Returns running totals of screen texts and screenshots, not the number from this push.
  const countsAfter = async (waitMs: number, force = false) => {
    vi.advanceTimersByTime(waitMs)
    await push({ force })
    return [line.screens().length, line.injectImage.mock.calls.length]
  }
  // The pushes fall at 0, 1, 6, 6, 11, 16 and 46 seconds. The one at 1 second sends nothing, and
  // the one at 6 sends text alone until it is forced. A new app at 11 seconds brings a screenshot
  // early. An empty app name at 16 does not count as such a change, so the next screenshot comes
  // at 46.
  expect(await countsAfter(0)).toEqual([1, 1])
  expect(await countsAfter(1000)).toEqual([1, 1])
  expect(await countsAfter(5000)).toEqual([2, 1])
  expect(await countsAfter(0, true)).toEqual([3, 2])
  jarn.frontmostApp.mockResolvedValue('Notes')
  expect(await countsAfter(5000)).toEqual([4, 3])
  jarn.frontmostApp.mockResolvedValue('')
  expect(await countsAfter(5000)).toEqual([5, 3])
  expect(await countsAfter(30_000)).toEqual([6, 4])
  expect(line.texts.filter((text) => text.startsWith('[now]'))).toHaveLength(1)
})

it('tries the screenshot again at the next push when it was not sent', async () => {
  const { line, push } = setUp()
  // The first push fails to send its picture and the second succeeds. The third comes 5 seconds
  // later and is held back by the limit, which makes two calls.
  line.injectImage.mockResolvedValueOnce(false)
  for (let pushes = 0; pushes < 3; pushes++) {
    await push()
    vi.advanceTimersByTime(5000)
  }
  expect(line.injectImage).toHaveBeenCalledTimes(2)
})

// A check that fails must count as private, and force must not override it.
it.each([
  ['is private', async () => true],
  ['cannot be checked', () => Promise.reject(new Error('no helper'))],
])('sends neither the address nor a screenshot when the window %s', async (_name, check) => {
  const { jarn, line, push } = setUp()
  jarn.userWindowIsPrivate.mockImplementation(check)
  await push({ force: true })
  expect(line.screens()[0]).not.toContain('browser tab')
  expect(jarn.captureScreen).not.toHaveBeenCalled()
})

it('drops a screenshot when a private window came to the front before the capture', async () => {
  const { jarn, line, push } = setUp()
  // The first answer lets the push go on, and the second, within the same push, must be enough to
  // stop the picture.
  jarn.userWindowIsPrivate.mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  await push()
  expect(line.injectImage).not.toHaveBeenCalled()
})

it('sends the other facts when one read hangs, and starts no second push meanwhile', async () => {
  const { jarn, line, push } = setUp()
  // This read never settles. The forced push returns while the first is still waiting, and running
  // the timers then lets the first finish without the list of apps.
  jarn.runningApps.mockReturnValueOnce(new Promise(() => {}))
  const first = push()
  await push({ force: true })
  await vi.runAllTimersAsync()
  await first
  expect(line.screens()).toEqual([expect.stringMatching(/browser tab: example.com\/tides$/)])
})

it('sends nothing to a line that was replaced during the reads', async () => {
  const { line, active, push } = setUp()
  const pushing = push()
  // Runs before any awaited read has resolved, so the push finds another line when it is ready to
  // send. Neither line may receive anything.
  active.line = createLine()
  await pushing
  expect([line.screens(), active.line.texts]).toEqual([[], []])
})
