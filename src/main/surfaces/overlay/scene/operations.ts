/*
 * Turns loosely typed drawing operations into new annotation scenes and leaves the given scene
 * untouched. Input passes through the cleaning helpers, then through `revised`, which drops a
 * guide that has lost its mark and raises the revision when the content differs. Callers can
 * therefore tell by identity whether something changed. Reconciling with the current window ends
 * in the same step, while the overlay's view is derived from the scene and keeps its revision.
 */
import { isDeepStrictEqual } from 'node:util'
import { type Point, relativeTo, sameFrame, validFrame } from '../../../../shared/desktop/frame.ts'
import { clamp01 } from '../../../../shared/overlay/scene/geometry.ts'
import {
  ANNOTATION_SHAPE_KINDS,
  type AnnotationOwner,
  type AnnotationScene,
  type SceneGuide,
  type SceneMark,
  type ShapeKind,
} from '../../../../shared/overlay/scene/types.ts'
import { stripEmphasis } from '../../../../shared/speech/markdown.ts'
import { ellipsize, trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { isFinitePoint } from '../../rectangles.ts'
import { sameOutlineOwner } from '../outline/owner.ts'

/**
 * The newest marks win: with 48 in the scene, adding one with a new id pushes out the first.
 */
const MAX_SCENE_MARKS = 48
const POINTS_MAX = 200

/**
 * Stored ids and the ids in later operations get the same cleaning, so an id that cleaning changes
 * still finds its mark.
 */
export const cleanId = (value: unknown) => trimmedText(value, 64)
const cleanLabel = (value: unknown) => ellipsize(oneLine(stripEmphasis(trimmedText(value))), 60)
/**
 * An ink that is not a hex colour of 3, 4, 6 or 8 digits becomes an empty string: `#12345` has
 * five digits and is dropped.
 */
const cleanInk = (value: unknown) =>
  /^#(?:[0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i.exec(trimmedText(value))?.[0] ?? ''

/** Returns null when there are too few points for the kind. */
function cleanPoints(value: unknown, kind: ShapeKind): Point[] | null {
  // Unusable points go before the cut and the count, so they take no place among the 200, and a
  // polygon given three points with one unusable ends up with two and is refused.
  const given = Array.isArray(value) ? value.filter(isFinitePoint) : []
  const points = given.slice(0, kind === 'circle' ? 2 : POINTS_MAX).map(({ x, y }) => ({ x, y }))
  return points.length >= (kind === 'polygon' ? 3 : 2) ? points : null
}

function cleanOwner(value: unknown): AnnotationOwner | null {
  const { pid, windowId, document, rect: given } = asObject(value) ?? {}
  const rect = validFrame(given)
  return (
    rect && { pid: numberOr(pid, 0), windowId: numberOr(windowId, 0), document: textOr(document, ''), rect }
  )
}

function normalizeMark(given: JsonObject): SceneMark | null {
  const id = cleanId(given.id)
  const kind = ANNOTATION_SHAPE_KINDS.find((each) => each === given.kind)
  const points = kind && cleanPoints(given.points, kind)
  if (!id || !kind || !points) return null
  return {
    id,
    groupId: cleanId(given.groupId) || 'default',
    kind,
    points,
    displayId: numberOr(given.displayId, 0),
    owner: cleanOwner(given.owner),
    label: cleanLabel(given.label),
    filled: given.filled === true,
    ink: cleanInk(given.ink),
    progress: clamp01(given.progress),
    hidden: false,
  }
}

/**
 * A default applies to a missing field alone. An unusable ink in the patch clears the ink, whereas
 * unusable points or an empty group id keep the old ones. The id, kind, display and owner can't be
 * patched.
 */
function patched(mark: SceneMark, patch: JsonObject): SceneMark {
  const {
    points,
    label = mark.label,
    filled = mark.filled,
    ink = mark.ink,
    progress = mark.progress,
    groupId,
  } = patch
  return {
    ...mark,
    points: cleanPoints(points, mark.kind) ?? mark.points,
    label: cleanLabel(label),
    filled: filled === true,
    ink: cleanInk(ink),
    progress: clamp01(progress),
    groupId: cleanId(groupId) || mark.groupId,
  }
}

/** Returns undefined for a guide that is not valid. */
function guideOf(scene: AnnotationScene, value: unknown): SceneGuide | null | undefined {
  if (value === null) return null
  const { markId, point, displayId } = asObject(value) ?? {}
  if (isFinitePoint(point)) return { point: { x: point.x, y: point.y }, displayId: numberOr(displayId, 0) }
  return scene.marks.some(({ id }) => id === cleanId(markId)) ? { markId: cleanId(markId) } : undefined
}

/** Returns the same scene when nothing changes. A guide goes with the mark that it rides. */
export function revised(scene: AnnotationScene, marks: SceneMark[], wanted = scene.guide): AnnotationScene {
  const guide = wanted && 'markId' in wanted && !marks.some(({ id }) => id === wanted.markId) ? null : wanted
  // The deep comparison lets an operation without effect, such as clearing an id that is not
  // there, pass without a new revision.
  return isDeepStrictEqual([marks, guide], [scene.marks, scene.guide])
    ? scene
    : { marks, guide, revision: scene.revision + 1 }
}

/** Applies a page's operation, which may be malformed. */
export function applySceneOp(scene: AnnotationScene, op: JsonObject): AnnotationScene {
  const { marks } = scene
  switch (op.op) {
    case 'add': {
      const mark = normalizeMark(asObject(op.mark) ?? {})
      if (!mark) return scene
      const at = marks.findIndex(({ id }) => id === mark.id)
      return revised(scene, at < 0 ? [...marks, mark].slice(-MAX_SCENE_MARKS) : marks.with(at, mark))
    }
    case 'update':
      return revised(
        scene,
        marks.map((mark) => (mark.id === cleanId(op.id) ? patched(mark, asObject(op.patch) ?? {}) : mark)),
      )
    case 'clear':
      return revised(
        scene,
        marks.filter(({ id }) => id !== cleanId(op.id)),
      )
    // An empty group id matches nothing, since the group id of an added mark falls back to
    // `default`.
    case 'clearGroup':
      return revised(
        scene,
        marks.filter(({ groupId }) => groupId !== cleanId(op.groupId)),
      )
    case 'clearAll':
      // The explicit null matters: an omitted guide would default to the current one, and a guide
      // at a point would survive.
      return revised(scene, [], null)
    case 'guide':
      // For an invalid guide, `guideOf` gives undefined, the default parameter of `revised` steps
      // in, and the current guide stays.
      return revised(scene, marks, guideOf(scene, op.guide))
    default:
      return scene
  }
}

/** Hides owned marks while no window can be read, and removes those whose window has moved or was replaced. */
export function reconcileSceneOwner(scene: AnnotationScene, owner: AnnotationOwner | null) {
  const removals: string[] = []
  const marks = scene.marks.flatMap((mark) => {
    if (!mark.owner) return mark
    if (!owner) return { ...mark, hidden: true }
    const isSame = sameOutlineOwner(mark.owner, owner)
    if (isSame && sameFrame(mark.owner.rect, owner.rect)) return { ...mark, hidden: false }
    removals.push(`${mark.id}:${isSame ? 'owner-moved' : 'owner-changed'}`)
    return []
  })
  return { scene: revised(scene, marks), removals }
}

/** Returns what the overlay at `origin` draws of the scene. */
export function sceneForOverlay(
  { marks, guide, revision }: AnnotationScene,
  origin: Point,
  displayId: number,
): AnnotationScene {
  // Display id 0, the fallback for a missing one, counts as being on whichever display is asked
  // about.
  const isHere = (place: { displayId: number }) => place.displayId === 0 || place.displayId === displayId
  const shown = marks
    .filter((mark) => !mark.hidden && isHere(mark))
    .map((mark) => ({ ...mark, owner: null, points: mark.points.map((point) => relativeTo(point, origin)) }))
  if (guide && 'point' in guide)
    return {
      marks: shown,
      guide: isHere(guide) ? { ...guide, point: relativeTo(guide.point, origin) } : null,
      revision,
    }
  // A guide is left out while its mark is hidden or on another display.
  return { marks: shown, guide: shown.some(({ id }) => id === guide?.markId) ? guide : null, revision }
}
