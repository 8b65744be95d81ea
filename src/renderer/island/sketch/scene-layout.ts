/*
 * Turns the objects and links of a scene into coordinates and arrow strokes, without rendering
 * them. Objects first get distinct cells on a grid of 5 by 3, and the used part of that grid sets
 * the width, the height and the column size. Links are resolved against the placed objects, in
 * their given order. Each then becomes a straight arrow, or an arc over the objects in its way.
 */
import type { PropsOf } from '../../../shared/answers/show/components.ts'
import { cellText } from '../../../shared/answers/visuals/fields.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { numberOr } from '../../../shared/util/json.ts'
import { labelLines } from './label-lines.ts'
import { connectionsOf, namedOf, propsOfElements } from './references.ts'
import { arrowDrawables, directionOf, lineStyle, middleOf, moved, type Point } from './strokes.ts'

const MAX_OBJECTS = 10
const MAX_LINKS = 12
const COLS = 5
const ROWS = 3
const MAX_W = 520
const ROW_H = 136
const OBJ_W = 70
const OBJ_H = 56
const TWIN_OFFSET = 7
const CHAR_W = 6.6
/** For each column that a link passes over. */
const DETOUR_H = 22
const DETOUR_LABEL_H = 20

interface Cell {
  col: number
  row: number
}

/** Moves an object whose cell is taken to the nearest free one, in the same row if possible. */
function separated<T extends Cell>(objects: T[]): T[] {
  const isAt = (a: Cell) => (b: Cell) => a.col === b.col && a.row === b.row
  // There are 15 cells and at most 10 objects, so a free one is left for each object that has to
  // move.
  const free = Array.from({ length: COLS * ROWS }, (_, index) => ({
    col: index % COLS,
    row: Math.floor(index / COLS),
  })).filter((cell) => !objects.some(isAt(cell)))
  return objects.map((object, index) => {
    // The first object given for a cell keeps it; later ones move.
    if (objects.findIndex(isAt(object)) === index) return object
    // A change of row costs 5, more than the 4 columns a row can span, so another row wins just
    // when the own row is full.
    const distanceTo = ({ col, row }: Cell) => Math.abs(col - object.col) + COLS * Math.abs(row - object.row)
    free.sort((a, b) => distanceTo(a) - distanceTo(b))
    return { ...object, ...free.shift() }
  })
}

/** The distance from an object's centre to where an arrow is clear of its picture, its ring and its texts. */
function gapOf({ label, note, hot }: { label: string; note: string; hot: boolean }, [ux, uy]: Point): number {
  const below = 54 + (labelLines(label).length > 1 ? 16 : 0) + (note ? 15 : 0)
  // Divides by each part of the direction to find which side of the surrounding box the arrow
  // meets first. A part of 0 gives Infinity, so the other decides: straight down from a one-line
  // label without a note, the gap is 54.
  return Math.min((hot ? 49 : 43) / Math.abs(ux), (uy > 0 ? below : 36) / Math.abs(uy))
}

function labelPlace(text: string, start: Point, end: Point, isLowerTwin: boolean) {
  const [x, y] = middleOf(start, end)
  const [across, down] = [Math.abs(end[0] - start[0]), Math.abs(end[1] - start[1])]
  // A steep arrow has its text beside it, starting 10 to the right of its middle.
  if (down > across) return { at: [x + 10, y + 4] as Point, anchor: 'start' as const, limit: 14 }
  // Fits the text to the arrow's length: 100 units hold 15 characters.
  const limit = clamp(Math.floor(Math.hypot(across, down) / CHAR_W), 7, 18)
  const lift = 9 + 14 * (labelLines(text, limit).length - 1)
  return { at: [x, isLowerTwin ? y + 18 : y - lift] as Point, limit }
}

