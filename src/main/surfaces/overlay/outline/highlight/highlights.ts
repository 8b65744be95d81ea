/*
 * Shows one highlight box at a time and steps through a queue of further targets as the user
 * clicks. A request clears the old box, interprets its targets together, draws the first that can
 * be placed and queues later ones that have an anchor. While a box is up, the poll, scrolls and
 * clicks trigger rechecks, and a click that hits the target advances the queue or completes the
 * walkthrough. The box, the queue and the generation are shared, so code that has waited must
 * compare the generation before it draws.
 */
import { type Point, pointInside } from '../../../../../shared/desktop/frame.ts'
import type { HighlightResult } from '../../../../../shared/ipc/overlay.ts'
import { highlightClickHit } from '../../../../../shared/overlay/highlight/click-hit.ts'
import { asObject } from '../../../../../shared/util/json.ts'
import { pause } from '../../../../../shared/util/pause.ts'
import { isOwnClick, type OutlineDeps } from '../deps.ts'
import { sameOutlineOwner } from '../owner.ts'
import { HighlightBox, log, type PlacedTarget } from './box.ts'
import { interpretTarget, placeTarget, type WantedTarget } from './grounding.ts'
import { createRecheck, HIGHLIGHT_RECHECK_MS } from './recheck.ts'

const POLL_MS = 450
/**
 * Counted anew from each click that is not Jarn's own, and from each new box.
 */
const IDLE_MS = 120_000
/**
 * Targets beyond the twelfth are cut off and do not appear in the result's missed list.
 */
const TARGETS_MAX = 12

const nothingDrawn = (missed: HighlightResult['missed']): HighlightResult => ({
  ok: false,
  drawn: [],
  missed,
  queued: [],
})
const labelOf = ({ anchor }: Pick<WantedTarget, 'anchor'>) => anchor?.label ?? ''

