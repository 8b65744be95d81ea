/*
 * Tests screen capture, ask frames and step shots against a fake screen with two displays. The
 * capturing helper wires the real capture code to fake permissions and a queue of replies, one for
 * each call to the screen, so the order of the replies scripts what each attempt sees. Flat black
 * or white images let the tests tell from a few sampled pixels which source was used and what was
 * blacked out.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { Display, Screen, ScreenSource } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { levelAt, passwordRow, plainImage } from '../pictures.testing.ts'
import { createAskFrames } from './ask-frame.ts'
import { captureDisplayGone } from './displays.ts'
import { createScreenCapture } from './screen-capture.ts'
import { createStepShots, FRAMES_PER_STEP } from './step-shots.ts'

/**
 * Two displays of 400x200 points lie side by side, meeting at x = 400, and only the first is built
 * in. Both have the same aspect ratio, so a source without an id can't be matched by its shape.
 */
const display = (id: number, x: number) =>
  ({ id, bounds: { x, y: 0, width: 400, height: 200 }, scaleFactor: 2, builtIn: id === 1 }) as Display
const displays = [display(1, 0), display(2, 400)]
/**
 * At a scale factor of 2, a display of 400x200 points gives a picture of 800x400 pixels.
 */
const source = async (displayId: number, colour: string) => ({
  displayId,
  image: await plainImage(800, 400, colour).png().toBuffer(),
})

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

/**
 * Here status is the real permission, cached is what an ordinary refresh reports instead, and
 * failed makes the state unknown until the recovery has run. Passing an Error as areas makes the
 * lookup of private windows throw.
 */
function capturing(
  replies: ScreenSource[][],
  { allowed = true, status = 'granted', cached = '', failed = false, areas = [] as Frame[] | Error } = {},
) {
  const screen = {
    displays: () => displays,
    primaryDisplay: () => displays[0],
    displayNearest: ({ x }: { x: number }) => displays[x < 400 ? 0 : 1],
    capture: vi.fn(async () => replies.shift() ?? []),
  }
  const permissions = {
    screenAccessStatus: () => status,
    // Only a refresh asked for afresh gets past the cached value, and neither kind gets past a
    // failure.
    refreshPermissionState: async (afresh?: boolean) => ({
      screenRecording: failed ? 'unknown' : afresh ? status : cached || status,
    }),
    // Clears the failure, so the next refresh reports a usable status again.
    async recoverTransientCaptureFailure() {
      failed = false
      return true
    },
    noteScreenCaptureFailure: vi.fn(),
    checkScreenAccess: () => true,
    surfacePermissionCard: vi.fn(),
    surfaceScreenPendingRelaunchCard: async () => false,
  }
  // One mock is shared by the capture and the ask frames, so a test can close the gate for both in
  // the middle of a capture.
  const deps = { permissions, screenCaptureAllowed: vi.fn(() => allowed) }
  const capture = createScreenCapture({
    ...deps,
    os: { name: 'darwin' },
    screen: screen as unknown as Screen,
    withStealth: (take) => take(),
    countedApp: () => 'Terminal',
    isDeskDisplayId: () => false,
    async privateAreas() {
      if (areas instanceof Error) throw areas
      return areas
    },
  })
  const frames = createAskFrames({
    ...deps,
    capture,
    // The centre lies near x = 550, which makes the second display the active one in the tests of
    // ask frames.
    frontWindowRect: async () => ({ x: 500, y: 0, w: 99, h: 99 }),
  })
  return { capture, frames, screen, ...deps }
}

// A closed gate is the user's own setting and brings up no card, while a missing permission brings
// up one.
it.each([
  ['the privacy gate is closed', { allowed: false }, 0],
  ['the permission is missing', { status: 'denied' }, 1],
])('takes no picture when %s', async (_name, options, cards) => {
  const { capture, screen, permissions } = capturing([], options)
  expect(await capture.captureScreenJpeg()).toMatchObject({
    screenshot: '',
    displayBounds: displays[0]!.bounds,
  })
  expect(screen.capture).not.toHaveBeenCalled()
  expect(permissions.surfacePermissionCard).toHaveBeenCalledTimes(cards)
})

