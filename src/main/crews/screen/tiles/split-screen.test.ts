/*
 * Checks the tile plan as plain arithmetic, then the crew screen against a desktop held in memory.
 * The stubs for windows and applications read and change the same few objects, so a move that the
 * screen makes shows up at once in the frames that the tests hold. Leases come from the real
 * implementation, and two crews on one desktop therefore compete for the same tiles.
 */
import { describe, expect, it } from 'vitest'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import { display } from '../../../desktop/windows/windows.testing.ts'
import { createSurfaceLeases } from '../../../leases/surface-leases.ts'
import { createCrewScreen } from './split-screen.ts'
import { planSplitScreen } from './tile-plan.ts'

const WORK_AREA = { x: 0, y: 25, w: 1440, h: 875 }
/**
 * The user's part for one or two tiles: 1440 × 2/3 = 960 wide, at the full height of the work
 * area.
 */
const LEFT = { x: 0, y: 25, w: 960, h: 875 }

describe('planSplitScreen', () => {
  // Each row is the y and h of a tile. Heights come from rounded edges, so they may differ by one
  // but leave no gap: three tiles in 875 have edges at 0, 292, 583 and 875, which gives heights of
  // 292, 291 and 292.
  it.each([
    [1, 960, [[25, 875]]],
    [
      2,
      960,
      [
        [25, 438],
        [463, 437],
      ],
    ],
    [
      3,
      720,
      [
        [25, 292],
        [317, 291],
        [608, 292],
      ],
    ],
  ])('puts %i tiles beside the user', (count, x, rows) => {
    const { tiles, userTarget } = planSplitScreen({ workArea: WORK_AREA, userFrame: WORK_AREA, count })
    expect(tiles).toEqual(rows.map(([y, h]) => ({ x, y, w: 1440 - x, h })))
    expect(userTarget).toEqual({ ...LEFT, w: x })
  })

  // Each case stops at another limit: a count below 1, a user's part under 480 wide, and a height
  // of 150 that holds no tile of 200. Two thirds of 800 is 533, so the narrow case depends on the
  // minimum tile width taking more than 320.
  it.each([
    ['nothing is wanted', WORK_AREA, 0],
    ['the display is narrow', { ...WORK_AREA, w: 800 }, 2],
    ['the display is low', { ...WORK_AREA, h: 150 }, 2],
  ])('leaves the user alone when %s', (_case, workArea, count) => {
    expect(planSplitScreen({ workArea, userFrame: workArea, count })).toEqual({
      userTarget: workArea,
      tiles: [],
    })
  })
})

/** A desktop with Notes in front of Safari. */
function desktop() {
  const window = (app: string, pid: number, frame: Frame, z: number): DesktopWindow => ({
    app,
    pid,
    id: pid,
    title: app,
    display: 1,
    z,
    onScreen: true,
    ...frame,
  })
  // Notes reaches from 200 to 1200 and so crosses the edge at 960, which is why a split has to
  // narrow it.
  const notes = window('Notes', 7, { x: 200, y: 100, w: 1000, h: 600 }, 0)
  const safari = window('Safari', 8, { x: 0, y: 25, w: 500, h: 500 }, 1)
  const state = { front: 'Notes', stealsFocus: false }
  const windows = [notes, safari]
  const leases = createSurfaceLeases()
  const screen = createCrewScreen({
    screen: { displays: () => [display(1, 0, 1440, 900)], pointer: () => ({ x: 0, y: 0 }) },
    windows: {
      // The list is a snapshot. Without the clone, a move would also change the frame that the
      // screen keeps for putting the window back.
      listWindows: async () => ({
        ok: true,
        windows: structuredClone(windows),
        caps: { platform: 'darwin', supported: true, axTrusted: true, titles: true },
      }),
      // Changes the window in place and reports exactly the frame asked for, so `applied` equals
      // the target in these tests.
      async moveWindow({ pid }, to) {
        Object.assign(windows.find((each) => each.pid === pid)!, to)
        if (state.stealsFocus) state.front = windows.find((each) => each.pid === pid)!.app
        return { ok: true, exact: true, resized: true, applied: to }
      },
    },
    apps: {
      getFrontmostAppInfo: async () => ({ name: state.front, bundle: '', appKey: '' }),
      getLastUserFrontmostApp: () => ({ name: 'Notes', bundle: '', appKey: '' }),
      userAppsByRecency: async () => [],
      isJarnApp: (name) => name === 'Jarn',
    },
    leases,
  })
  const split = (crewId: string, tiles = 2, shown: string[] = []) =>
    screen.beginSplitScreen(crewId, {
      tiles,
      onTile: (id, tile) => shown.push(`${id} ${tile?.kind ?? 'none'}`),
    })
  return { notes, safari, state, windows, split }
}

