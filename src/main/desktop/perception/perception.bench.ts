/*
 * Measures two costs of perception against their limits: the time from a walk to a snapshot with
 * its frame, and the longest stall of the event loop while a picture is encoded. Both use the same
 * generated picture, and both report a median, so one slow round doesn't decide. The helper is a
 * fake, so its own work isn't included.
 */
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as sleep } from 'node:timers/promises'
import sharp from 'sharp'
import type { Figure } from '../../../../scripts/figure.ts'
import { fakeHelperProcesses } from './fake-child.testing.ts'
import { normalizeHandsFrameToWebP } from './images/hands-frame.ts'
import { fitJpegBase64 } from './images/jpeg.ts'
import { createPerceptionService } from './live/service.ts'

const ROWS = 600
const ROUNDS = 30
const bounds = { x: 0, y: 0, width: 1440, height: 900 }

/**
 * For an even count this is the upper of the two middle values: the 16th of 30.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** A Retina display whose picture compresses badly, as a JPEG in base64. */
async function displayPicture(): Promise<string> {
  const noise = { type: 'gaussian', mean: 180, sigma: 8 } as const
  const image = sharp({ create: { width: 2880, height: 1800, channels: 3, background: 'white', noise } })
  return (await image.jpeg({ quality: 70 }).toBuffer()).toString('base64')
}

/** From the helper's output to a snapshot with its frame. */
async function observationMs(screenshot: string): Promise<number> {
  const { deps, child } = fakeHelperProcesses()
  const live = createPerceptionService(deps)
  live.start()
  child().print(
    { kind: 'ready' },
    { kind: 'front', app: 'Mail', pid: 7, bounds },
    { kind: 'frame', usable: true },
  )
  // A grid of ten columns that fits the display: row 599 is at x 1080 and y 826.
  const rows = Array.from({ length: ROWS }, (_, index) => ({
    id: `row-${index}`,
    index,
    tag: index % 2 ? 'text' : 'button',
    label: `The quarterly report, part ${index}`,
    x: (index % 10) * 120,
    y: Math.floor(index / 10) * 14,
    w: 110,
    h: 12,
    target: { source: 'ax', id: `row-${index}`, pid: 7, windowId: 3 },
  }))
  const walk = `${JSON.stringify({ kind: 'ax', rows })}\n`
  const times: number[] = []
  for (let round = 1; round <= ROUNDS; round++) {
    // The id must match the request of this round, and requests are numbered from 1. The reply is
    // built before the clock starts.
    const reply = `${JSON.stringify({ id: `eyes-${round}`, screenshot, ...bounds, displayBounds: bounds })}\n`
    const started = performance.now()
    child().print(walk)
    const frame = live.read()!.screenshot()
    // Arrives in pieces of 64 KiB, so the time includes joining them into one line.
    for (let at = 0; at < reply.length; at += 65_536) child().print(reply.slice(at, at + 65_536))
    if (!(await frame)) throw new Error('the stream gave no frame')
    times.push(performance.now() - started)
  }
  live.stop()
  return median(times)
}

async function longestBlockMs(work: () => Promise<unknown>): Promise<number> {
  const blocks: number[] = []
  for (let round = 0; round < 5; round++) {
    const delay = monitorEventLoopDelay({ resolution: 1 })
    delay.enable()
    await sleep(5)
    await work()
    // The monitor records a stall only when the loop runs again, so it needs a moment after the
    // work.
    await sleep(5)
    delay.disable()
    // The histogram counts in nanoseconds.
    blocks.push(delay.max / 1e6)
  }
  return median(blocks)
}

export default async function measurePerception(): Promise<Figure[]> {
  const picture = await displayPicture()
  const encode = async () => normalizeHandsFrameToWebP(await fitJpegBase64(picture, 100_000))
  return [
    {
      name: `An observation of ${ROWS} rows with its frame`,
      value: await observationMs(picture),
      unit: 'ms',
      limit: 30,
    },
    {
      name: 'Longest block while a full display is encoded',
      value: await longestBlockMs(encode),
      unit: 'ms',
      limit: 20,
    },
  ]
}
