import { AX_TEXT_TAGS, type GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import { LABEL_EQUAL, labelMatch } from '../../../../../shared/desktop/label-match.ts'
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { isPoint, type Point } from '../../toolset/members.ts'
import { dipPointToCapture, displayBoundsOfCapture } from '../geometry.ts'
import type { Run } from '../run.ts'
import type { Observation } from '../run-screen.ts'
import { centreOf, findAxElement, rowByLabel, sameRowIn, stableHandleCoordinate } from '../targets.ts'
import type { SequenceStep } from './steps.ts'

/** A row of the current observation, or a point in capture pixels with the row that lies there. */
export type Aim = { row: GuideElement; point?: undefined } | { row?: GuideElement; point: Point }

function atDesktopPoint({ screen }: Run, dip: Point | null, row?: GuideElement): Aim | null {
  const { capture } = screen.current()
  const bounds = displayBoundsOfCapture(capture)
  const size = { capW: capture.width ?? 0, capH: capture.height ?? 0 }
  const point = dip && bounds && size.capW > 0 ? dipPointToCapture(dip, bounds, size) : null
  return point && { point, row }
}

/** The smallest row at a point in capture pixels. */
export function rowAt({ capture, elements }: Observation, [x, y]: Point): GuideElement | undefined {
  const bounds = displayBoundsOfCapture(capture)
  if (!bounds || !capture.width || !capture.height) return undefined
  const [left, top] = [
    bounds.x + (x * bounds.width) / capture.width,
    bounds.y + (y * bounds.height) / capture.height,
  ]
  return elements
    .filter(({ bbox }) => left >= bbox.x && left < bbox.x + bbox.w && top >= bbox.y && top < bbox.y + bbox.h)
    .sort((a, b) => a.bbox.w * a.bbox.h - b.bbox.w * b.bbox.h)[0]
}

/** Finds a label that no accessibility row has among the text that is read from the pixels. */
async function resolveVisualFallback(run: Run, label: string): Promise<Aim | null> {
  const { elements } = run.screen.current()
  const pixelRows = elements.filter(({ source }) => source === 'pixel')
  const known = rowByLabel(pixelRows, label)
  if (known) return centreAim(run, known)
  const read = await run.attempt(
    () => run.deps.perception.pixelRows({ axRows: elements.length - pixelRows.length }),
    null,
  )
  const found = rowByLabel(read?.rows ?? [], label)
  return found ? atDesktopPoint(run, centreOf(found)) : null
}

export const centreAim = (run: Run, row: GuideElement): Aim | null =>
  atDesktopPoint(run, centreOf(row.bbox), row)

export const aimOfRow = (run: Run, row: GuideElement): Aim | null =>
  row.source === 'pixel' ? centreAim(run, row) : { row }

/** Whether the step's index is from an older list: another control than the one at that index has its label. */
export function indexContradictsLabel({ shown }: Run, { index, label }: SequenceStep): boolean {
  const rows = shown?.observation.elements ?? []
  const wanted = trimmedText(label)
  const row = rows.find((each) => each.index === index)
  if (!row?.label || !wanted || labelMatch(row.label, wanted) || labelMatch(wanted, row.label)) return false
  // The text beside a field may be its label.
  return rows.some(({ tag, label: own }) => !AX_TEXT_TAGS.has(tag) && labelMatch(own, wanted) === LABEL_EQUAL)
}

/** Whether a page has several controls with the label by which the step names one, such as "Cancel booking". */
export function mayMeanAnother({ screen }: Run, step: SequenceStep, { row, point }: Aim): boolean {
  const isNamedOtherwise = [step.index, step.handleId, step.rowId].some((id) => id !== undefined)
  if (!row?.target?.document || point || isNamedOtherwise) return false
  const { elements } = screen.current()
  const like = elements.filter(
    ({ tag, label, target, ax }) =>
      tag === row.tag && label === row.label && target?.document === row.target?.document && !ax?.blocked,
  )
  return like.length > 1
}

/** An index names a row of the list that the model saw, which a newer list may number differently. */
export async function resolveAim(run: Run, step: SequenceStep): Promise<Aim | null> {
  const { elements } = run.screen.current()
  const { handleId, rowId, index, role, coordinate } = step
  const label = trimmedText(step.label)
  if (isPoint(coordinate) && index === undefined)
    return { point: coordinate, row: rowAt(run.screen.current(), coordinate) }

  const seen = findAxElement(run.shown?.observation.elements ?? [], { handleId, rowId, index })
  const row = seen ? sameRowIn(elements, seen) : findAxElement(elements, { handleId, rowId, label, role })
  if (row) return aimOfRow(run, row)
  if (seen) return null
  if (typeof handleId === 'string') {
    const resolved = await run.attempt(() => run.deps.resolveStableHandle(handleId), { ok: false })
    if (resolved.ok) return atDesktopPoint(run, stableHandleCoordinate(resolved))
  }
  return label ? resolveVisualFallback(run, label) : null
}
