/*
 * Turns a flow's columns and rows into pixel boxes for its nodes and SVG paths for its wires,
 * without drawing anything. flowGeometry first settles one node height, row height and column
 * pitch for the whole flow, then places the boxes, and derives each wire from the two boxes it
 * joins. A wire is either a direct curve or a detour below the row. Both helpers return a path and
 * a label anchor in the same shape, so the caller can treat all wires alike.
 */
import type { FlowLayout } from '../../../../shared/answers/visuals/graph.ts'

const NODE_H = 40
const NODE_H_WITH_SUB = 56
const ROW_H = 62
const ROW_GAP = 22
const LABEL_BAND = 18
const LABEL_LIFT = 8
const DETOUR_DEPTH = 13

/** The column pitch and the node width for up to that many columns. Each leaves room for the card's scroll bar. */
const GRID = [
  { upTo: 2, pitch: 260, nodeWidth: 170 },
  { upTo: 3, pitch: 202, nodeWidth: 150 },
  { upTo: 4, pitch: 146, nodeWidth: 116 },
  { upTo: 5, pitch: 115, nodeWidth: 94 },
  { upTo: 6, pitch: 95, nodeWidth: 80 },
]
const COMPACT_GRID = [
  { upTo: 2, pitch: 236, nodeWidth: 156 },
  { upTo: 3, pitch: 140, nodeWidth: 114 },
  { upTo: 4, pitch: 103, nodeWidth: 86 },
  { upTo: 5, pitch: 81, nodeWidth: 71 },
  { upTo: 6, pitch: 67, nodeWidth: 60 },
]

type Box = Record<'left' | 'top' | 'width' | 'height', number>

function directWire(source: Box, target: Box) {
  const [y1, y2] = [source.top + source.height / 2, target.top + target.height / 2]
  const middle = (source.left + source.width + target.left) / 2
  return {
    path: `M${source.left + source.width},${y1} C${middle},${y1} ${middle},${y2} ${target.left},${y2}`,
    anchor: { left: middle, top: (source.top + target.top) / 2 - LABEL_LIFT },
  }
}

/** A wire that leads back or skips a node runs below the row, with an arrowhead: straight, it would be hidden. */
function detour(source: Box, target: Box) {
  const [x1, x2] = [source.left + source.width / 2, target.left + target.width / 2]
  const [y1, y2] = [source.top + source.height, target.top + target.height + 1]
  const low = Math.max(y1, y2) + DETOUR_DEPTH
  // The sign makes the rounded corners bend towards the target: 6 to the right, -6 to the left.
  // For a wire from a node to itself it is 0, so the path goes down and back up on one line.
  const turn = Math.sign(x2 - x1) * 6
  const line = `M${x1},${y1} V${low - 6} q0,6 ${turn},6 H${x2 - turn} q${turn},0 ${turn},-6 V${y2}`
  return { path: `${line} m-3.5,4 l3.5,-4 l3.5,4`, anchor: { left: (x1 + x2) / 2, top: low } }
}

/** Places the nodes and wires of a flow, in pixels. */
export function flowGeometry({ nodes, edges }: FlowLayout, compact: boolean) {
  const nodeHeight = nodes.some(({ sub }) => sub) ? NODE_H_WITH_SUB : NODE_H
  // Without second lines this is max(62, 40 + 22) = 62; with one, all rows grow to 56 + 22 = 78.
  const rowHeight = Math.max(ROW_H, nodeHeight + ROW_GAP)
  const band = edges.some(({ label }) => label) ? LABEL_BAND : 0
  // Columns count from 0. Math.max of an empty list is -Infinity, so the flow needs at least one
  // node.
  const columns = Math.max(...nodes.map(({ column }) => column)) + 1
  const grid = compact ? COMPACT_GRID : GRID
  // The first entry that is wide enough wins: four full-size columns get pitch 146 and width 116,
  // so 3 * 146 + 116 = 554 pixels. Beyond six columns the last entry is kept and the flow grows
  // wider.
  const { pitch, nodeWidth } = grid.find(({ upTo }) => upTo >= columns) ?? grid.at(-1)!
  const boxes = nodes.map(({ column, row }) => ({
    left: column * pitch,
    top: row * rowHeight + band,
    width: nodeWidth,
    height: nodeHeight,
  }))

  const wires = edges.flatMap(({ from, to, label }) => {
    // An unknown id gives -1, which finds no box, so the wire is dropped below. A repeated id
    // leads to its first node.
    const ends = [from, to].map((end) => nodes.findIndex(({ id }) => id === end))
    const [source, target] = ends.map((index) => boxes[index])
    if (!source || !target) return []
    const isDetour =
      target.left <= source.left || (target.top === source.top && target.left - source.left > pitch)
    return { lastEnd: Math.max(...ends), label, ...(isDetour ? detour : directWire)(source, target) }
  })

  return {
    width: (columns - 1) * pitch + nodeWidth,
    height: Math.max(
      ...boxes.map(({ top }) => top + nodeHeight),
      ...wires.map(({ anchor }) => anchor.top + LABEL_LIFT),
    ),
    pitch,
    boxes,
    wires,
  }
}
