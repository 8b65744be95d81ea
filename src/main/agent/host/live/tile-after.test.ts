/*
 * Runs the hook on a footprint filled in by hand and compares the ids of the moved windows, in
 * order, with those expected. Three visible Terminal windows on one display are the whole desktop,
 * so the cases differ just in what the ask touched.
 */
import { expect, it, vi } from 'vitest'
import type { Windows } from '../../../desktop/windows/install.ts'
import type { FinishedAsk } from '../base/deps.ts'
import { createAskFootprints } from './footprints.ts'
import { tileAfterHook } from './tile-after.ts'

const WINDOWS = [1, 2, 3].map((id) => ({
  id,
  pid: 7,
  app: 'Terminal',
  title: `${id}`,
  onScreen: true,
  minimized: false,
  x: 0,
  y: 0,
  w: 600,
  h: 400,
  display: 1,
}))

/** The terminals are in the windows 1, 2 and, as tabs, both in 3. */
const WINDOW_OF: Record<string, number> = {
  '/dev/ttys001': 1,
  '/dev/ttys002': 2,
  '/dev/ttys003': 3,
  '/dev/ttys004': 3,
}

// Terminals 3 and 4 share a window, so alone they leave one window and no layout, while adding
// terminal 1 gives windows 3 and 1. In the last case the expected two moves also show that windows
// laid out as opened ones are not moved again for their terminals.
it.each([
  { ttys: [1], opened: false, onRequest: false, moved: [] },
  { ttys: [3, 4], opened: false, onRequest: false, moved: [] },
  { ttys: [3, 4, 1], opened: false, onRequest: false, moved: [3, 1] },
  { ttys: [1, 2], opened: false, onRequest: true, moved: [] },
  { ttys: [2, 3], opened: true, onRequest: false, moved: [2, 3] },
])(
  'after work in the terminals $ttys (opened: $opened, laid out on request: $onRequest) moves the windows $moved',
  async ({ ttys, opened, onRequest, moved }) => {
    const footprints = createAskFootprints()
    const footprint = footprints.begin('a')
    for (const tty of ttys) footprint.ttys.add(`/dev/ttys00${tty}`)
    footprint.tiledOnRequest = onRequest
    // Window 1 was there before the ask, so when Terminal counts as opened, windows 2 and 3 are
    // the new ones.
    footprint.windowsBefore = Promise.resolve([{ pid: 7, id: 1 }])
    if (opened) footprint.openedApps.add('Terminal')
    const moveWindow = vi.fn(async (_window: { id: number }) => ({ ok: true }))
    const workArea = { x: 0, y: 0, w: 1000, h: 800 }
    const windows = {
      listWindows: async () => ({ windows: WINDOWS }),
      listDisplays: async () => [{ id: 1, mirrorOf: 0, primary: true, bounds: workArea, workArea }],
      moveWindow,
    } as unknown as Windows
    const osa = async (_script: readonly string[], args: readonly string[]) =>
      args.map((tty) => `${tty}|~|${WINDOW_OF[tty]}`).join('\n')
    await tileAfterHook({ footprints, windows, terminals: { osa } }).afterAsk!({
      request: { ask_id: 'a' },
      signal: new AbortController().signal,
    } as FinishedAsk)
    expect(moveWindow.mock.calls.map(([{ id }]) => id)).toEqual(moved)
  },
)
