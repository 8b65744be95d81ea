import { MORPH_MS } from '../../../shared/island/sizes.ts'
import {
  clampToPill,
  exactBox,
  type HeadBox,
  lerpBox,
  type Measurement,
  sameBox,
  samePlacement,
} from './placement.ts'

/** The layer fades out in this time. A slot that appears sooner is flown to. */
export const CHARACTER_FADE_MS = 160
const STILL_FRAMES = 12

export interface TrackerDeps {
  measure(): Measurement | null
  show(measurement: Measurement, box: HeadBox): void
  hide(): void
  now(): number
  raf(callback: () => void): number
  caf(id: number): void
}

const easeOut = (share: number) => 1 - (1 - share) ** 3

/** Keeps the character on its slot and flies it to the next one. It asks for frames only while something moves. */
export class CharacterTracker {
  readonly #deps: TrackerDeps
  readonly #flightMs: number
  /** Where the character is, before it is clamped into the pill. */
  #shown: HeadBox | null = null
  #painted: HeadBox | null = null
  #last: Measurement | null = null
  #visible = false
  #hiddenAt = Number.NEGATIVE_INFINITY
  /** Null until the first flight after a show. Until then the character follows its slot exactly. */
  #flight: { from: HeadBox; start: number } | null = null
  #frame = 0
  #stillFrames = 0

  constructor(deps: TrackerDeps, flightMs = MORPH_MS) {
    this.#deps = deps
    this.#flightMs = flightMs
  }

  /** Call after anything that can move the slot. */
  poke(): void {
    const measurement = this.#deps.measure()
    if (!measurement) {
      this.hide()
      return
    }
    if (!this.#visible) {
      if (this.#deps.now() - this.#hiddenAt >= CHARACTER_FADE_MS) this.#shown = null
      this.#visible = true
      this.#painted = null
    }
    this.#flyIfMoved(measurement.box)
    this.#step(measurement)
    this.#stillFrames = 0
    this.#frame ||= this.#deps.raf(this.#onFrame)
  }

  hide(): void {
    this.dispose()
    this.#flight = null
    if (!this.#visible) return
    this.#visible = false
    this.#hiddenAt = this.#deps.now()
    this.#deps.hide()
  }

  dispose(): void {
    this.#deps.caf(this.#frame)
    this.#frame = 0
  }

  #progress(): number {
    return this.#flight ? Math.min(1, (this.#deps.now() - this.#flight.start) / this.#flightMs) : 1
  }

  #flyIfMoved(target: HeadBox): void {
    if (this.#progress() < 1 || !this.#shown || sameBox(this.#shown, target)) return
    this.#flight = { from: this.#shown, start: this.#deps.now() }
  }

  /** Returns true while the character moves. */
  #step(measurement: Measurement): boolean {
    if (this.#flight) this.#flyIfMoved(measurement.box)
    const progress = this.#progress()
    const flight = progress < 1 && this.#flight
    const box = flight ? lerpBox(flight.from, measurement.box, easeOut(progress)) : measurement.box
    const painted = clampToPill(box, measurement.pill)
    const moves = progress < 1 || !exactBox(painted, this.#painted) || !samePlacement(measurement, this.#last)
    this.#shown = box
    this.#painted = painted
    this.#last = measurement
    if (moves) this.#deps.show(measurement, painted)
    return moves
  }

  readonly #onFrame = (): void => {
    this.#frame = 0
    const measurement = this.#deps.measure()
    if (!measurement) {
      this.hide()
      return
    }
    this.#stillFrames = this.#step(measurement) ? 0 : this.#stillFrames + 1
    if (this.#stillFrames < STILL_FRAMES) this.#frame = this.#deps.raf(this.#onFrame)
  }
}
