/*
 * Drives the perception service through a fake helper process: a test prints the messages that a
 * helper would send, moves the fake clock, and checks what the reads, waits and frame requests
 * answer. `watching` gives a test its own service, brought to a live state by a ready, front,
 * frame and walk message. Messages take their time from the faked `Date.now()` when they are
 * built, not when they are printed, and several tests rest on that difference.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { LIVENESS_MS } from '../../../../shared/desktop/helper/eyes.ts'
import { fakeHelperProcesses } from '../fake-child.testing.ts'
import { IDLE_STOP_MS, MAX_MALFORMED_LINES, MAX_MALFORMED_TOTAL, PERMISSION_RETRY_MS } from './eyes-stream.ts'
import { createPerceptionService } from './service.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const bounds = { x: 0, y: 0, width: 1000, height: 800 }
const row = (id: string, more = {}) => ({
  id,
  label: id,
  tag: 'button',
  index: 0,
  x: 5,
  y: 5,
  w: 20,
  h: 20,
  ...more,
})
const front = (app: string, pid: number) => ({ kind: 'front', app, pid, bundle: `com.${app}`, bounds })
const frame = (dirty: number[][] = [], hashes?: string[]) => ({
  kind: 'frame',
  at: Date.now(),
  usable: true,
  dirty,
  hashes,
})
const walk = (rows?: object[]) => ({ kind: 'ax', at: Date.now(), rows })

/**
 * The messages follow the order in which the state fills up: the app first, then its rows.
 * `labels` takes a new read at each call, so it shows the state at that moment.
 */
function watching(rows = [row('Save')]) {
  const fake = fakeHelperProcesses()
  const live = createPerceptionService(fake.deps)
  live.start()
  fake.child().print({ kind: 'ready' }, front('Notes', 7), frame(), walk(rows))
  return { ...fake, live, labels: () => live.read()?.elements.map(({ label }) => label) }
}

it('numbers controls before texts, without disabled rows and those of other displays', () => {
  const { live, labels } = watching([
    row('Title', { tag: 'text' }),
    row('Off', { enabled: false }),
    row('Edge', { x: 990 }),
    row('File', { tag: 'menuitem', x: 3000 }),
    row('Save'),
  ])
  // "Edge" spans 990 to 1010 on a display 1000 wide and is dropped, while the menu item stays
  // although its x is 3000. `rows` below still counts all five rows of the walk.
  expect(labels()).toEqual(['File', 'Save', 'Title'])
  expect(live.read()).toMatchObject({ rows: 5, partial: false, completeness: { complete: true } })
})

it("never offers one app's rows under another app's name, nor a list with a malformed row", () => {
  const { live, child, labels } = watching()
  const listSeq = live.currentListSeq()
  child().print(front('Chat', 8))
  expect(live.read()).toMatchObject({ app: 'Chat', elements: [], partial: true })
  expect(live.currentListSeq()).not.toBe(listSeq)
  // One malformed row discards the whole walk, so the well-formed "Send" doesn't appear either.
  child().print(walk([row('Send'), row('Broken', { index: undefined })]))
  expect(labels()).toEqual([])
  expect(live.recentFronts()).toMatchObject([{ name: 'Notes' }, { name: 'Chat', unbroken: true }])
})

// `[]` is valid JSON but no message. The third case puts a `{}` after each bad line, so the bad
// ones don't follow one another directly and the total decides. The last one has no line end at
// all.
it.each([
  ['one bad line', ['[]\n'], true],
  ['a run of bad lines', Array(MAX_MALFORMED_LINES).fill('x\n'), false],
  ['too many bad lines in all', Array(MAX_MALFORMED_TOTAL).fill('x\n{}\n'), false],
  ['an endless line', ['x'.repeat(13 * 1024 * 1024)], false],
])('stops on broken output, but not on one bad line: %s', (_name, lines, running) => {
  const { live, child } = watching()
  child().print(...lines)
  expect(live.isRunning()).toBe(running)
})

it('returns nothing from a silent helper, and stops one that is idle or no longer allowed', () => {
  const idle = watching()
  vi.advanceTimersByTime(LIVENESS_MS + 1)
  expect([idle.live.read(), idle.live.front(), idle.live.currentSeq()]).toEqual([null, null, -1])
  // The reads above returned before `touch`, since the stream was no longer live, so they don't
  // count as use.
  vi.advanceTimersByTime(IDLE_STOP_MS)
  expect(idle.child().killed).toBe(true)

  const { live, gate, child } = watching()
  // No time passes between closing the gate and the kill, so the stop can't depend on a timer.
  gate.open = false
  expect(live.read()).toBeNull()
  expect(child().killed).toBe(true)
})

