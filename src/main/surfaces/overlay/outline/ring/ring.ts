/*
 * Finds the target of one coach ring, hands it to a tracker and takes the ring down again. A
 * request stops the former tracker, locates its target in the owner window, confirms that window
 * and only then starts to track. The track and the generation are shared: every stop raises the
 * generation, and a request that is overtaken ends its own binding instead of drawing. Stopping
 * the tracker and removing the drawing are separate steps, because after a click the page still
 * fades the ring out.
 */
import { type Frame, validFrame } from '../../../../../shared/desktop/frame.ts'
import type { ElementTarget } from '../../../../../shared/desktop/guide-element.ts'
import type { RingResult } from '../../../../../shared/ipc/overlay.ts'
import {
  anchorOfElement,
  anchorOfText,
  type HighlightAnchor,
  resolveHighlightAnchor,
} from '../../../../../shared/overlay/highlight/anchors.ts'
import {
  isMenuChromeTag,
  resolveElementByText,
} from '../../../../../shared/overlay/highlight/find-by-text.ts'
import { highlightBounds, visibleBounds } from '../../../../../shared/overlay/highlight/rects.ts'
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { asObject } from '../../../../../shared/util/json.ts'
import { bindingRequest, cleanOutlineExplanation, type OutlineDeps } from '../deps.ts'
import type { OutlineOwner } from '../owner.ts'
import { type RingTarget, ringBounds, trackRing } from './tracker.ts'

/** The ring stays on the overlay this long after a click, while the page fades it out. */
const FADE_MS = 500

type Grounded = Pick<RingTarget, 'rect' | 'anchor' | 'native' | 'provenance'>
type Failure = Extract<RingResult, { ok: false }>

const ungrounded = (what: 'text' | 'target'): Failure => ({
  ok: false,
  anchored: false,
  reason: `${what}-not-uniquely-grounded`,
})

