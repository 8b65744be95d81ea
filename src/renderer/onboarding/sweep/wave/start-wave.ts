/*
 * Prepares one wave across the page and returns the steps by which the caller drives it.
 * `beforeChange` pictures the old page and adds the canvas, `afterChange` pictures the new one,
 * and `run` then computes the front, cuts the old page along it and renders a frame. Canvas,
 * renderer and picture are made once per page and reused by later waves. The geometry knows three
 * directions only; the opposite sides are computed mirrored and turned back by the canvas's CSS
 * scale. Whatever is painted into the canvas or cut from the page has to account for that
 * mirroring.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import { paintBody } from '../../../ui/glass/painter/draw-dom.ts'
import { on } from '../../../ui/kit/kernel/events.ts'
import { perDocument } from '../../../ui/kit/kernel/per-document.ts'
import { aroundPage, cutOldPage, pointsAt, type Shape, uncutOldPage } from '../cut-old-page.ts'
import type { SweepDrawing } from '../drawing.ts'
import type { SweepFrom, SweepOptions, SweepSettings } from '../settings.ts'
import { makeSweepCanvas } from '../sweep-canvas.ts'
import { COVER_ZONE, newFront, outline, waveFront } from './front.ts'
import { paletteOf } from './palette.ts'
import { makeParticles, particleAt } from './particles.ts'
import { addDot, createWaveRenderer, makeDots, type ScreenSlot, type WaveRenderer } from './renderer.ts'
import { LUMPS, perimeterOf, rimLumps } from './rim-lumps.ts'
import { defaultStyle, duration, type WaveType } from './style.ts'

/** What the front grows out of, in pixels: a bar along the side, or a disc. */
const SOURCE = { long: 220, thick: 36 }
/**
 * On an 8-bit channel this is about half a step (0.002 × 255 ≈ 0.5), so fainter dots are left out.
 */
const LEAST_OPACITY = 0.002

/** The wave runs upwards, to the right or outwards. For the other sides everything is mirrored. */
const DIRECTIONS: Record<SweepFrom, { type: WaveType; mirror: readonly [x: boolean, y: boolean] }> = {
  bottom: { type: 'vertical', mirror: [false, false] },
  top: { type: 'vertical', mirror: [false, true] },
  left: { type: 'horizontal', mirror: [false, false] },
  right: { type: 'horizontal', mirror: [true, false] },
  center: { type: 'center', mirror: [false, false] },
}

interface Wave {
  canvas: HTMLCanvasElement
  renderer: WaveRenderer
  picture: CanvasRenderingContext2D
}

/**
 * Undefined means not made yet or lost, null means that making it failed.
 */
const pages = perDocument(() => ({ wave: undefined as Wave | null | undefined }))

function makeWave(onLost: () => void): Wave | null {
  const canvas = makeSweepCanvas()
  const picture = document.createElement('canvas').getContext('2d')
  const renderer = picture && createWaveRenderer(canvas)
  if (!renderer) return null
  // The canvas goes at once. A wave still running learns of the loss through `isLost` in its next
  // `run`.
  on(canvas as EventTarget, 'webglcontextlost', () => {
    canvas.remove()
    onLost()
  })
  return { canvas, renderer, picture }
}

/** The wave of this page. A page that can't make it doesn't try again; a lost one is made anew. */
function waveOf(): Wave | undefined {
  const page = pages()
  if (page.wave === undefined) {
    // Set before the attempt, so that a thrown error also leaves null behind and isn't retried.
    page.wave = null
    try {
      page.wave = makeWave(() => {
        page.wave = undefined
      })
    } catch (error) {
      console.warn('[sweep] the wave can not be drawn:', error)
    }
  }
  return page.wave ?? undefined
}

