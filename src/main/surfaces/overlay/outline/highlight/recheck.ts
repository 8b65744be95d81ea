/*
 * Keeps a drawn highlight box in step with its target. A check first reads the front window and
 * then takes one path, by what the target carries: its native binding, a text search, the element
 * list or the region step. Since reads and searches take time, the owner is checked again before
 * an element list or a followed text is used. The times of the last dump, search and bind persist
 * between checks and limit how often the costly steps run.
 */
import { type Frame, sameFrame } from '../../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import { type HighlightAnchor, refindAnchor } from '../../../../../shared/overlay/highlight/anchors.ts'
import { sameHighlightRect, visibleBounds } from '../../../../../shared/overlay/highlight/rects.ts'
import { stepRegion } from '../../../../../shared/overlay/highlight/region-step.ts'
import { bindingRequest, type OutlineDeps, surroundingsOf, TEXT_SEARCH_EVERY_MS } from '../deps.ts'
import { sameOutlineOwner } from '../owner.ts'
import { type HighlightBox, log } from './box.ts'

/** How long an app gets to settle after a click or a scroll. */
export const HIGHLIGHT_RECHECK_MS = 400
/** A box that sits still in a window that has not moved is checked against the elements this often. */
const REDUMP_EVERY_MS = 1500
/**
 * The least time between two attempts to bind a lost element natively again.
 */
const REBIND_EVERY_MS = 3000

/** Returns a function that compares the box with the screen once. A call during another does nothing. */
export function createRecheck(deps: OutlineDeps, box: HighlightBox): () => Promise<void> {
  const { target } = box
  let isRunning = false
  // Zero lets the first search and the first bind go ahead without a wait.
  let [lastTextAt, lastBindAt] = [0, 0]
  let lastDump: { at: number; ownerRect: Frame } | undefined
  let lastElements = deps.lastElements()

  async function checkFront(): Promise<'owner' | 'jarn' | 'other'> {
    const front = await deps.readOutlineFront()
    // Jarn's own window in front does not mean that the owner has gone, so the box and the last
    // known owner stay as they are.
    if (front === 'jarn') return front
    if (box.isDisposed || !front || !sameOutlineOwner(front, target.owner)) {
      box.loseOwner()
      return 'other'
    }
    box.ownerVisible = true
    // Takes over the current rectangle, on which the search scopes and needsRedump() depend.
    target.owner = front
    return 'owner'
  }

  function searchText(text: string, scope: Frame | null) {
    // Noted before the search begins, so one that fails or finds nothing also counts towards the
    // interval.
    lastTextAt = Date.now()
    return scope && deps.findText(text, target.owner.pid, scope)
  }

  const maySearchAgain = () => Date.now() - lastTextAt >= TEXT_SEARCH_EVERY_MS

  async function followText(text: string, anchor: HighlightAnchor): Promise<void> {
    // Only a text found by OCR waits out the interval, and its box stays in place until then.
    // Other texts are searched for at every check.
    if (target.provenance === 'ocr' && !maySearchAgain()) return
    const { rect } = target.owner
    // The whole window may hold the text more than once.
    const match =
      (await searchText(text, rect)) ??
      (anchor.rectHint ? await searchText(text, surroundingsOf(target.rect, target.owner)) : null)
    if ((await checkFront()) !== 'other') box.place(match?.bbox ?? null, match?.provenance)
  }

  function findElement(anchor: HighlightAnchor, elements: readonly GuideElement[]): Frame | null {
    const element = refindAnchor(anchor, elements, lastElements)
    // Replaced only after a find, so that the next comparison still starts from a list in which
    // the element was present.
    if (element) lastElements = elements
    return visibleBounds(element)
  }

  // Looks for the element in the list, then for its label near the old place, and binds natively
  // at whatever place results.
  async function relink(anchor: HighlightAnchor, elements: readonly GuideElement[]): Promise<void> {
    const found = findElement(anchor, elements)
    // Too soon for another search: a box placed by OCR stays where it is, and any other loses its
    // place.
    if (!found && !maySearchAgain()) return target.provenance === 'ocr' ? undefined : box.place(null)
    const match = found ? null : await searchText(anchor.label, surroundingsOf(target.rect, target.owner))
    const rect = found ?? match?.bbox ?? null
    box.place(rect, match?.provenance ?? anchor.target?.source ?? 'ax')
    if (
      !rect ||
      box.isDisposed ||
      anchor.target?.source === 'dom' ||
      Date.now() - lastBindAt < REBIND_EVERY_MS
    )
      return

    // Set before the wait, so that failed attempts are spaced out too.
    lastBindAt = Date.now()
    const native = await deps.bindRetainedOutline(bindingRequest(target.owner, rect, anchor))
    // The box may have been disposed or the element hidden during the wait. Nobody would then stop
    // the new binding, so it ends here.
    if (!native?.rect() || box.isDisposed) return native?.stop()
    log(` re-bound natively at=${Date.now()} "${anchor.label}" rect=${JSON.stringify(native.rect())}`)
    box.bind(native)
  }

  function reanchor(anchor: HighlightAnchor, elements: readonly GuideElement[]): void {
    const rect = findElement(anchor, elements)
    if (rect && (box.hidden || !sameHighlightRect(rect, target.rect))) {
      const [x, y, w, h] = [rect.x, rect.y, rect.w, rect.h].map(Math.round)
      log(` re-anchored at=${Date.now()} source=${target.provenance} → ${x},${y} (${w}x${h})`)
    }
    box.place(rect)
  }

  // For a box at rest, a dump at 0 ms makes the polls at 450, 900 and 1350 ms return early, and
  // the one at 1800 ms reads again. A hidden or veiled box, or a moved window, forces a read at
  // once.
  const needsRedump = () =>
    !lastDump ||
    box.hidden ||
    box.veiled ||
    Date.now() - lastDump.at >= REDUMP_EVERY_MS ||
    !sameFrame(lastDump.ownerRect, target.owner.rect)

  async function recheck(): Promise<void> {
    const front = await checkFront()
    if (front === 'other') return
    // A bound element is followed even while Jarn is in front. The other paths wait until the
    // owner is in front again.
    if (target.native) return box.followNative()
    if (front === 'jarn') return
    const { anchor } = target
    if (anchor?.text) return followText(anchor.text, anchor)
    if (anchor && !box.relink && !needsRedump()) return

    // Holds the rectangle from before the read. If the window moves meanwhile, checkFront()
    // updates the owner's, and the difference makes the next check read again.
    lastDump = { at: Date.now(), ownerRect: target.owner.rect }
    const elements = await deps.readElements(target.owner)
    if ((await checkFront()) === 'other') return
    if (anchor) return box.relink ? relink(anchor, elements) : reanchor(anchor, elements)
    const observation = { ownerVisible: true, win: target.owner.rect, elements, now: Date.now() }
    if (target.region) box.applyRegionStep(stepRegion(target.region, observation, HIGHLIGHT_RECHECK_MS))
  }

  return async () => {
    // The call is dropped, not queued, as the poll soon makes another.
    if (isRunning) return
    isRunning = true
    // A failed check takes the box's place away and still lets the flag be reset, so that later
    // checks can run.
    await recheck().catch(() => box.place(null))
    isRunning = false
  }
}
