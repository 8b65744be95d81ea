/*
 * Tests how signals become reasons, which window titles count as screen sharing, and how the
 * detector caches, remembers and announces. The detector cases run on a fake clock and a small
 * mutable world, so a test changes the camera or a title, moves time on and asks again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MeetingSignals } from '../../../../shared/desktop/helper/commands.ts'
import { createMeetingDetector, MEETING_CACHE_MS, MEETING_HOLD_MS } from './detector.ts'
import { screenShareApps } from './screen-share.ts'
import { meetingReasons } from './signals.ts'

// The fake timers also replace Date.now, which the detector compares for its cache and its quiet
// period.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// When it is unknown whether another app uses the microphone, a busy device counts only if Jarn's
// own microphone is stated to be closed. "Zoomed Photos" shows that a front app's name merely
// starting like a call app's is not enough.
test.each([
  [{ mic: { other: true }, camera: true, calendar: { current: true } }, true, ['mic', 'camera', 'calendar']],
  [{ mic: { other: null, device: true } }, false, ['mic']],
  [{ mic: { other: null, device: true } }, undefined, []],
  [{ mic: { other: false, device: true } }, false, []],
  [{ front: 'Zoomed Photos' }, false, []],
  [{ frontBundle: 'us.zoom.xos' }, false, ['call-app']],
])('finds the reasons in %j with selfMicOpen %s', (signals, selfMicOpen, reasons) => {
  expect(meetingReasons({ ok: true, ...signals }, { selfMicOpen })).toEqual(reasons)
})

// The last two rows contain sharing words, but neither an unrelated app nor a help page in a
// browser counts.
test.each([
  ['Google Chrome', 'meet.google.com is sharing your screen.', true],
  ['zoom.us', 'zoom share toolbar window', true],
  ['Firefox', 'Firefox — Sharing Indicator', true],
  ['Notes', 'Sharing control bar', false],
  ['Safari', 'How to tell if an app is sharing your screen - Help', false],
])('judges the window of %s titled "%s"', (app, title, sharing) => {
  expect(screenShareApps([{ app, title }])).toEqual(sharing ? [app] : [])
})

function setUp() {
  // The counters show how often the signals were really read and the user was told.
  const world = { camera: false, title: '', reads: 0, notices: 0 }
  const detector = createMeetingDetector({
    async read(): Promise<MeetingSignals> {
      world.reads += 1
      return { ok: true, camera: world.camera }
    },
    listWindows: async () => [{ app: 'Zoom', title: world.title }],
    notice: () => world.notices++,
  })
  return { world, ...detector }
}

test('shares one read, stays quiet for a minute after a call, and tells the user once for each call', async () => {
  const { world, inMeeting } = setUp()
  world.camera = true
  // The second call finds the first read still in flight and shares it, so this adds one read and
  // one notice.
  await Promise.all([inMeeting(), inMeeting()])
  world.camera = false
  // The cache has expired at exactly 3000 ms, so the next call reads again. Only 3 s have passed
  // since the camera was on, well within the 60 s hold, hence "recent".
  vi.advanceTimersByTime(MEETING_CACHE_MS)
  expect(await inMeeting()).toEqual({ quiet: true, reasons: ['recent'] })
  expect(world).toMatchObject({ reads: 2, notices: 1 })

  // Now 63 s have passed since the last reason. The quiet stretch ends, and that call also rearms
  // the notice.
  vi.advanceTimersByTime(MEETING_HOLD_MS)
  expect(await inMeeting()).toEqual({ quiet: false, reasons: [] })
  world.camera = true
  vi.advanceTimersByTime(MEETING_CACHE_MS)
  // The silent check sees the new call but leaves the notice unspent, so the next ordinary check
  // gives the second one.
  await inMeeting({ announce: false })
  expect(world.notices).toBe(1)
  await inMeeting()
  expect(world.notices).toBe(2)
})

test('a shared screen makes the user busy but is no meeting', async () => {
  const { world, inMeeting, busy } = setUp()
  world.title = 'You are screen sharing'
  expect((await busy()).reasons).toEqual(['screen-share'])
  // No time has to pass here, because window titles are read on every call and only the signals
  // are cached.
  world.title = ''
  // The two answers keep separate memories, so the recent screen share keeps busy quiet without
  // making inMeeting quiet.
  expect([(await busy()).reasons, (await inMeeting()).quiet]).toEqual([['recent'], false])
})
