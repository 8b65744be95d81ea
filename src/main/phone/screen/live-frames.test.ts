/*
 * Covers taking a picture and sending pictures in turn, each apart from the other. The first test
 * draws real images with sharp and decodes the resulting JPEG, so scaling and blackening are
 * checked on pixels. The others replace the capture with a stub and drive the sender through a
 * fake clock, counting the events it emits; they change the shared `world` object between waits to
 * switch capture off, drop the phone or slow the connection.
 */
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { PhoneEvent } from '../phone-event.ts'
import { createPhoneCapture } from './capture.ts'
import { createLiveFrames } from './live-frames.ts'

/**
 * Moves the fake clock and lets pending promises run between timers, so `start` must have
 * installed the fake timers before.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const display = (id: number, label: string) =>
  ({ id, label, bounds: { x: 0, y: 0, width: 1920, height: 1080 } }) as never

test('pictures the display asked for without its private windows, unless capture is off or they are unknown', async () => {
  let allowed = true
  const areas = [{ x: 960, y: 0, w: 960, h: 1080 }]
  // The private window opens while the picture is taken.
  const privateAreas = vi.fn(async () => areas).mockResolvedValueOnce([])
  const capture = createPhoneCapture({
    screen: {
      displays: () => [display(1, 'Built-in'), display(2, 'Studio')],
      displayNearest: () => display(1, 'Built-in'),
      pointer: () => ({ x: 0, y: 0 }),
      capture: async ({ width, height }) =>
        Promise.all(
          ['red', 'blue'].map(async (background, index) => ({
            displayId: index + 1,
            image: await sharp({ create: { width, height, channels: 3, background } })
              .png()
              .toBuffer(),
          })),
        ),
    },
    screenCaptureAllowed: () => allowed,
    privateAreas,
  })
  // The 1920-wide display is halved to 960 by 540, so the private area from x 960 begins at 480 in
  // the picture. The strips at 0 to 470 and 490 to 960 stay 10 pixels clear of that edge, where
  // JPEG blurs the colours.
  const picture = await capture.capture(960, 40, 2)
  const bytes = Buffer.from(picture!.url.replace('data:image/jpeg;base64,', ''), 'base64')
  expect(await sharp(bytes).metadata()).toMatchObject({ format: 'jpeg', width: 960, height: 540 })
  async function blueOf(left: number): Promise<number> {
    const half = await sharp(bytes).extract({ left, top: 0, width: 470, height: 540 }).toBuffer()
    return (await sharp(half).stats()).channels[2]!.mean
  }
  expect(await blueOf(0)).toBeGreaterThan(200)
  expect(await blueOf(490)).toBeLessThan(20)
  // No display has id 9, so the one under the pointer is taken.
  expect((await capture.capture(960, 40, 9))?.display.id).toBe(1)
  privateAreas.mockRejectedValueOnce(new Error('The windows could not be listed.'))
  expect(await capture.capture(960, 40)).toBeNull()
  allowed = false
  expect(await capture.capture(960, 40)).toBeNull()
})

function start() {
  vi.useFakeTimers({ now: new Date('2026-01-01T12:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  const events: PhoneEvent[] = []
  const world = { allowed: true, phone: 'Ana’s phone' as string | null, sent: Promise.resolve() }
  const live = createLiveFrames({
    capture: {
      // 'auto' reaches the capture as undefined, which the default turns into display 1.
      capture: async (_width, _quality, id = 1) =>
        world.allowed ? { url: 'data:', display: display(id, '') } : null,
      displayList: () => [],
    },
    screenCaptureAllowed: () => world.allowed,
    emit(event) {
      events.push(event)
      return world.sent
    },
    connectedName: () => world.phone,
  })
  return { live, events, world }
}

test('sends two frames a second for 30 s after the last request, or until the phone has gone', async () => {
  const { live, events, world } = start()
  live.startLive('auto')
  await wait(20_000)
  live.startLive(7)
  await wait(60_000)
  // The second request at 20 s moves the end to 50 s without starting a second loop: frames at 0,
  // 0.5, … 49.5 s make 100.
  expect(events).toHaveLength(100)
  expect(events.map(({ seq }) => seq)).toEqual(events.map((_, index) => index + 1))
  expect(events[0]).toMatchObject({ display: 1, auto: true })
  expect(events.at(-1)).toMatchObject({ display: 7, auto: false })
  // The first loop has ended, so this starts a new one that keeps display 7. It sends at 0 and 500
  // ms, then finds no phone at 1000 ms.
  live.startLive(undefined)
  await wait(700)
  world.phone = null
  await wait(5000)
  expect(events).toHaveLength(102)
})

test('sends no further picture over a slow connection before the last one has arrived', async () => {
  const { live, events, world } = start()
  const arrived = Promise.withResolvers<void>()
  world.sent = arrived.promise
  live.startLive('auto')
  await wait(5000)
  expect(events).toHaveLength(1)
  arrived.resolve()
  // The 500 ms for the first frame are long over, so the second follows at once, and the third is
  // not due within these 100 ms.
  await wait(100)
  expect(events).toHaveLength(2)
})

test('says once why there is no picture', async () => {
  const { live, events, world } = start()
  world.allowed = false
  live.startLive('auto')
  await wait(5000)
  expect(events).toEqual([
    { type: 'live.unavailable', reason: 'Screen capture is turned off in Jarn: Profile → See your screen.' },
  ])
})
