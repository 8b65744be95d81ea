/*
 * Keeps a drawn ring on a target that can move, scroll away or be redrawn. A timer watches the
 * pointer and at intervals starts a search, which first confirms the owner and then follows the
 * native watch, the anchor's text, the anchor's element or a plain region. These paths end in
 * `moveTo`, which clips the found place to what may be ringed and paints or hides. `painted` holds
 * the bounds now drawn and `target` the latest known place, owner and source. Since the searches
 * are asynchronous, `isStopped` and the repeated owner checks keep a late answer from moving the
 * ring.
 */
import {
  centreOf,
  type Frame,
  frameOf,
  grown,
  type Point,
  pointInside,
  relativeTo,
} from '../../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import { type LayoutRow, layoutShift, layoutSnapshot } from '../../../../../shared/desktop/layout-shift.ts'
import { type HighlightAnchor, refindAnchor } from '../../../../../shared/overlay/highlight/anchors.ts'
import { CLICK_MARGIN } from '../../../../../shared/overlay/highlight/click-hit.ts'
import { isMenuChromeTag } from '../../../../../shared/overlay/highlight/find-by-text.ts'
import {
  intersectHighlightRect,
  sameHighlightRect,
  visibleBounds,
} from '../../../../../shared/overlay/highlight/rects.ts'
import { isOwnClick, type OutlineDeps, TEXT_SEARCH_EVERY_MS } from '../deps.ts'
import type { OutlineOwner } from '../owner.ts'
import type { RetainedOutline } from '../retained-outline.ts'

/**
 * Searches start on a tick, so 450 ms means three ticks: after a search at 200, the ticks at 400
 * and 600 are too early and the next one starts at 800.
 */
const TICK_MS = 200
const RESOLVE_EVERY_MS = 450
const OWN_POINTER_MS = 2500
const INSIDE_SIGNAL_EVERY_MS = 1000

export interface RingTarget {
  rect: Frame
  /** Absent for a plain region. */
  anchor?: HighlightAnchor
  owner: OutlineOwner
  native: RetainedOutline | null
  provenance: string
  explanation: string
}

/** Returns the part of the target that can be ringed. A menu lies outside its app's window. */
export function ringBounds(
  { screen }: OutlineDeps,
  { rect, anchor, owner, native }: RingTarget,
): Frame | null {
  // A menu, or an element that the native watch reports as moving, is clipped to its display,
  // because clipping to the owner's window would cut it off.
  const leavesWindow = isMenuChromeTag(anchor?.tag) || native?.isMoving()
  return intersectHighlightRect(
    rect,
    leavesWindow ? frameOf(screen.displayNearest(centreOf(rect)).bounds) : owner.rect,
  )
}

