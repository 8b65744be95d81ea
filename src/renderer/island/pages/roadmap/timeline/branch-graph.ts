/*
 * Turns timeline entries into plain drawing data, without touching the DOM. Each entry first gets
 * a lane and a height; from these rows come one trunk line, a branch for each side lane in each
 * run of side rows, and a dot per row. Rows must run from top to bottom, since the paths take
 * their bounds from neighbouring, first and last rows.
 */
import type { Category, TimelineEntry } from './entries.ts'

type Lane = 'trunk' | 'cto' | 'report'

const LANES: Record<Lane, { x: number; colour: string }> = {
  trunk: { x: 10, colour: 'var(--accent)' },
  cto: { x: 23, colour: '#a78bfa' },
  report: { x: 35, colour: '#34d399' },
}
const LANE_OF: Record<Category, Lane> = { cto: 'cto', report: 'report', work: 'trunk', milestone: 'trunk' }

const ROW_HEIGHT = 42
const FIRST_ROW_Y = 18
const BEND = 0.55
const DOT_GAP = 3.5

export interface BranchGraph {
  svgHeight: number
  /** `d` is in the syntax of an SVG path. */
  paths: { key: string; lane: Lane; d: string; colour: string }[]
  dots: { id: string; lane: Lane; x: number; y: number; r: number; colour: string }[]
}

const round = (value: number) => Math.round(value * 10) / 10
const point = (x: number, y: number) => `${round(x)} ${round(y)}`
/**
 * Takes two control points and then the end; the curve starts where the path stands.
 */
const curve = (...points: [x: number, y: number][]) => `C ${points.map(([x, y]) => point(x, y)).join(', ')}`

interface Row {
  entry: TimelineEntry
  lane: Lane
  y: number
}

/** The first and the last index of each run of rows beside the trunk. */
function sideRuns(rows: readonly Row[]): { from: number; to: number }[] {
  const runs: { from: number; to: number }[] = []
  rows.forEach(({ lane }, at) => {
    if (lane === 'trunk') return
    const last = runs.at(-1)
    // Lanes trunk, cto, report, trunk, cto give the runs 1 to 2 and 4 to 4. A run can mix both
    // side lanes.
    if (last?.to === at - 1) last.to = at
    else runs.push({ from: at, to: at })
  })
  return runs
}

/** The line of a lane from where it leaves the trunk to its last row, and back once every suggestion is decided. */
function branchPath(
  rows: readonly Row[],
  { from, to }: { from: number; to: number },
  lane: Lane,
): string | null {
  const own = rows.slice(from, to + 1).filter((row) => row.lane === lane)
  if (own.length === 0) return null
  const trunkX = LANES.trunk.x
  const { x } = LANES[lane]
  // The row before a run is on the trunk, so the branch leaves just below its dot. A run at the
  // very top has no such row and forks a little above its first dot, but not above 4.
  const fork = from > 0 ? rows[from - 1]!.y + DOT_GAP : Math.max(4, rows[0]!.y - 16)
  // The branch reaches its lane within 20 units and then runs straight. With a trunk row at 18 and
  // a cto row at 60, the fork is 21.5, the elbow 41.5, and a line goes on to 60.
  const elbow = Math.min(own[0]!.y, fork + 20)
  const bend = BEND * Math.max(6, elbow - fork)
  const last = own.at(-1)!.y
  const parts = [`M ${point(trunkX, fork)}`, curve([trunkX, fork + bend], [x, elbow - bend], [x, elbow])]
  if (last > elbow) parts.push(`L ${point(x, last)}`)

  const next = rows[to + 1]
  // Only the cto lane joins the trunk again, and only when its rows in this run are all done and a
  // trunk row follows.
  if (lane === 'cto' && next && own.every(({ entry }) => entry.status === 'done')) {
    const [start, end] = [last + 3, next.y - DOT_GAP]
    const gap = end - start
    // A wide gap keeps the line straight until 20 units before the end; a narrower one is a single
    // curve. With 6 or less there is no room, and the branch just ends.
    if (gap > 22)
      parts.push(`L ${point(x, end - 20)}`, curve([x, end - 9], [trunkX, end - 11], [trunkX, end]))
    else if (gap > 6) parts.push(curve([x, start + BEND * gap], [trunkX, end - BEND * gap], [trunkX, end]))
  }
  return parts.join(' ')
}

function trunkPath(rows: readonly Row[]): { key: string; d: string } | null {
  const trunk = rows.filter(({ lane }) => lane === 'trunk')
  const first = rows[0]!.y
  const x = LANES.trunk.x
  // Without trunk rows a short stem remains above the first dot: for a first row at 18 it runs
  // from 4 to 8.
  if (trunk.length === 0) {
    const start = Math.max(4, first - 18)
    return { key: 'trunk-stem', d: `M ${point(x, start)} L ${point(x, Math.max(start + 4, first - 12))}` }
  }
  const start = rows[0]!.lane === 'trunk' ? first : Math.max(6, first - 16)
  const end = trunk.at(-1)!.y
  // A trunk row that is both first and the only one gives a line without length, so none is drawn.
  return end > start ? { key: 'trunk', d: `M ${point(x, start)} L ${point(x, end)}` } : null
}

/**
 * The lines and dots beside the timeline's rows. Suggestions and reports branch off from a trunk of finished work.
 * `dotYs` holds the measured centre of each row's dot.
 */
export function buildBranchGraph(
  entries: readonly TimelineEntry[],
  dotYs: readonly number[] = [],
): BranchGraph {
  const rows = entries.map((entry, at): Row => {
    const measured = dotYs[at]
    // Here `y` only says whether the measurement is usable. Otherwise the row falls back to even
    // spacing, so the third stands at 2 * 42 + 18 = 102.
    const y = measured !== undefined && measured > 0 && Number.isFinite(measured)
    return { entry, lane: LANE_OF[entry.category], y: y ? measured : at * ROW_HEIGHT + FIRST_ROW_Y }
  })
  // The path functions read the first row unchecked, so an empty list has to end here.
  if (rows.length === 0) return { svgHeight: 0, paths: [], dots: [] }

  const hasTrunk = rows.some(({ lane }) => lane === 'trunk')
  const radiusOf = ({ lane }: Row, at: number) => {
    // Only the last dot can be larger.
    if (at < rows.length - 1) return 3
    if (lane === 'trunk') return 4.5
    return hasTrunk ? 3 : 4
  }
  const trunk = trunkPath(rows)
  const branches = (['cto', 'report'] as const).flatMap((lane) =>
    sideRuns(rows).flatMap((run) => {
      const d = branchPath(rows, run, lane)
      return d ? { key: `${lane}:${run.from}`, lane, d, colour: LANES[lane].colour } : []
    }),
  )
  return {
    svgHeight: Math.ceil(rows.at(-1)!.y + 18),
    paths: [
      ...(trunk ? [{ ...trunk, lane: 'trunk' as const, colour: LANES.trunk.colour }] : []),
      ...branches,
    ],
    dots: rows.map((row, at) => ({
      id: row.entry.id,
      lane: row.lane,
      ...LANES[row.lane],
      y: round(row.y),
      r: radiusOf(row, at),
    })),
  }
}