const frameOf = ({ x, y, w, h }: Frame) => ({ x, y, w, h })

describe('the split screen', () => {
  it('narrows the window of the application before Jarn, and puts it back once', async () => {
    const { notes, safari, state, split } = desktop()
    const before = frameOf(notes)
    // With Jarn in front, the user's application has to come from the last one known, which is
    // Notes.
    state.front = 'Jarn'
    const layout = await split('one')
    expect(frameOf(notes)).toEqual(LEFT)
    expect(safari.w).toBe(500)
    // Both calls start before either is finished, and must share one restore. A second attempt
    // would no longer find the window at its narrowed place.
    const ends = await Promise.all([layout.end(), layout.end()])
    expect(ends).toEqual([{ restored: true }, { restored: true }])
    expect(frameOf(notes)).toEqual(before)
  })

  it('leaves a window where the user has put it', async () => {
    const { notes, windows, split } = desktop()
    const first = await split('one')
    // Narrowing left the window at x 0, so 300 is far beyond the tolerance of 12 and counts as the
    // user's own move.
    notes.x = 300
    expect(await first.end()).toEqual({ restored: false, error: 'moved-by-user' })
    expect(notes.x).toBe(300)
    // Notes now spans 300 to 1260, so it is narrowed again and there is something to restore.
    const second = await split('two')
    // Takes Notes off the list. No window of its process is left, which is told apart from one
    // that has moved.
    windows.shift()
    expect(await second.end()).toEqual({ restored: false, error: 'window-gone' })
  })

  it('gives each worker one tile of one kind, which no other crew has', async () => {
    const { split } = desktop()
    const shown: string[] = []
    // The awaits run in turn, so the second crew finds Notes already narrowed and gets no restore
    // target of its own.
    const [first, second] = [await split('one', 2, shown), await split('two', 2)]
    const tile = first.claimTile('qa', 'terminal-view')
    expect(tile?.rect).toEqual({ x: 960, y: 25, w: 480, h: 438 })
    expect(first.claimTile('qa', 'terminal-view')).toEqual(tile)
    expect(first.claimTile('qa', 'browser-window')).toBeUndefined()
    expect(second.restoreTarget).toBeUndefined()
    expect(second.claimTile('docs', 'terminal-view')?.rect.y).toBe(463)
    expect(first.claimTile('build', 'terminal-view')).toBeUndefined()
    // Naming a kind that the tile does not have releases nothing; the final list of calls proves
    // that it was not announced either.
    first.releaseTile('qa', 'browser-window')
    first.releaseTile('qa')
    expect(second.claimTile('build', 'terminal-view')?.rect.y).toBe(25)
    expect(shown).toEqual(['qa terminal-view', 'qa none'])
  })

  it('places a window in its tile, and reports when that took the focus', async () => {
    const { safari, state, split } = desktop()
    const layout = await split('one')
    const place = () => layout.placeWindow('qa', safari)
    expect(await place()).toEqual({ ok: false, error: 'no-tile' })
    const { rect } = layout.claimTile('qa', 'browser-window')!
    expect(await place()).toEqual({ ok: true, applied: rect, stoleFocus: false })
    // From here a move brings Safari in front of Notes. The placing still succeeds, but has to
    // report the change.
    state.stealsFocus = true
    expect(await place()).toMatchObject({ stoleFocus: true })
  })
})
