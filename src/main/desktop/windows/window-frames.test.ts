/*
 * Checks how window frames are listed, placed, raised and unminimized, first through the geometry
 * provider and then through the helper alone. The test helper answers from the given rows or
 * answers, and its log, asked, shows which commands ran and in what order. Most tests go through
 * withGeometry, which installs the provider before any call; the one that needs the bare helper
 * uses windowsForTests directly.
 */
import { expect, test } from 'vitest'
import { readBackFrame } from './window-frames.ts'
import { windowsForTests } from './windows.testing.ts'

const frame = { x: 10.4, y: 20, w: 300, h: 200 }
const placed = { x: 10, y: 20, w: 300, h: 200 }

/** The geometry provider that workspaces get at start-up. */
function withGeometry(...args: Parameters<typeof windowsForTests>) {
  const windows = windowsForTests(...args)
  windows.installWorkspaceGeometry()
  return windows
}

test('a window keeps its number within its application, whichever is in front', async () => {
  const { listWindowFrames, applyWindowFrame, rows, asked } = withGeometry('darwin', [
    { id: 9, x: 1.6, app: ` ${'N'.repeat(70)}` },
    { id: 5, x: 2 },
    { id: 1, pid: 8 },
  ])
  const indexes = async () => (await listWindowFrames()).map(({ id, index }) => [id, index])
  expect((await listWindowFrames())[0]).toMatchObject({
    app: 'N'.repeat(60),
    x: 2,
    display: 1,
    onScreen: true,
  })
  // Windows 5 and 9 share pid 7, so the lower id gets 0 and the higher gets 1. Window 1 belongs to
  // pid 8, where counting starts again at 0.
  expect(await indexes()).toEqual([
    [9, 1],
    [5, 0],
    [1, 0],
  ])
  rows.reverse()
  await applyWindowFrame({ pid: 7, index: 1 }, frame)
  // An index of -1 counts as 0 and a NaN id as no id, so this finds window 5, at x 2.
  await applyWindowFrame({ pid: 7, index: -1, id: Number.NaN }, frame)
  // The id wins over the index: index 0 alone would give window 5.
  await applyWindowFrame({ pid: 7, index: 0, id: 9 }, frame)
  // The seventh word of a move is the unrounded x at which the window was found, so it shows which
  // window was chosen.
  const moves = asked.filter((line) => line.startsWith('move')).map((line) => line.split(' ')[6])
  expect(moves).toEqual(['1.6', '2', '1.6'])
})

test('places many windows after one listing, and reports each result', async () => {
  const answers = {
    movewindow: ([, , y]: string[]) =>
      y === '20' ? { ok: true, exact: true, applied: placed } : { ok: false, error: 'fullscreen' },
  }
  const rows = Array.from({ length: 3 }, (_, at) => ({ x: at }))
  const { applyWindowFrame, asked, settings } = withGeometry('darwin', rows, answers)
  const results = await Promise.all([
    applyWindowFrame({ pid: 7, id: 1 }, frame),
    applyWindowFrame({ pid: 7, id: 2 }, { ...frame, y: 0 }),
    applyWindowFrame({ pid: 7, id: 77 }, frame),
    applyWindowFrame({ pid: 7, id: 3 }, { ...frame, w: 0.4 }),
  ])
  // Window 77 is not in the list, and a width of 0.4 rounds to 0, so the last two calls end
  // without a move.
  expect(results).toEqual([
    { ok: true, exact: true, applied: placed },
    { ok: false, exact: false, error: 'fullscreen' },
    { ok: false, exact: false },
    { ok: false, exact: false },
  ])
  expect(asked.map((line) => line.split(' ')[0])).toEqual(['listwindows', 'movewindow', 'movewindow'])
  // With setup on, the same call that worked above is refused.
  settings.setup = true
  expect(await applyWindowFrame({ pid: 7, id: 1 }, frame)).toEqual({ ok: false, exact: false })
})

test('raises a window by its number, because others may have the same place', async () => {
  const answers = { raisewindow: () => ({ ok: true }) }
  const { raiseWindowFrame, asked } = withGeometry('darwin', [], answers)
  expect(await raiseWindowFrame({ pid: 7, id: 9 }, placed)).toEqual({ ok: true })
  // No listing comes first: the id goes straight to the helper.
  expect(asked).toEqual([expect.stringContaining('raisewindow --pid=7 --id=9 ')])
  expect(await raiseWindowFrame({ pid: 0 }, placed)).toEqual({ ok: false, error: 'usage' })
  expect(await raiseWindowFrame({ pid: 7 }, { ...placed, h: 0 })).toEqual({
    ok: false,
    error: 'invalid-rect',
  })
})

test('runs the helper for each window without a provider, and stops after it has failed', async () => {
  let works = true
  const answer = (reply: unknown) => () => {
    if (!works) throw new Error('no helper')
    return reply as object
  }
  const { listWindowFrames, applyWindowFrame, raiseWindowFrame, unminimizeWindowFrame, asked } =
    windowsForTests('darwin', [], {
      windowframes: answer([{ pid: 7, ...frame }, { pid: 7, ...frame, w: 0.6 }, { pid: 7 }, null]),
      setwindowframe: answer({ ok: true, applied: frame }),
      unminimize: answer({ ok: true }),
    })
  // Only the first row survives: 0.6 is below the smallest side of 1, the third row has no sides,
  // and the last is no object.
  expect(await listWindowFrames()).toEqual([{ pid: 7, app: '', index: 0, display: 0, ...placed }])
  // The pid is floored to 7, and a reply that does not mention exact counts as exact.
  expect(await applyWindowFrame({ pid: 7.5 }, frame)).toEqual({ ok: true, exact: true, applied: frame })
  expect(asked.at(-1)).toBe('setwindowframe 7 0 10 20 300 200')

  works = false
  asked.length = 0
  expect(await listWindowFrames()).toEqual([])
  expect(await listWindowFrames()).toEqual([])
  expect(await applyWindowFrame({ pid: 7 }, frame)).toEqual({ ok: false, exact: false })
  expect(await raiseWindowFrame({ pid: 7 }, placed)).toEqual({ ok: false, error: 'helper-missing' })
  // The first listing failed and set the latch, so the three calls after it were answered without
  // running the helper.
  expect(asked).toEqual(['windowframes'])
  works = true
  // Unminimizing does not look at the latch, so it works again as soon as the helper does.
  expect(await unminimizeWindowFrame({ pid: 7, id: 9 })).toEqual({ ok: true })
  expect(await unminimizeWindowFrame({ pid: 7 })).toEqual({ ok: false, error: 'usage' })
})

test.each([null, { x: 0, y: 0, w: 1 }, { x: 0, y: 0, w: 1, h: 0.5 }, { x: '0', y: 0, w: 1, h: 1 }])(
  '%j is no frame that a window can have',
  (reported) => {
    expect(readBackFrame(reported)).toBeUndefined()
  },
)
