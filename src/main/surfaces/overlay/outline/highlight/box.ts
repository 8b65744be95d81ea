import { type Frame, sameFrame } from '../../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import type { HighlightAnchor } from '../../../../../shared/overlay/highlight/anchors.ts'
import { intersectHighlightRect } from '../../../../../shared/overlay/highlight/rects.ts'
import type { RegionStep, RegionTrack } from '../../../../../shared/overlay/highlight/region-step.ts'
import type { OutlineDeps } from '../deps.ts'
import type { OutlineOwner } from '../owner.ts'
import type { RetainedOutline } from '../retained-outline.ts'

export const log = (line: string) => console.log(`[jarn-desktop] highlight${line}`)

/** A target that was found on the screen. It has either an anchor or a region. */
export interface PlacedTarget {
  rect: Frame
  owner: OutlineOwner
  anchor?: HighlightAnchor
  region?: RegionTrack
  native: RetainedOutline | null
  provenance: string
  explanation: string
  /** The window's elements when it was found. */
  elements: readonly GuideElement[]
}

interface BoxEvents {
  /** The box can no longer be kept on its target. */
  onInvalid(reason: string): void
  scheduleRecheck(): void
}

/** One highlight box: where it is, whether it can be seen, and its painting. */
export class HighlightBox {
  readonly id: number
  readonly target: PlacedTarget
  hidden = false
  /** An action is under way, so the target may be about to move. */
  veiled = false
  ownerVisible = true
  /** The native binding was lost. */
  relink = false
  isDisposed = false
  readonly #canvas: OutlineDeps['canvas']
  readonly #events: BoxEvents
  #painted: Frame | null = null

  constructor(id: number, target: PlacedTarget, canvas: OutlineDeps['canvas'], events: BoxEvents) {
    this.id = id
    this.target = target
    this.#canvas = canvas
    this.#events = events
  }

  get isShown(): boolean {
    return this.#painted !== null
  }

  #visiblePart(): Frame | null {
    const { rect, owner, native } = this.target
    if (this.hidden || this.veiled || !this.ownerVisible) return null
    return native?.isMoving() ? rect : intersectHighlightRect(rect, owner.rect)
  }

  /** Sends the box to the page if it has changed, or with `force` in any case. */
  paint({ force = false } = {}): void {
    const [before, rect] = [this.#painted, this.#visiblePart()]
    if (this.isDisposed || (rect ? !force && before && sameFrame(before, rect) : !before)) return
    const { elements, explanation } = this.target
    const ring =
      rect && this.#canvas.presentOutline(rect, explanation, { elements, hasCard: explanation !== '' })
    this.#painted = ring && rect
    this.#canvas.send('overlay:rings', ring ? [{ id: this.id, ...ring }] : [])
    if (!ring) this.#canvas.releaseCompanion()
  }

  /** Shows the box where its target was found, or hides it. */
  place(rect: Frame | null, provenance = this.target.provenance): void {
    if (rect) Object.assign(this.target, { rect, provenance })
    this.hidden = !rect
    this.veiled &&= !rect
    this.paint()
  }

  loseOwner(): void {
    this.ownerVisible = false
    this.place(null)
  }

  bind(native: RetainedOutline): void {
    this.target.native = native
    this.relink = false
    native.listen(() => this.followNative())
  }

  #dropNative(): void {
    const { rect, anchor } = this.target
    this.target.native = null
    if (anchor?.label || anchor?.target?.id) {
      log(` native binding lost — re-resolving "${anchor.label}" from ${JSON.stringify(rect)}`)
      this.relink = true
      this.place(null)
      this.#events.scheduleRecheck()
    } else this.#events.onInvalid('native-lost-no-identity')
  }

  followNative(): void {
    const { native, rect: before } = this.target
    if (!native || this.isDisposed) return
    if (native.status() === 'unavailable') {
      this.#dropNative()
      return
    }
    const rect = this.ownerVisible ? native.rect() : null
    if (rect ? this.hidden || !sameFrame(rect, before) : !this.hidden) {
      const reason = rect ? '' : ` reason=${this.ownerVisible ? 'hidden' : 'owner-not-front'}`
      log(
        ` tracked at=${Date.now()} source=ax-retained visible=${!!rect}${reason} rect=${JSON.stringify(rect ?? before)}`,
      )
    }
    this.place(rect, 'ax-retained')
  }

  applyRegionStep(step: RegionStep): void {
    if (step.kind === 'clear') {
      this.#events.onInvalid(step.reason)
      return
    }
    const { rect } = step.track
    Object.assign(this.target, { region: step.track, rect })
    if (step.kind === 'hide' && !this.hidden) log(` region hidden (${step.reason})`)
    if (step.kind === 'show' && (this.hidden || this.veiled))
      log(` region shown at=${Date.now()} rect=${JSON.stringify(rect)}`)
    if (step.kind === 'wait') this.paint()
    else this.place(step.kind === 'show' ? rect : null)
  }

  /** Takes the box off the screen until its target is found again. */
  veil(why: string): void {
    const { region } = this.target
    if (region) {
      const isScroll = /scroll|key/i.test(why) || region.pending?.kind === 'scroll'
      region.pending = { kind: isScroll ? 'scroll' : 'action', at: Date.now() }
      this.#events.scheduleRecheck()
    }
    if (this.veiled) return
    this.veiled = true
    this.paint()
    log(` veiled for ${why} — re-anchors on the next digest`)
  }

  dispose(): void {
    this.isDisposed = true
    this.target.native?.stop()
  }
}
