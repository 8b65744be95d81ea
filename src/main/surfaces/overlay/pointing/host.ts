import type { Display, Screen } from '../../../../platform/screen.ts'
import type { Point } from '../../../../shared/desktop/frame.ts'
import { classifyStroke, type Gesture, isStationary } from '../../../../shared/overlay/pointing/classify.ts'
import type { StrokeStyle } from '../../../../shared/overlay/pointing/draw-stroke.ts'
import { boundsOf, decimate, dist, type StrokePoint } from '../../../../shared/overlay/pointing/path.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { centerOf } from '../../rectangles.ts'
import type { PointingHold } from './hold.ts'

const SAMPLE_MS = 16
/** About ten seconds of movement. The search for a loop takes quadratic time. */
const MAX_SAMPLES = 600
const TRAIL_SAMPLES = 150
/** A hold that is cancelled this soon after a move was cancelled in the middle of a stroke. */
const MID_STROKE_MS = 1000
/** The pointer has to rest this long before the user counts as talking again. */
const DRAWING_REST_MS = 150

interface Picture {
  /** Base64; empty when no picture was taken. */
  screenshot: string
  width: number
  height: number
}

export interface PointingHostDeps {
  screen: Pick<Screen, 'pointer' | 'displayNearest'>
  hold: PointingHold
  /** An empty list removes the trail. */
  trail(points: readonly Point[]): void
  /** Called when the pointer starts to draw, and when it has come to rest. */
  onDrawing(on: boolean): void
  /** Whether Jarn has just moved the pointer itself. */
  busy(): boolean
  capture(display: Display): Promise<Picture>
  composite(frame: Picture, pointsPx: readonly Point[], style: StrokeStyle): Promise<string | null>
  hintNoClick(): void
}

interface Stroke {
  timer: NodeJS.Timeout
  samples: StrokePoint[]
  /** When the trail last grew; undefined while there is none. */
  drawnAt?: number
}

const log = (line: string) => console.log(`[jarn-pointing] ${line}`)

/** A small circle gets a thin line, which does not cover the icon in it. */
function styleFor(pointsPx: readonly Point[]): StrokeStyle {
  const { width, height } = boundsOf(pointsPx)
  const radius = clamp(Math.min(width, height) / 10, 1.5, 3)
  return { halo: (radius * 5) / 3, radius }
}

/** Follows the pointer while the talk keys are held, and turns a loop or an underline into a marked picture. */
export class PointingMarkHost {
  readonly #deps: PointingHostDeps
  #epoch = 0
  #stroke: Stroke | undefined
  #drawing = false

  constructor(deps: PointingHostDeps) {
    this.#deps = deps
  }

  begin(): void {
    this.#endStroke()
    this.#deps.hold.openPointingHold(++this.#epoch)
    const stroke: Stroke = { samples: [], timer: setInterval(() => this.#sample(stroke), SAMPLE_MS) }
    this.#stroke = stroke
    this.#sample(stroke)
  }

  /** The keys were released. */
  finish(): void {
    if (!this.#stroke) return
    this.#sample(this.#stroke)
    const { samples, drawnAt } = this.#stroke
    this.#endStroke()
    const { hold } = this.#deps
    hold.noteRelease()
    const outcome = classifyStroke(samples)
    if (outcome.kind !== 'none') {
      const work = this.#makeMark(outcome, this.#epoch)
      hold.notePointingWork(work.catch((error) => log(`no mark: ${messageOf(error)}`)))
    } else if (drawnAt !== undefined) log(`no mark: ${outcome.reason}`)
  }

  /** Ends the hold without a mark. */
  discard(reason: string): void {
    if (!this.#stroke) return
    this.#endStroke()
    this.#deps.hold.closeHold(reason)
  }

  /** Other input joined the keys. In the middle of a stroke that is a click, by a user who expects to drag. */
  interrupt(): void {
    const drawnAt = this.#stroke?.drawnAt
    this.discard('interrupted')
    if (drawnAt !== undefined && Date.now() - drawnAt <= MID_STROKE_MS) this.#deps.hintNoClick()
  }

  #endStroke(): void {
    if (this.#stroke) this.#erase(this.#stroke)
    clearInterval(this.#stroke?.timer)
    this.#stroke = undefined
  }

  #erase(stroke: Stroke): void {
    if (stroke.drawnAt !== undefined) this.#deps.trail([])
    stroke.drawnAt = undefined
    stroke.samples = []
    this.#setDrawing(false)
  }

  #setDrawing(on: boolean): void {
    if (on === this.#drawing) return
    this.#drawing = on
    this.#deps.onDrawing(on)
  }

  #sample(stroke: Stroke): void {
    if (this.#deps.busy()) {
      this.#erase(stroke)
      return
    }
    const { samples } = stroke
    const point = { ...this.#deps.screen.pointer(), t: Date.now() }
    const isAt = (sample?: Point) => sample !== undefined && dist(sample, point) === 0
    const rests = isAt(samples.at(-1))
    // A rest keeps only its first and last sample, so that long talk does not push the gesture out.
    if (rests && isAt(samples.at(-2))) samples.pop()
    if (samples.push(point) > MAX_SAMPLES) samples.shift()
    if (rests && point.t - (stroke.drawnAt ?? 0) >= DRAWING_REST_MS) this.#setDrawing(false)
    if (rests || isStationary(samples)) return
    stroke.drawnAt = point.t
    this.#setDrawing(true)
    this.#deps.trail(decimate(samples.slice(-TRAIL_SAMPLES)))
  }

  async #makeMark({ kind, points, rect }: Gesture, epoch: number): Promise<void> {
    const { screen, capture, composite, busy, hold } = this.#deps
    const centre = centerOf(rect)
    const display = screen.displayNearest({ x: Math.round(centre.x), y: Math.round(centre.y) })
    const { bounds } = display
    const frame = await capture(display)
    if (!frame.screenshot) return log('no mark: the display was not captured')

    const toFractions = ({ x, y }: Point) => ({
      x: (x - bounds.x) / bounds.width,
      y: (y - bounds.y) / bounds.height,
    })
    const pointsPx = points.map(toFractions).map(({ x, y }) => ({ x: x * frame.width, y: y * frame.height }))
    const jpegBase64 = await composite(frame, pointsPx, styleFor(pointsPx))
    if (!jpegBase64) return log('no mark: it could not be drawn')
    if (busy()) return log('no mark: Jarn acted on the screen meanwhile')

    const corner = toFractions(rect)
    const rectNorm = { x: clamp(corner.x, 0, 1), y: clamp(corner.y, 0, 1) }
    log(`${kind} of ${Math.round(rect.width)}x${Math.round(rect.height)} on display ${display.id}`)
    hold.setPointingMark({ kind, epoch, rect, rectNorm, displayId: display.id, image: { jpegBase64 } })
  }
}