/** The one ring that the coach draws around the target of a step. */
export function createRing(deps: OutlineDeps & { setCoachRingActive(active: boolean): void }) {
  const { canvas } = deps
  // Null as soon as nothing is followed, even if the page is still fading the last ring out.
  let track: ReturnType<typeof trackRing> | null = null
  /** Incremented by every stop, so that a request in progress gives up. */
  let generation = 0

  canvas.addLayer({
    isInUse: () => track !== null,
    showsOutline: () => track?.isShown() ?? false,
    repaint: () => track?.repaint(),
  })

  /** Leaves the ring drawn. */
  function stopRingTracker(): void {
    // Raised even without a track, because a request may still be locating its target.
    generation++
    if (!track) return
    track.stop()
    track = null
    deps.setCoachRingActive(false)
    canvas.releaseCompanion()
  }

  // Tells the page to hide the ring even when no tracker runs, which removes one that
  // stopRingTracker() has left drawn.
  function hideRing(): void {
    stopRingTracker()
    canvas.send('overlay:ringHide')
    canvas.hideIfUnused()
  }

  function onClicked(): void {
    deps.sendRingSignal({ kind: 'clicked' })
    canvas.send('overlay:ringFade')
    stopRingTracker()
    // The overlay must outlast the fade. A ring started in the meantime marks the layer as in use
    // again.
    setTimeout(canvas.hideIfUnused, FADE_MS).unref()
  }

  // Menu elements are tried first, by their text. Only if none matches is the text searched for in
  // the whole window.
  async function groundText(text: string, owner: OutlineOwner): Promise<Grounded | Failure> {
    const menus = (await deps.readElements(owner)).filter(({ tag }) => isMenuChromeTag(tag))
    const menu = resolveElementByText({ text }, menus)?.element
    if (menu)
      return {
        rect: highlightBounds(menu)!,
        anchor: anchorOfElement(menu),
        native: null,
        provenance: 'ax-menu',
      }
    const match = await deps.findText(text, owner.pid, owner.rect)
    if (!match) return ungrounded('text')
    return {
      rect: match.bbox,
      anchor: anchorOfText(text, owner.pid),
      native: null,
      provenance: match.provenance,
    }
  }

  async function groundElement(
    rect: Frame,
    anchor: HighlightAnchor | undefined,
    owner: OutlineOwner,
  ): Promise<Grounded | Failure> {
    const source = anchor?.target?.source
    // An element from the DOM is not bound natively, but looked up in the element list below.
    const native =
      source === 'dom' ? null : await deps.bindRetainedOutline(bindingRequest(owner, rect, anchor))
    // This rectangle is only the place where the binding was requested. locate() replaces it with
    // the one that the binding reports.
    if (native) return { rect, anchor, native, provenance: 'ax-retained' }
    // Without an anchor there is nothing to look up, so the given rectangle is taken as it stands
    // and followed as a region.
    const found = anchor
      ? visibleBounds(resolveHighlightAnchor(anchor, await deps.readElements(owner)))
      : rect
    return found ? { rect: found, anchor, native, provenance: source ?? 'region' } : ungrounded('target')
  }

  async function locate(rect: Frame, given: unknown): Promise<RingTarget | Failure> {
    const { label, tag, target, text, explanation } = asObject(given) ?? {}
    const before = await deps.readOutlineOwner()
    if (!before) return { ok: false }
    // The tag decides whether there is an anchor. A label or a target without one is ignored.
    const anchor = trimmedText(tag)
      ? {
          label: trimmedText(label),
          tag: trimmedText(tag),
          target: (asObject(target) ?? {}) as ElementTarget,
        }
      : undefined
    const wanted = trimmedText(text)
    // A text wins over both the anchor and the rectangle. If it can't be found, the request fails,
    // even with a valid rectangle.
    const grounded = await (wanted ? groundText(wanted, before) : groundElement(rect, anchor, before))
    // Only a Failure has an "ok" field, so its presence tells the two results apart.
    if ('ok' in grounded) return grounded

    const owner = await deps.confirmOwner(before)
    // Read after the owner is confirmed, since a bound element may have moved or been hidden
    // during that wait.
    const current = grounded.native ? grounded.native.rect() : grounded.rect
    if (owner && current)
      return { ...grounded, rect: current, owner, explanation: cleanOutlineExplanation(explanation) }
    grounded.native?.stop()
    // A rectangle without an owner means that the window has changed. No rectangle can only come
    // from a binding whose element is no longer visible.
    return current ? { ok: false } : { ok: false, reason: 'native-target-hidden' }
  }

  return {
    stopRingTracker,
    hideRing,

    /** Finds the target, rings it and follows it. */
    async paintHighlight(givenRect: unknown, anchor: unknown): Promise<RingResult> {
      // An invalid rectangle is refused before anything is stopped, so the earlier ring stays and
      // is still followed.
      const rect = validFrame(givenRect)
      if (!rect) return { ok: false }
      stopRingTracker()
      // Must be read after stopRingTracker(), which raises it. The comparison below then fails
      // only if something else has stopped or replaced this request.
      const mine = generation
      const target = await locate(rect, anchor).catch((): Failure => ({ ok: false }))
      const isCurrent = mine === generation
      if ('ok' in target || !isCurrent || !ringBounds(deps, target)) {
        // The target was found but will not be tracked, so its binding has to end here.
        if (!('ok' in target)) target.native?.stop()
        // Nothing tracks the earlier ring any more, so it must not stay drawn.
        if (isCurrent) hideRing()
        return 'ok' in target ? target : { ok: false }
      }
      deps.setCoachRingActive(true)
      track = trackRing(deps, target, onClicked)
      const { provenance, native } = target
      // A bare rectangle without a binding is reported as not anchored, although it is drawn.
      return { ok: true, anchored: !!(target.anchor || native), provenance, rect: target.rect }
    },
  }
}
