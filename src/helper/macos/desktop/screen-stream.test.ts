import { expect, test } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { createMacBack } from '../back.ts'
import { createDesk, type StandInApp } from '../stand-in/desk.testing.ts'

const [JARN, NOTES] = [500, 501]
const DISPLAY = { x: 0, y: 0, w: 1440, h: 900 }
const ASKED = { display: 1, withoutPid: JARN, fps: 6 }
const first = { jpeg: Buffer.from('first') }

function setUp({ hasFramework = true } = {}) {
  const app = (pid: number): StandInApp => ({
    pid,
    name: `App ${pid}`,
    bundle: 'com.example.app',
    windows: [],
  })
  const { capture, memory, system } = createDesk([app(JARN), app(NOTES)])
  const { constant } = system
  system.constant = (name) => {
    if (name.startsWith('SCStream') && !hasFramework) throw new Error('Failed to load shared library')
    return constant(name)
  }
  const follow = createMacBack(system).followDisplay!
  const changes: Frame[][] = []
  const endings: string[] = []
  const events = {
    changed: (areas: Frame[]) => void changes.push(areas),
    ended: (reason: string) => void endings.push(reason),
  }
  const start = () => follow(ASKED, events)
  /** Starts with a frame, as soon as the system takes pictures. */
  async function startWithFrame() {
    const starting = start()
    // Awaiting `starting` before showing a frame would never end, since it resolves with the first
    // frame. The last stream is the newest, which matters when a test starts a second one.
    await soon(() => [...capture.streams.values()].at(-1)?.isOn).toBe(true)
    await capture.show(first)
    return starting
  }
  return { capture, memory, changes, endings, start, startWithFrame }
}

test('keeps the latest picture of a display without one app, and reports in points where it changes', async () => {
  const { capture, memory, changes, startWithFrame } = setUp()
  // In pixels. The display has two pixels to a point, so this is half as large and half as far
  // from the corner in `inPoints`.
  const place = { x: 200, y: 100, w: 60, h: 40 }
  const inPoints = { x: 100, y: 50, w: 30, h: 20 }
  const later = { changed: [place], jpeg: Buffer.from('later') }

  async function followFrames(): Promise<void> {
    const stream = await startWithFrame()
    const [ref, { filter, settings }] = [...capture.streams].at(-1)!
    expect(filter.excluded).toEqual([JARN])
    expect(settings).toMatchObject({
      'setWidth:': 2880,
      'setHeight:': 1800,
      'setMinimumFrameInterval:': { value: 1, timescale: 6, flags: 1 },
    })
    expect(String(await stream.picture())).toBe('first')
    for (const as of ['dictionary', 'value', 'other'] as const) await capture.show({ ...later, as })
    await capture.show({ jpeg: later.jpeg })
    // A status other than 0 means that the frame brings no new picture, so the one before must
    // stay and no change may be reported.
    await capture.show({ ...later, status: 1, jpeg: Buffer.from('unchanged') })
    expect(String(await stream.picture())).toBe('later')
    stream.close()
    await capture.show(later)
    await expect(stream.picture()).rejects.toThrow('no-frame')
    // The stream is released only after the system has confirmed the stop, some time after `close`
    // returns, hence the repeated look.
    await soon.passes(() => expect(() => memory.find(ref)).toThrow('after its release'))
    // The first frame reports nothing. The dictionary and the value give the place in points; the
    // unreadable form and the frame without places each give the whole display. The unchanged
    // frame and the one after closing add nothing. Taking the entries out leaves the array empty
    // for the second round.
    expect(changes.splice(0)).toEqual([[inPoints], [inPoints], [DISPLAY], [DISPLAY]])
  }

  await followFrames()
  // The first time, the names of classes and messages are made, which stay.
  const before = memory.count()
  await followFrames()
  expect(memory.count()).toBe(before)
  expect(memory.faults).toEqual([])
})

// The last code has no entry of its own in the table of reasons, so it gets the general one. Each
// code is tried on a running stream and then on a start that the system refuses.
test.each([
  [-3801, 'screen-recording-denied'],
  [-3817, 'stopped-by-user'],
  [-3821, 'screen-recording-failed'],
])('reports why the system takes no pictures: %i', async (code, reason) => {
  const { capture, memory, endings, start, startWithFrame } = setUp()
  const stream = await startWithFrame()
  await capture.stop(code)
  expect(endings).toEqual([reason])
  await expect(stream.picture()).rejects.toThrow('no-frame')
  capture.state.refusal = code
  await expect(start()).rejects.toThrow(reason)
  expect(memory.faults).toEqual([])
})

test('refuses on a version of macOS without the framework', async () => {
  const { start } = setUp({ hasFramework: false })
  await expect(start()).rejects.toThrow('unsupported')
})
