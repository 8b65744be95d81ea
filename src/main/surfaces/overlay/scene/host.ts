/*
 * Keeps one scene of marks and an optional guide, and sends the part that fits the current display
 * to the overlay. A request enters through `apply`, is completed with screen points, an owner and
 * a display, and is then applied to the scene. Every change of the scene goes through `adopt`,
 * which repaints and starts or stops the tracking of owned marks. Completing an add can wait for a
 * window read, so a counter of clears tells whether the scene was cleared meanwhile.
 */
import type { Display, Point, Rectangle, Screen } from '../../../../platform/screen.ts'
import {
  type AnnotationOwner,
  type AnnotationScene,
  EMPTY_SCENE,
  type SceneApplyResult,
} from '../../../../shared/overlay/scene/types.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { centerOf, isFinitePoint } from '../../rectangles.ts'
import type { OverlayCanvas } from '../canvas.ts'
import { applySceneOp, cleanId, reconcileSceneOwner, revised, sceneForOverlay } from './operations.ts'

export const SCENE_OWNER_POLL_MS = 500
const OWNER_STAMP_TTL_MS = 400
export const SCENE_IDLE_MS = 60_000
/** A model's point may lie slightly outside its screenshot. */
const FRACTION_SLACK = 0.05

interface SceneHostDeps {
  screen: Pick<Screen, 'displays' | 'displayNearest'>
  canvas: OverlayCanvas
  /** Resolves to null when no window can be read. */
  readOwner(): Promise<AnnotationOwner | null>
  /**
   * The area that screenshot fractions are scaled to. While it is null, points in screenshot space
   * are refused.
   */
  screenshotFrame(): Rectangle | null
  watchScroll(onScroll: () => void): () => void
}

const log = (line: string) => console.log(`[jarn-scene] ${line}`)
/**
 * Hidden marks count too, so the canvas stays in use while its marks wait for their window to
 * return.
 */
const isEmpty = ({ marks, guide }: AnnotationScene) => marks.length === 0 && !guide