it('ends pending requests when the helper refuses, holds off, and ignores the old process afterwards', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { live, child, children } = watching()
  const onUnavailable = vi.fn()
  // Not awaited yet: the refusal that settles all three is only printed below.
  const pending = [live.screenshot(), live.pixelRows({ onUnavailable }), live.refresh()]
  child().print({ kind: 'refused', reason: 'screen-recording-denied' })
  child().exit(3)
  expect(await Promise.all(pending)).toEqual([null, null, null])
  expect(onUnavailable).toHaveBeenCalledWith('screen-recording-denied')
  expect(await live.waitForSequence({})).toMatchObject({ status: 'unavailable', reason: 'refused' })
  vi.advanceTimersByTime(PERMISSION_RETRY_MS)
  expect(live.start()).toBe(true)
  // `children[0]` is the refused process, and a second one has been started since. Its late exit
  // must not end the new one.
  children[0]!.exit(1)
  expect(live.isRunning()).toBe(true)
})

it('takes no walk that began before the refresh was asked for', async () => {
  const { live, child } = watching()
  // Stamped now, 5 ms before the refresh is asked for, but printed after it. The "New" walk
  // carries the very time of the request, which is still accepted.
  const early = walk([row('Old')])
  vi.advanceTimersByTime(5)
  const refreshed = live.refresh()
  child().print(early)
  child().print(walk([row('New')]))
  expect((await refreshed)?.elements).toMatchObject([{ label: 'New' }])
})

it('settles only after the quiet time and a walk that is newer than the last change', async () => {
  const { live, child } = watching()
  const settled = vi.fn()
  // An act 1 ms in the future makes the frame and walk from `watching` too old, so the first check
  // already sends a refresh.
  void live.waitForQuiet({ after: Date.now() + 1, quietMs: 50, maxMs: 1000 }).then(settled)
  expect(child().requests).toEqual([{ kind: 'refresh' }])
  vi.advanceTimersByTime(10)
  child().print(frame(), walk())
  vi.advanceTimersByTime(30)
  // This change comes at 40 ms, so the quiet time ends at 90 ms. The last walk is from 10 ms and
  // thus older than the change, so the wait asks for a second walk instead of settling.
  child().print(frame([[0, 0, 300, 200]]))
  await vi.advanceTimersByTimeAsync(100)
  expect(settled).not.toHaveBeenCalled()
  expect(child().requests).toHaveLength(2)
  child().print(walk([row('Dialog')]))
  await vi.advanceTimersByTimeAsync(50)
  expect(settled.mock.lastCall?.[0]).toMatchObject({
    status: 'quiet',
    dirtyTop: { w: 300, frames: 1 },
    observation: { elements: [{ label: 'Dialog' }] },
  })
})

it.each([
  ['a blinking caret', (step: number) => `${step % 2}`, 'quiet'],
  ['a spinner', (step: number) => `${step}`, 'moving'],
])('judges %s', async (_name, hashAt, status) => {
  const { live, child } = watching()
  const waiting = live.waitForQuiet({ after: Date.now(), quietMs: 100, maxMs: 500 })
  // 15 steps of 40 ms make 600 ms, past the `maxMs` of 500, so the wait ends in both cases. The
  // caret's hashes alternate between 0 and 1, while the spinner's never repeat.
  for (let step = 0; step < 15; step++) {
    child().print(frame([[10, 10, 2, 16]], [hashAt(step)]), walk())
    await vi.advanceTimersByTimeAsync(40)
  }
  expect((await waiting).status).toBe(status)
})

it('aborts the waits on cancelAllWaits, but lets a screenshot finish', async () => {
  const { live, child } = watching()
  // `minSeq` is the current sequence, so this wait can't pass before something new arrives.
  const [sequence, shot] = [live.waitForSequence({ minSeq: live.currentSeq() }), live.screenshot()]
  live.cancelAllWaits()
  child().print({ id: 'eyes-1', screenshot: 'AAAA', width: 10, height: 8, displayBounds: bounds })
  expect(await sequence).toMatchObject({ status: 'aborted' })
  expect(await shot).toMatchObject({ screenshot: 'AAAA' })
})

it("refuses a third screenshot, and a frame of another display than the snapshot's", async () => {
  const { live, child } = watching()
  // Both requests stay pending, which is what makes the next one the third. The first is bound to
  // the display bounds of its snapshot, with x at 0, and the reply below names a display at 1000.
  const [first] = [live.read()!.screenshot(), live.screenshot()]
  expect(await live.screenshot()).toBeNull()
  child().print({
    id: 'eyes-1',
    screenshot: 'AAAA',
    width: 10,
    height: 8,
    displayBounds: { ...bounds, x: 1000 },
  })
  expect(await first).toBeNull()
})

it("cancels a pixel pass that times out, and skips that window's next passes", async () => {
  const { live, child } = watching()
  const pass = live.pixelRows({ timeoutMs: 200, budgetKey: '7:1' })
  await vi.advanceTimersByTimeAsync(200)
  expect(await pass).toBeNull()
  expect(child().requests.at(-1)).toEqual({ kind: 'pixelcancel', id: 'pix-1' })
  // The budget is kept by key: the timeout under `7:1` leaves `7:2` free to run.
  expect(['7:1', '7:2'].map((key) => live.pixelBudget.plan({ key }).skip)).toEqual([true, false])
})