/** The highlight box, and the queue of targets that follow it one click at a time. */
export function createHighlights(deps: OutlineDeps) {
  const { canvas } = deps
  let shown: { box: HighlightBox; stop(): void } | null = null
  // Belongs to the shown box and is emptied when that is cleared. The entries have no region,
  // since that would be out of date by the time of their turn.
  let queue: WantedTarget[] = []
  /** Incremented by every clear and every advance, so that a search in progress drops its result. */
  let generation = 0
  let lastId = 0

  canvas.addLayer({
    // A box that is hidden for the moment still counts as in use, because a recheck may bring it
    // back.
    isInUse: () => shown !== null,
    showsOutline: () => shown?.box.isShown ?? false,
    repaint: () => shown?.box.paint({ force: true }),
  })

  function hlClear(reason: string): void {
    // Raised even when nothing is shown, since a request may still be searching for its first
    // target.
    generation++
    if (!shown) return
    log(` cleared (${reason}) — 1 box + ${queue.length} queued`)
    shown.stop()
    // Must be null before hideIfUnused() runs, because the layer's isInUse reads it.
    shown = null
    queue = []
    canvas.send('overlay:rings', [])
    canvas.releaseCompanion()
    canvas.hideIfUnused()
  }

  /** Returns false when the next target is not on the screen. The box and the queue then stay as they are. */
  async function advance(box: HighlightBox): Promise<boolean> {
    // Claims a new generation, so that of two overlapping calls only the later one can draw.
    const mine = ++generation
    const [next] = queue
    const owner = await deps.confirmOwner(box.target.owner)
    const placed = next && owner && (await placeTarget(deps, next, owner, await deps.readElements(owner)))
    // False asks the caller to try again. If a clear or another advance came in between, the
    // result is true, as a second attempt would then interfere with newer state.
    if (!placed || typeof placed === 'string') return mine !== generation
    if (mine !== generation) placed.native?.stop()
    else {
      // The target leaves the queue only after it has been placed, so a failed attempt can be
      // repeated with the same one.
      queue.shift()
      show(placed)
      log(
        ` next (user-click) at=${Date.now()} source=${placed.provenance} rect=${JSON.stringify(placed.rect)} queued=${queue.length}`,
      )
    }
    return true
  }

  async function onTargetClicked(box: HighlightBox, hit: 'visible' | 'hidden-target'): Promise<void> {
    // For a hidden target the front window is read again, and the click counts only while the
    // owner is still in front.
    if (hit === 'hidden-target') {
      const front = await deps.readOutlineFront()
      if (box.isDisposed || !front || front === 'jarn' || !sameOutlineOwner(front, box.target.owner)) return
    }
    if (queue.length === 0) {
      log(`: target clicked (${hit}) → advance/complete`)
      deps.sendRingSignal({ kind: 'clicked' })
      return hlClear('walkthrough-complete')
    }
    if (await advance(box)) return
    // The click is reported before the app has reacted, so the next target may only be appearing now.
    await pause(HIGHLIGHT_RECHECK_MS)
    // This is the last attempt for this click. If it fails too, the box and queue stay, and
    // another click on the target starts over.
    if (!box.isDisposed) await advance(box)
  }

  function show(target: PlacedTarget): void {
    shown?.stop()
    let scheduled: NodeJS.Timeout | undefined
    function scheduleRecheck(): void {
      // Each call replaces the one before, so a run of scrolls leads to one scheduled recheck, 400
      // ms after the last of them.
      clearTimeout(scheduled)
      scheduled = setTimeout(() => void recheck(), HIGHLIGHT_RECHECK_MS).unref()
    }
    const box = new HighlightBox(++lastId, target, canvas, { onInvalid: hlClear, scheduleRecheck })
    const recheck = createRecheck(deps, box)
    const poll = setInterval(() => void recheck(), POLL_MS).unref()
    const idle = setTimeout(() => hlClear('idle'), IDLE_MS).unref()

    function onScroll(): void {
      if (target.region) {
        // A scroll with the pointer outside the owner window does not concern the region, which
        // stays drawn.
        if (!pointInside(deps.screen.pointer(), target.owner.rect)) return
        target.region.pending = { kind: 'scroll', at: Date.now() }
      }
      // The content under the box is moving, so its place is dropped at once and the recheck has
      // to supply a new one.
      box.place(null)
      scheduleRecheck()
    }

    function onClick(point: Point): void {
      // Jarn's own clicks must neither extend the idle time nor advance the queue.
      if (isOwnClick(deps)) return
      idle.refresh()
      scheduleRecheck()
      const hit = highlightClickHit(
        point,
        { rect: target.rect, hidden: box.hidden, nativeStatus: target.native?.status() },
        box,
      )
      if (hit)
        onTargetClicked(box, hit).catch((error) =>
          console.warn('[jarn-desktop] highlight could not advance:', error),
        )
    }

    const stopWatching = deps.watchPointer({ onClick, onScroll })
    shown = {
      box,
      stop() {
        box.dispose()
        stopWatching()
        // In Node clearTimeout also ends an interval, and it ignores a timer that was never set.
        for (const timer of [poll, idle, scheduled]) clearTimeout(timer)
      },
    }
    box.paint()
    if (target.native) box.bind(target.native)
  }

  return {
    hlClear,
    hasHighlight: () => shown !== null,
    /** Takes the box off the screen during one of Jarn's own actions. */
    hlVeil: (why: string): void => shown?.box.veil(why),

    /** Shows the first target that can be found, and queues those after it. An empty list removes the highlight. */
    async highlightTargets(given: unknown): Promise<HighlightResult> {
      // A value that is not an array counts as an empty list and so removes the highlight. An
      // entry that is not an object becomes an empty target, which ends up among the missed.
      const targets = (Array.isArray(given) ? given : [])
        .slice(0, TARGETS_MAX)
        .map((each) => asObject(each) ?? {})
      hlClear(targets.length > 0 ? 'replaced' : 'requested')
      if (targets.length === 0) return { ok: true, drawn: [], missed: [], queued: [] }
      // Read after hlClear() has raised it. Read earlier, it would make this request look
      // superseded by its own clear.
      const mine = generation
      const owner = await deps.readOutlineOwner()
      if (!owner) return nothingDrawn([{ reason: 'no-window' }])
      const elements = await deps.readElements(owner)
      // All targets are interpreted against one read of the window, so advance() later only has to
      // place them.
      const wanted = targets.map((target) => interpretTarget(deps, target, owner, elements))

      const missed: HighlightResult['missed'] = []
      for (const [at, target] of wanted.entries()) {
        const placed = await placeTarget(deps, target, owner, elements)
        if (mine !== generation) {
          if (typeof placed !== 'string') placed.native?.stop()
          return nothingDrawn([{ reason: 'superseded' }])
        }
        if (typeof placed === 'string') {
          missed.push({ label: labelOf(target), reason: placed })
          continue
        }
        // A bare region can't be found again after the window has changed.
        const rest = wanted.slice(at + 1)
        // If A can't be placed, B can, C has an anchor and D is a bare region, then B is drawn, C
        // is queued, and A and D are reported as missed.
        queue = rest.filter(({ anchor }) => anchor).map(({ region: _region, ...later }) => later)
        missed.push(...rest.filter(({ anchor }) => !anchor).map(() => ({ reason: 'no-anchor' })))
        const drawn = [{ label: labelOf(placed), rect: placed.rect, provenance: placed.provenance }]
        const queued = queue.map((later) => ({ label: labelOf(later) }))
        show(placed)
        return { ok: true, drawn, missed, queued }
      }
      return nothingDrawn(missed)
    },
  }
}