it('pictures the screen without a card right after the user has granted it', async () => {
  // The cached state still says denied although the permission is granted, so the capture must
  // refresh afresh before it gives up.
  const { capture, permissions } = capturing([[await source(1, 'white')]], { cached: 'denied' })
  expect((await capture.captureScreenJpeg()).screenshot).not.toBe('')
  expect(permissions.surfacePermissionCard).not.toHaveBeenCalled()
})

it('asks for no permission for a picture that its caller can do without', async () => {
  const { capture, permissions } = capturing([], { status: 'denied' })
  const region = { x: 0, y: 0, w: 1, h: 1 }
  // Both ways of asking quietly must come back empty without a card, although the permission is
  // denied.
  expect((await capture.captureRegionQuietly(displays[0]!, region)).screenshot).toBe('')
  expect((await capture.captureScreenJpeg({ quietly: true })).screenshot).toBe('')
  expect(permissions.surfacePermissionCard).not.toHaveBeenCalled()
})

it('pictures the screen again, for whoever asks first, after a capture had failed for a moment', async () => {
  // Each round builds a new fake, because the recovery in the first would clear the failure for
  // the second.
  for (const quietly of [true, false]) {
    const { capture, permissions } = capturing([[await source(1, 'white')]], { failed: true })
    expect((await capture.captureScreenJpeg({ quietly })).screenshot).not.toBe('')
    expect(permissions.surfacePermissionCard).not.toHaveBeenCalled()
  }
})

it('tries again after no sources and after a black frame', async () => {
  // The first attempt gets no sources, the second a black frame and the third a white one. A level
  // of 255 below proves that the third was used, and 800x400 limited to a width of 320 gives
  // 320x160.
  const { capture } = capturing([[], [await source(1, 'black')], [await source(1, 'white')]])
  const frame = await capture.captureScreenJpeg({ maxWidth: 320 })
  expect(frame).toMatchObject({ width: 320, height: 160 })
  expect(await levelAt(frame.screenshot, 0.5, 0.5)).toBe(255)
  // The frame was taken of display 1 at x = 0. The unchanged list still has it; the second list
  // has it at x = 1, and such a move counts as gone.
  expect([displays, [display(1, 1)]].map((now) => captureDisplayGone(frame, now))).toEqual([false, true])
})

it.each([
  ['no sources', async () => []],
  ['a black frame', async () => [await source(1, 'black')]],
  ['a good frame', async () => [await source(1, 'white')]],
])(
  'neither returns a picture nor tries again after %s once the privacy gate has closed',
  async (_name, firstReply) => {
    // The white source stays in the queue for a second attempt, so a retry would yield a picture
    // and a second call, and both are ruled out below.
    const { capture, screen, permissions, screenCaptureAllowed } = capturing([[await source(1, 'white')]])
    // Closes the gate during the first capture, after the check that let it start.
    screen.capture.mockImplementationOnce(() => {
      screenCaptureAllowed.mockReturnValue(false)
      return firstReply()
    })
    expect((await capture.captureScreenJpeg()).screenshot).toBe('')
    expect(screen.capture).toHaveBeenCalledOnce()
    expect(permissions.surfacePermissionCard).not.toHaveBeenCalled()
  },
)

it('latches the failure and shows the card when no screen is ever listed', async () => {
  const { capture, permissions } = capturing([])
  expect((await capture.captureScreenJpeg()).screenshot).toBe('')
  // With the permission granted, a lack of sources is noted as transient and not as a refusal.
  expect(permissions.noteScreenCaptureFailure).toHaveBeenCalledWith({ transient: true })
  expect(permissions.surfacePermissionCard).toHaveBeenCalledOnce()
})

it('puts the active display first, also when the sources have no ids', async () => {
  // The id 0 fits neither display and the shapes are alike, so the sources are matched by
  // position: black to display 1, white to display 2. The active display 2 must then come out on
  // the left.
  const { frames } = capturing([[await source(0, 'black'), await source(0, 'white')]])
  const frame = (await frames.captureContextFrame())!
  expect(frame.images![0]!.name).toBe('Display 1 of 2 — external, frontmost app is here (400x200)')
  const jpeg = frame.screenshot.split(',')[1]!
  // Two pictures 800 pixels wide make 1600 of the 1608; the other 8 come from the stitching.
  expect([frame.width, await levelAt(jpeg, 0.2, 0.5), await levelAt(jpeg, 0.8, 0.5)]).toEqual([1608, 255, 0])
})