/** The marks that an explanation draws over the desktop. They go when what they point at has moved. */
export function createSceneHost(deps: SceneHostDeps) {
  const { screen, canvas } = deps
  // Scenes are replaced and compared by reference: the same object means that nothing changed.
  let scene = EMPTY_SCENE
  // What was last sent to the page. It can hold fewer marks than `scene`, and it decides whether a
  // mark counts as displayed.
  let painted = EMPTY_SCENE
  let stopTracking: (() => void) | undefined
  let idle: NodeJS.Timeout | undefined
  // The owner check in progress, shared so that a poll and a probe do not read the window twice at
  // once.
  let checking: Promise<void> | undefined
  let stamp: { at: number; owner: Promise<AnnotationOwner | null> } | undefined
  /** A mark that was sent before a clear must not appear after it. */
  let clears = 0

  canvas.addLayer({ isInUse: () => !isEmpty(scene), repaint: () => isEmpty(scene) || paint() })

  // The overlay covers one display at a time. The display of the guide, or of the visible mark it
  // refers to, comes first, then that of the newest visible mark. A guide to a bare point falls
  // back to the nearest display. A display that is no longer connected gives undefined, and then
  // nothing is painted.
  function targetDisplay(): Display | undefined {
    const { marks, guide } = scene
    const guided =
      guide && ('point' in guide ? guide : marks.find(({ id, hidden }) => id === guide.markId && !hidden))
    const id = guided?.displayId || marks.findLast(({ hidden }) => !hidden)?.displayId
    if (id) return screen.displays().find((display) => display.id === id)
    return guide && 'point' in guide ? screen.displayNearest(guide.point) : undefined
  }

  function paint(): void {
    const display = targetDisplay()
    const frame = display && canvas.showBesideOutlines(display.bounds)
    // Without a frame the page still gets an empty scene, so that old marks do not stay up. It
    // keeps the revision of the real one.
    painted = frame
      ? sceneForOverlay(scene, frame, screen.displayNearest(centerOf(frame)).id)
      : { ...EMPTY_SCENE, revision: scene.revision }
    canvas.send('overlay:scene', painted)
  }

  // Returns the function that ends both the poll and the scroll watch. A scroll removes the owned
  // marks at once, without a window read.
  function startTracking(): () => void {
    const poll = setInterval(() => void tick(), SCENE_OWNER_POLL_MS).unref()
    const stopWatching = deps.watchScroll(() => {
      const unowned = scene.marks.filter(({ owner }) => !owner)
      log(`removed ${scene.marks.length - unowned.length} on scroll`)
      adopt(revised(scene, unowned))
    })
    return () => {
      clearInterval(poll)
      stopWatching()
    }
  }

  // Tracking runs exactly while some mark has an owner, and `??=` keeps a running tracker from
  // being started twice. Hiding comes last, after the page has received the empty scene.
  function adopt(next: AnnotationScene): void {
    if (next === scene) return
    scene = next
    paint()
    if (scene.marks.some(({ owner }) => owner)) stopTracking ??= startTracking()
    else {
      stopTracking?.()
      stopTracking = undefined
    }
    if (isEmpty(scene)) canvas.hideIfUnused()
  }

  async function checkOwner(): Promise<void> {
    // Owners are compared by reference, so a fresh stamp counts as unknown even if it describes
    // the same window.
    const known = new Set(scene.marks.map(({ owner }) => owner))
    const owner = await deps.readOwner()
    // A mark that arrived meanwhile was stamped by a newer read than this one.
    if (scene.marks.some((mark) => mark.owner && !known.has(mark.owner))) return
    const { scene: next, removals } = reconcileSceneOwner(scene, owner)
    if (removals.length > 0) log(`removed ${removals}`)
    adopt(next)
  }

  async function tick(): Promise<void> {
    if (!stopTracking) return
    checking ??= checkOwner().finally(() => {
      checking = undefined
    })
    await checking
  }

  function clearAll(reason: string): void {
    // Counts even when the scene is empty, because an add may still be waiting for its owner.
    clears++
    clearTimeout(idle)
    if (!isEmpty(scene)) log(`cleared (${reason})`)
    adopt(revised(scene, [], null))
  }

  // With a frame at x=100 and 800 wide, 0.5 becomes 500 and 1.04 becomes 932. One bad point
  // refuses the whole list.
  function fromScreenshot(points: unknown): Point[] | null {
    const frame = deps.screenshotFrame()
    const isFraction = (share: number) => share >= -FRACTION_SLACK && share <= 1 + FRACTION_SLACK
    if (!frame || !Array.isArray(points)) return null
    if (!points.every((point) => isFinitePoint(point) && isFraction(point.x) && isFraction(point.y)))
      return null
    return points.map(({ x, y }: Point) => ({ x: frame.x + x * frame.width, y: frame.y + y * frame.height }))
  }

  // Keeps the promise and not its result, so marks sent in quick succession share one window read,
  // even while it is still running.
  function ownerForStamp(): Promise<AnnotationOwner | null> {
    if (!stamp || Date.now() - stamp.at >= OWNER_STAMP_TTL_MS)
      stamp = { at: Date.now(), owner: deps.readOwner() }
    return stamp.owner
  }

  // Points are converted first, because the nearest display is looked up in screen points. Only a
  // missing owner is stamped; an explicit null leaves the mark free, so it outlives scrolling and
  // window changes.
  async function completeAdd(mark: JsonObject): Promise<JsonObject | null> {
    const points = mark.space === 'screenshot' ? fromScreenshot(mark.points) : mark.points
    const first = Array.isArray(points) && points.find(isFinitePoint)
    if (!first) return null
    const owner = mark.owner === undefined ? await ownerForStamp() : mark.owner
    return {
      op: 'add',
      mark: { ...mark, points, owner, displayId: mark.displayId || screen.displayNearest(first).id },
    }
  }

  // A guide to a mark, or one already in screen points, passes unchanged. A point that cannot be
  // converted gives null, which refuses the operation.
  function completeGuide(op: JsonObject): JsonObject | null {
    const point = asObject(op.guide)?.point
    if (op.space !== 'screenshot' || !point) return op
    const converted = fromScreenshot([point])
    return converted && { op: 'guide', guide: { point: converted[0] } }
  }

  // An accepted mark may lie on another display than the one being shown; the answer is then `ok`
  // but not `displayed`.
  function subjectDisplayed(op: JsonObject): boolean {
    if (op.op === 'guide' && op.guide) return !!painted.guide && canvas.isVisible()
    if (op.op !== 'add' && op.op !== 'update') return true
    const id = cleanId(op.op === 'add' ? asObject(op.mark)?.id : op.id)
    return painted.marks.some((mark) => mark.id === id) && canvas.isVisible()
  }

  const answer = (ok: boolean, displayed: boolean): SceneApplyResult => ({
    ok,
    displayed,
    revision: scene.revision,
    markIds: scene.marks.map(({ id }) => id),
  })

  return {
    async apply(request: unknown): Promise<SceneApplyResult> {
      const given = asObject(request) ?? {}
      if (given.op === 'probe') {
        // Checks the owner first, so the answer reflects the window as it is now and not as of the
        // last poll.
        await tick()
        return answer(
          true,
          scene.marks.some(({ hidden }) => !hidden),
        )
      }
      if (given.op === 'clearAll') {
        clearAll(trimmedText(given.reason, 60) || 'clearAll')
        return answer(true, true)
      }
      // Has to be read before the await below, or a clear during the wait would go unnoticed.
      const clearsBefore = clears
      const op =
        given.op === 'add'
          ? await completeAdd(asObject(given.mark) ?? {})
          : given.op === 'guide'
            ? completeGuide(given)
            : given
      if (!op || clears !== clearsBefore) return answer(false, false)

      const before = scene
      adopt(applySceneOp(scene, op))
      // Any operation that gets this far restarts the idle minute, even one that changes nothing.
      // Refused ones have returned above and do not extend it.
      clearTimeout(idle)
      if (!isEmpty(scene)) idle = setTimeout(() => clearAll('idle'), SCENE_IDLE_MS).unref()
      return answer(scene !== before, subjectDisplayed(op))
    },
  }
}