/** Places a scene's objects and routes its arrows. Returns null for a scene without objects. */
export function sceneLayout({ objects: objectNodes, links: linkNodes = [] }: PropsOf<'Scene'>) {
  // Without a col, objects line up by index. A sixth one is clamped to column 4, finds the row
  // full and moves to the row below.
  const given = separated(
    propsOfElements(objectNodes, MAX_OBJECTS).map((props, index) => ({
      ...namedOf(props),
      note: cellText(props.note),
      hot: props.hot === true,
      col: clamp(Math.round(numberOr(props.col, index)), 0, COLS - 1),
      row: clamp(Math.round(numberOr(props.row, 0)), 0, ROWS - 1),
    })),
  )
  if (given.length === 0) return null
  const [cols, rows] = [given.map(({ col }) => col), given.map(({ row }) => row)]
  // Leading empty columns and rows are cut off, so a scene that starts at column 2 has no blank
  // space on its left.
  const [firstCol, firstRow] = [Math.min(...cols), Math.min(...rows)]
  const colCount = Math.max(...cols) - firstCol + 1
  // Five columns would get 104 each, so the minimum of 112 widens the scene to 560.
  const colWidth = clamp(MAX_W / colCount, 112, 176)
  const objects = given.map(({ col, row, ...object }) => ({
    ...object,
    x: (col - firstCol) * colWidth + (colWidth - OBJ_W) / 2,
    y: (row - firstRow) * ROW_H + 14,
    w: OBJ_W,
    h: OBJ_H,
  }))
  const centreOf = (index: number): Point => [objects[index]!.x + OBJ_W / 2, objects[index]!.y + OBJ_H / 2]

  /** How far a link must rise to pass over the objects that stand between its ends; 0 when there are none. */
  function detourOf(from: number, to: number): number {
    const { row, col } = given[from]!
    const [left, right] = [Math.min(col, given[to]!.col), Math.max(col, given[to]!.col)]
    const isBlocked = given.some((object) => object.row === row && object.col > left && object.col < right)
    // From column 0 to 2 a link to a later object rises 22 and the one back 44, which keeps such a
    // pair apart.
    return given[to]!.row === row && isBlocked ? DETOUR_H * (right - left - (from < to ? 1 : 0)) : 0
  }

  const kept = connectionsOf(linkNodes, MAX_LINKS, objects).filter(({ from, to }) => from !== to)
  const links = kept.flatMap(({ from, to, label, style, hot }, index) => {
    const stroke = {
      ...lineStyle(`link|${index}|${label}`, hot, 1.1),
      disableMultiStroke: style === 'dashed',
    }
    const drawn = { index, hot, dashed: style === 'dashed' }
    const rise = detourOf(from, to)
    if (rise > 0) {
      // These ends lie 4 above the pictures and need no gaps.
      const [start, end] = [from, to].map((object): Point => [centreOf(object)[0], objects[object]!.y - 4])
      const arrow = arrowDrawables({
        from: start!,
        to: end!,
        gaps: [0, 0],
        stroke,
        both: style === 'both',
        rise,
      })!
      const at: Point = [middleOf(start!, end!)[0], start![1] - rise - 7]
      return { ...arrow, ...drawn, label: { text: label, at, limit: 40 } }
    }
    const { along, down } = directionOf(centreOf(from), centreOf(to))
    const isTwin = kept.some((other) => other.from === to && other.to === from)
    // The two links of a pair get opposite signs, 7 and -7, and so run side by side.
    const offset = isTwin ? Math.sign(from - to) * TWIN_OFFSET : 0
    const arrow = arrowDrawables({
      from: moved(centreOf(from), down, offset),
      to: moved(centreOf(to), down, offset),
      gaps: [gapOf(objects[from]!, along), gapOf(objects[to]!, [-along[0], -along[1]])],
      stroke,
      both: style === 'both',
    })
    // A link without an arrow is dropped along with its label.
    if (!arrow) return []
    const place = labelPlace(label, arrow.start, arrow.end, offset > 0)
    return { ...arrow, ...drawn, label: { text: label, ...place } }
  })

  // Over the first row, a rise of 22 puts the label at 10 - 22 - 7 = -19, so the headroom becomes
  // 39.
  const highest = Math.min(0, ...links.map(({ label }) => label.at[1] - DETOUR_LABEL_H))
  return {
    width: colCount * colWidth,
    /** Above 0 when a link passes over the first row. */
    headroom: -highest,
    height: (Math.max(...rows) - firstRow + 1) * ROW_H - 4,
    objects,
    links,
  }
}