// The private area covers x from 400 to 600, which is the left half of display 2. The expected
// rows are display 2, which comes first as the active one, then display 1, then the pointing and
// the computer route; only the last shows the area.
it("blacks out private windows on their own display in an ask's pictures, but not for the hands", async () => {
  const sources = [await source(1, 'white'), await source(2, 'white')]
  const { capture, frames } = capturing([sources, sources, sources], {
    areas: [{ x: 400, y: 0, w: 200, h: 200 }],
  })
  const halves = async (jpeg: string) => [await levelAt(jpeg, 0.25, 0.5), await levelAt(jpeg, 0.75, 0.5)]
  const { images } = (await frames.captureContextFrame())!
  const pointing = await capture.captureScreenJpeg({ display: displays[1], route: 'pointing' })
  const hands = await capture.captureScreenJpeg({ display: displays[1], route: 'computer' })
  const pictures = [
    ...images!.map(({ dataUrl }) => dataUrl.split(',')[1]!),
    pointing.screenshot,
    hands.screenshot,
  ]
  expect(await Promise.all(pictures.map(halves))).toEqual([
    [0, 255],
    [255, 255],
    [0, 255],
    [255, 255],
  ])
})

it('gives an ask no picture while the private windows are unknown', async () => {
  const sources = [await source(1, 'white'), await source(2, 'white')]
  const { capture, frames } = capturing([sources, sources], { areas: new Error('no window list') })
  // The capture may reject or resolve to null here, and the test accepts both, as callers treat
  // them alike.
  expect(await frames.captureContextFrame().catch(() => null)).toBeNull()
  expect((await capture.captureScreenJpeg({ route: 'pointing' })).screenshot).toBe('')
})

it('blacks out password fields and private windows in step shots and frames, and keeps none that it cannot make safe', async () => {
  const screenshot = (await plainImage(400, 200).jpeg().toBuffer()).toString('base64')
  // The password row covers the upper left quarter of the picture and the private area the upper
  // right one. The samples at the end therefore expect black, black and white, the last from the
  // lower right.
  const seen = {
    app: 'Chat',
    screenshot,
    displayBounds: displays[0]!.bounds,
    elements: [passwordRow(0, 0, 200, 100)],
  }
  const saved = new Map<string, Uint8Array>()
  const privateAreas = vi.fn(async () => [{ x: 200, y: 0, w: 200, h: 100 }])
  const shots = createStepShots({
    allowed: () => true,
    observe: async () => seen,
    privateAreas,
    // Map.set returns the map, which is truthy, so the expression gives back the name as the saved
    // file.
    save: async (_ask, name, jpeg) => saved.set(name, jpeg) && name,
  })
  // The first step can't learn the private windows and must save nothing. The second succeeds and
  // still gets number 01, so a failed shot uses up no number. Each unsafe character of the
  // action's name becomes an underscore.
  privateAreas.mockRejectedValueOnce(new Error('The windows could not be listed.'))
  expect(await shots.step('ask', '../send', 'before')).toBeUndefined()
  expect(await shots.step('ask', '../send', 'before')).toBe('___send-01-before.jpg')
  shots.begin('ask', 'send')
  // Neither this frame of a password manager nor the next, whose password field has no area to
  // black out, may be kept. The result starting at o0 proves that they took no place.
  shots.frame({ ...seen, app: '1Password' })
  shots.frame({ ...seen, elements: [passwordRow(0, 0, 0, 0)] })
  // Offers 20 frames to show that the first FRAMES_PER_STEP are kept and the later ones dropped.
  for (let turn = 0; turn < 20; turn++) shots.frame({ ...seen, observationId: `o${turn}` })
  expect((await shots.take()).map(({ frame }) => frame)).toEqual(
    Array.from({ length: FRAMES_PER_STEP }, (_, turn) => `o${turn}`),
  )
  for (const jpeg of saved.values())
    expect([
      await levelAt(jpeg, 0.2, 0.2),
      await levelAt(jpeg, 0.8, 0.2),
      await levelAt(jpeg, 0.8, 0.8),
    ]).toEqual([0, 0, 255])
})