/** Prepares a wave that crosses the page, or returns nothing where it can't be drawn. */
export function startWave(settings: SweepSettings & Pick<SweepOptions, 'at'>): SweepDrawing | undefined {
  const wave = waveOf()
  if (!wave) return
  const { canvas, renderer, picture } = wave
  const { type, mirror } = DIRECTIONS[settings.from]
  const [mirrorX, mirrorY] = mirror
  const width = innerWidth
  const height = innerHeight
  const dpr = devicePixelRatio
  // Later entries win, so `settings.wave` can override even the palette.
  const style = {
    ...defaultStyle(type),
    palette: paletteOf(settings.colors, settings.palette),
    ...settings.wave,
  }
  const total = duration(style)
  // In a page 1200 wide, a source at 1180 coming from the right is computed at 20, and the flipped
  // canvas shows it at 1180 again.
  const x = mirrorX ? width - settings.at.x : settings.at.x
  const y = mirrorY ? height - settings.at.y : settings.at.y
  // 220 by 36 for a vertical wave, 36 by 220 for a horizontal one, 36 by 36 in the centre.
  const w = type === 'vertical' ? SOURCE.long : SOURCE.thick
  const h = type === 'horizontal' ? SOURCE.long : SOURCE.thick
  const source = { x: x - w / 2, y: y - h / 2, w, h }
  const front = newFront()
  const place = { x: 0, y: 0, a: 0 }
  const particles = makeParticles(style)
  // One place per particle, which is the most that `run` adds in a frame.
  const dots = makeDots(particles.length)
  const lumps = new Float32Array(3 * LUMPS)
  const perimeter = perimeterOf(width, height, style.cornerRadius)
  let hasRevealed = false

  Object.assign(canvas, { width: Math.round(width * dpr), height: Math.round(height * dpr) })
  Object.assign(canvas.style, {
    width: `${width}px`,
    height: `${height}px`,
    scale: `${mirrorX ? -1 : 1} ${mirrorY ? -1 : 1}`,
  })

  function take(slot: ScreenSlot): void {
    // Setting the size also clears the canvas and resets its transform, even when the size is
    // unchanged.
    Object.assign(picture.canvas, { width: canvas.width, height: canvas.height })
    // Paints the page mirrored, so that the canvas's scale turns it the right way round. At 1200
    // points and a ratio of 2, x lands at 2400 - 2x.
    picture.setTransform(
      mirrorX ? -dpr : dpr,
      0,
      0,
      mirrorY ? -dpr : dpr,
      mirrorX ? canvas.width : 0,
      mirrorY ? canvas.height : 0,
    )
    paintBody(picture, { left: 0, top: 0, right: width, bottom: height })
    renderer.setScreen(slot, picture.canvas, dpr, style.blur)
  }

  /** The part of the page ahead of the front. */
  const ahead: Shape = (left, top) => {
    const radius = front.radius - COVER_ZONE
    if (radius <= 0) return 'none'
    const points = aroundPage(width, height)
    // The page itself isn't mirrored, so the points are turned back. With the even-odd rule, the
    // outline inside the page's border becomes a hole.
    outline(front, radius, (px, py) => points.push([mirrorX ? width - px : px, mirrorY ? height - py : py]))
    return `polygon(evenodd, ${points.map(pointsAt(left, top)).join()})`
  }

  return {
    canvas,
    letGoMs: settings.letGo,

    beforeChange() {
      uncutOldPage()
      take('content')
      document.body.append(canvas)
    },
    afterChange() {
      take('revealed')
      hasRevealed = true
    },
    withoutOldPage() {
      take('content')
      hasRevealed = false
    },

    run(since, isCutting, lean) {
      // `since` is in milliseconds. The default arc lasts 0.5 + 3.12 = 3.62 seconds, so 1810 gives
      // 0.5.
      const progress = clamp(since / (total * 1000), 0, 1)
      // Comes first, since the cut, the dots, the lumps and the drawing all read `front`.
      waveFront(progress, source, width, height, style, front)
      if (isCutting) cutOldPage(ahead, lean)
      dots.count = 0
      for (const particle of particles) {
        particleAt(particle, front, source, style, place)
        if (place.a > LEAST_OPACITY) addDot(dots, place.x, place.y, particle.size, place.a)
      }
      rimLumps(front.time, perimeter, style.rimPulse, lumps)
      renderer.render({ front, style, lumps, dots, same: !hasRevealed })
      // A lost context ends the wave early, as nothing more could be drawn.
      return {
        hasCrossed: front.hasCleared,
        reach: front.radius,
        isOver: progress === 1 || renderer.isLost(),
      }
    },

    end: () => canvas.remove(),
  }
}
