/*
 * Counts how many successive rounds of requests two layout jobs need: tiling two windows, and
 * restoring a workspace of ten. Stubbed handlers answer the window requests from fixed frames and
 * number each reply by its round. The figures therefore depend on which requests wait for others,
 * not on elapsed time.
 */
import { setImmediate as later } from 'node:timers/promises'
import type { Figure } from '../scripts/figure.ts'
import { windowsForTests } from '../src/main/desktop/windows/windows.testing.ts'
import { applyWorkspaceGeometryTo } from '../src/main/desktop/workspaces/apply-layout.ts'
import type { SavedWorkspace } from '../src/shared/workspaces/workspaces.ts'

const WINDOWS = 10

const frames = Array.from({ length: WINDOWS }, (_, at) => ({ x: at * 30, y: 50, w: 500, h: 400 }))

/**
 * Counts the rounds of requests after the initial window listing. A request sent after another's reply
 * belongs to a later round. The work returns whether it placed every window.
 */
async function countRounds(work: (windows: ReturnType<typeof windowsForTests>) => Promise<boolean>) {
  let answered = 0
  // The round is fixed on arrival, before the wait, so requests sent together share one. After the
  // listing, `answered` is 1: ten moves sent at once all take round 2, while ten moves that each
  // await the last take rounds 2 to 11.
  const answer = (reply: object) => async () => {
    const round = answered + 1
    await later()
    answered = Math.max(answered, round)
    return { ok: true, ...reply }
  }
  const rows = frames.map((frame, at) => ({ app: 'Notes', pid: 7, id: at + 1, ...frame }))
  const windows = windowsForTests('darwin', [], {
    listwindows: answer({ windows: rows, displays: [] }),
    displays: answer({ displays: [] }),
    movewindow: answer({ exact: true }),
    raisewindow: answer({}),
  })
  windows.installWorkspaceGeometry()
  if (!(await work(windows))) throw new Error('Not every window was placed.')
  // Takes off the listing's own round. Ten moves sent together end at round 2 and give 1, which is
  // the limit.
  return answered - 1
}

/**
 * Saved windows have y 500 while the listing reports y 50, so each one has to move.
 */
const workspace: SavedWorkspace = {
  id: 'bench',
  name: 'Bench',
  createdAt: 0,
  updatedAt: 0,
  geometryCaptured: true,
  tabs: [],
  terminals: [],
  displays: [],
  apps: [
    {
      name: 'Notes',
      bundle: '',
      role: 'app',
      windows: frames.map((frame) => ({ ...frame, y: 500, display: 1 })),
    },
  ],
}

export default async function measureLayout(): Promise<Figure[]> {
  const { log } = console
  console.log = () => {}
  try {
    const tiled = await countRounds(async ({ tileTwoWindows }) => (await tileTwoWindows('Notes')).ok)
    const laidOut = await countRounds(async (windows) => {
      const deps = {
        ...windows,
        currentDisplayIdentities: windows.listDisplays,
        runningAppsDetailed: async () => [],
        windowGeometryAvailable: () => true,
      }
      return (await applyWorkspaceGeometryTo(workspace, deps)).applied === WINDOWS
    })
    return [
      { name: 'Rounds of requests that tile two windows', value: tiled, unit: '', limit: 1 },
      { name: `Rounds of requests that lay out ${WINDOWS} windows`, value: laidOut, unit: '', limit: 1 },
    ]
  } finally {
    console.log = log
  }
}