/** Paints one ring and keeps it on its target until `stop`. `onClicked` is called for the user's click on it. */
export function trackRing(deps: OutlineDeps, initial: RingTarget, onClicked: () => void) {
  const { canvas, screen } = deps
  // A shallow copy, because tracking replaces `rect`, `owner` and `provenance`, and the caller's
  // object must keep its values.
  const target = { ...initial }
  /** Null while the ring is hidden. */
  let painted: Frame | null = null
  let isStopped = false
  let ownerVisible = true
  let cursorInside = false
  let isResolving = false
  let [lastInsideSentAt, lastResolveAt, lastTextAt] = [0, 0, 0]
  let lastElements = deps.lastElements()
  let layout: LayoutRow[] = []

  function hide(): void {
    // The page is told to hide once for each painted ring, and not at all after `stop`, which
    // leaves the ring drawn.
    if (!painted || isStopped) return
    painted = null
    canvas.send('overlay:ringHide')
    canvas.releaseCompanion()
  }

  function paint(bounds: Frame | null): void {
    const ring =
      bounds && canvas.presentOutline(bounds, target.explanation, { elements: lastElements, hasCard: true })
    if (ring) {
      painted = bounds
      canvas.send('overlay:ring', ring)
    } else hide()
  }

  /** Null hides the ring. */
  function moveTo(rect: Frame | null): void {
    if (isStopped) return
    // A lost target keeps its last rect, and `ringBounds` reads the new one from `target`, so this
    // assignment must come first.
    target.rect = rect ?? target.rect
    const bounds = rect && ringBounds(deps, target)
    // Compares clipped bounds, so a target that moves only in its cut-off part causes no new
    // drawing.
    if (bounds && painted && sameHighlightRect(bounds, painted)) return
    paint(bounds)
    if (bounds)
      console.log(
        `[jarn-desktop] ring tracked at=${Date.now()} source=${target.provenance} rect=${JSON.stringify(rect)}`,
      )
  }

  // Native updates also arrive between searches, so this uses the last known answer about the
  // owner and hides the ring while another app is in front.
  const followNative = () => moveTo((ownerVisible && target.native?.rect()) || null)

  /** Returns whether the owner is still in front. */
  async function checkOwner(): Promise<boolean> {
    const owner = await deps.confirmOwner(target.owner)
    ownerVisible = owner !== null
    if (owner) target.owner = owner
    else hide()
    // False after `stop` too, so callers that return on false also end there.
    return ownerVisible && !isStopped
  }

  async function followText(text: string): Promise<void> {
    // Only a target last found by OCR is held to the slower pace; other text is looked for at each
    // search.
    if (target.provenance === 'ocr' && Date.now() - lastTextAt < TEXT_SEARCH_EVERY_MS) return
    lastTextAt = Date.now()
    const match = await deps.findText(text, target.owner.pid, target.owner.rect)
    // The user may have switched apps during the search, so the owner is confirmed again before
    // its result is used.
    if (!(await checkOwner())) return
    target.provenance = match?.provenance ?? target.provenance
    moveTo(match?.bbox ?? null)
  }

  /** Nothing identifies a plain region, so once it is hidden it stays hidden. */
  function followRegion(before: Frame, elements: readonly GuideElement[]): void {
    // The region keeps its offset in the window. With the window at 100,100 and the region at
    // 150,180 the offset is 50,80, so a window moved to 300,100 puts the region at 350,180. A
    // resized window or a shifted layout hides it.
    const now = target.owner.rect
    const inWindow = relativeTo(target.rect, before)
    const [earlier, current] = [layout, layoutSnapshot(elements, now)]
    layout = current
    const isUnchanged =
      now.w === before.w && now.h === before.h && layoutShift(earlier, current, inWindow) !== 'moved'
    moveTo(painted && isUnchanged ? { ...inWindow, x: inWindow.x + now.x, y: inWindow.y + now.y } : null)
  }

  async function resolve(): Promise<void> {
    // `owner` is taken before `checkOwner` replaces it, since a region needs the window's earlier
    // frame to work out the move.
    const { anchor, native, owner: before } = target
    if (!(await checkOwner())) return
    // An app that redraws drops the element, and may show it anew.
    if (native && native.status() !== 'unavailable') return followNative()
    if (anchor?.text) return followText(anchor.text)
    const elements = await deps.readElements(target.owner)
    if (!(await checkOwner())) return
    if (!anchor) return followRegion(before.rect, elements)
    const element = refindAnchor(anchor, elements, lastElements)
    // The list is replaced only after a find, so an element that vanished is still compared with
    // the last list that held it.
    if (element) lastElements = elements
    moveTo(visibleBounds(element))
  }

  function watchCursor(): void {
    const now = Date.now()
    // Leaving the ring or hiding it arms the signal again. A pointer that entered too soon after
    // synthetic input stays unmarked, so a later tick can still report it.
    if (!painted || !pointInside(screen.pointer(), grown(target.rect, 2))) cursorInside = false
    else if (
      !cursorInside &&
      now - deps.lastSynthInputAt() >= OWN_POINTER_MS &&
      now - lastInsideSentAt >= INSIDE_SIGNAL_EVERY_MS
    ) {
      cursorInside = true
      lastInsideSentAt = now
      deps.sendRingSignal({ kind: 'cursor-inside' })
    }
  }

  function tick(): void {
    watchCursor()
    // One search runs at a time, and the interval counts from its start.
    if (isResolving || Date.now() - lastResolveAt < RESOLVE_EVERY_MS) return
    isResolving = true
    lastResolveAt = Date.now()
    void resolve()
      .catch(hide)
      .finally(() => {
        isResolving = false
      })
  }

  function onClick(point: Point): void {
    if (!painted || isOwnClick(deps) || !pointInside(point, grown(target.rect, CLICK_MARGIN))) return
    console.log(`[jarn-desktop] ring click detected at ${point.x},${point.y}`)
    onClicked()
  }

  function onScroll(): void {
    // The old place is wrong as soon as the content scrolls. The zero makes a search due at once,
    // or at the first tick after the one still running.
    hide()
    lastResolveAt = 0
    tick()
  }

  paint(ringBounds(deps, target))
  target.native?.listen(followNative)
  const timer = setInterval(tick, TICK_MS).unref()
  const stopWatching = deps.watchPointer({ onClick, onScroll })

  return {
    isShown: () => painted !== null,
    repaint: () => paint(painted),
    /** Leaves the ring drawn. */
    stop(): void {
      // Set first, so that nothing arriving during or after the clean-up can hide the ring.
      isStopped = true
      clearInterval(timer)
      target.native?.stop()
      stopWatching()
    },
  }
}
