/*
 * Runs a band of light across the page with WebGL and hides the part of the old page that it has
 * passed. `startBand` measures the page, sets the uniforms that stay fixed for one sweep, and
 * returns the callbacks that drive it. They share `front`, which `draw` moves and `cut` reads, so
 * each frame has to be drawn before it is cut. The canvas and its program are kept per document
 * and serve later sweeps.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import { on } from '../../../ui/kit/kernel/events.ts'
import { perDocument } from '../../../ui/kit/kernel/per-document.ts'
import { aroundPage, cutOldPage, moveVeil, pointsAt, type Shape, uncutOldPage } from '../cut-old-page.ts'
import type { SweepDrawing } from '../drawing.ts'
import type { SweepOptions, SweepSettings } from '../settings.ts'
import { makeSweepCanvas } from '../sweep-canvas.ts'
import { smooth } from '../wave/easing.ts'
import { paletteOf } from '../wave/palette.ts'
import { BAND_FRAGMENT, BAND_VERTEX } from './shaders.ts'
import { veilOf } from './veil.ts'

const ease = (t: number) => smooth(0, 1, t)
/** How far before the page's edge the band starts, and how far beyond it ends, in pixels. */
const MARGIN = 60
const OUTLINE_POINTS = 32
/** Half the width of the soft edge of the old page. */
const SOFT_PX = 24

type Band = NonNullable<ReturnType<typeof makeBand>>

/**
 * `undefined` means not built yet, or lost and to be built again. `null` means that building
 * failed, and it isn't tried again.
 */
const pages = perDocument(() => ({ band: undefined as Band | null | undefined }))

/** The band needs WebGL 1 only. */
function makeBand(onLost: () => void) {
  const canvas = makeSweepCanvas()
  const context = canvas.getContext('webgl', { antialias: false })
  const program = context?.createProgram()
  if (!context || !program) return null
  const gl = context
  for (const [type, source] of [
    [gl.VERTEX_SHADER, BAND_VERTEX],
    [gl.FRAGMENT_SHADER, BAND_FRAGMENT],
  ] as const) {
    const shader = gl.createShader(type)
    if (!shader) return null
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) {
      console.warn('[sweep] the band shader failed to compile', gl.getShaderInfoLog(shader))
      return null
    }
  }
  gl.linkProgram(program)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) return null
  // biome-ignore lint/correctness/useHookAtTopLevel: not a React hook
  gl.useProgram(program)
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer())
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW)
  const corner = gl.getAttribLocation(program, 'a')
  gl.enableVertexAttribArray(corner)
  gl.vertexAttribPointer(corner, 2, gl.FLOAT, false, 0, 0)
  // A lost context takes the program with it, so the stored band is dropped and the next sweep
  // builds a new one.
  on(canvas as EventTarget, 'webglcontextlost', () => {
    canvas.remove()
    onLost()
  })
  const locations = new Map<string, WebGLUniformLocation | null>()
  return {
    canvas,
    gl,
    set(name: string, ...values: number[]): void {
      // `has` also finds a null location, so a uniform that the program lacks is looked up once.
      // Setting it does nothing.
      if (!locations.has(name)) locations.set(name, gl.getUniformLocation(program, name))
      const location = locations.get(name)!
      if (values.length === 1) gl.uniform1fv(location, values)
      else if (values.length === 2) gl.uniform2fv(location, values)
      else if (values.length === 3) gl.uniform3fv(location, values)
      else gl.uniform4fv(location, values)
    },
  }
}

function bandOf(): Band | null {
  const page = pages()
  page.band ??=
    page.band === null
      ? null
      : makeBand(() => {
          page.band = undefined
        })
  return page.band
}

/** Prepares a lit band that crosses the page, or returns nothing where it can't be drawn. */
export function startBand(settings: SweepSettings & Pick<SweepOptions, 'at'>): SweepDrawing | undefined {
  const band = bandOf()
  if (!band) return
  const { canvas, gl, set } = band
  const { at, from, curve, peek, ramp, alpha } = settings
  const [width, height] = [innerWidth, innerHeight]
  const isRing = from === 'center'
  const isSideways = from === 'left' || from === 'right'
  const isFar = from === 'bottom' || from === 'right'
  const length = isSideways ? width : height
  const breadth = isSideways ? height : width
  const middle = (isSideways ? at.y : at.x) / breadth
  const bow = curve * length
  // A ring must reach the farthest corner: from (200, 100) on a page of 1000 by 800, that is the
  // hypotenuse of 800 and 700, about 1063.
  const farthest = isRing ? Math.hypot(Math.max(at.x, width - at.x), Math.max(at.y, height - at.y)) : length
  // The ends of a straight front trail by `bow`, so it goes that much further to take them off the
  // page too. With a length of 800 and a curve of 0.1, it runs from -60 to 940.
  const way = { from: -MARGIN, to: farthest + MARGIN + (isRing ? 0 : bow) }
  const frontAt = (progress: number) => way.from + (way.to - way.from) * progress
  // A ring has no soft edge.
  const soft = isRing
    ? undefined
    : veilOf({ zone: SOFT_PX, along: length, breadth, lag: bow, center: middle, isSideways, isFar })
  let front = way.from
  // The strength that `gather` reached last. `run` goes on from it, so that the light doesn't
  // jump.
  let rampFrom = 0

  Object.assign(canvas, {
    width: Math.round(width * devicePixelRatio),
    height: Math.round(height * devicePixelRatio),
  })
  Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` })
  gl.viewport(0, 0, canvas.width, canvas.height)
  set('uRes', canvas.width, canvas.height)
  set('uDpr', devicePixelRatio)
  set('uOrigin', at.x, at.y)
  const direction = isFar ? -1 : 1
  // From the bottom of a page 800 high, the direction is -1 and the offset 800, so y = 700 lies
  // 100 along. A ring has no direction.
  set('uTravel', isSideways ? direction : 0, isSideways || isRing ? 0 : direction, isFar ? length : 0, middle)
  set('uCurve', bow)
  set('uTight', settings.tight)
  set('uBrightness', settings.brightness)
  set('uWake', settings.wake)
  set('uSwell', settings.swell)
  for (const [i, color] of paletteOf(settings.colors, settings.palette).colors.slice(0, 4).entries())
    set(`uC${i}`, color[0] / 255, color[1] / 255, color[2] / 255)
  document.body.append(canvas)

  function draw(progress: number, strength: number, seconds: number, gather: number): void {
    front = frontAt(progress)
    set('uDusk', clamp(settings.dusk, 0, 1) * clamp(gather, 0, 1))
    set('uFront', front)
    set('uAlpha', clamp(strength * alpha, 0, 1.5))
    set('uTime', seconds)
    gl.clear(gl.COLOR_BUFFER_BIT)
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
  }

  /** The part of the page that the band has yet to reach. */
  const ahead: Shape = (left, top) => {
    if (isRing) {
      const points = aroundPage(width, height)
      // The front starts below zero, where a negative radius would already cut a circle.
      const radius = Math.max(front, 0)
      for (let i = 0; i <= 48; i += 1) {
        const angle = (i / 48) * 2 * Math.PI
        points.push([at.x + radius * Math.cos(angle), at.y + radius * Math.sin(angle)])
      }
      // With `evenodd`, the circle becomes a hole in the rectangle, and the page outside it stays.
      return `polygon(evenodd, ${points.map(pointsAt(left, top)).join()})`
    }
    // A straight band comes here only when `veilOf` had no canvas to draw on.
    const placeOf = (across: number, along: number): [number, number] => {
      const far = isFar ? length - along : along
      return isSideways ? [far, across * breadth] : [across * breadth, far]
    }
    const points = Array.from({ length: OUTLINE_POINTS + 1 }, (_, i) => {
      const across = -0.02 + (1.04 * i) / OUTLINE_POINTS
      // The same curve as in the shader, so that the cut follows the light.
      return placeOf(across, front - bow * clamp((across - middle) / 0.5, -1, 1) ** 2)
    })
    points.push(placeOf(1.02, front + 3 * length), placeOf(-0.02, front + 3 * length))
    return `polygon(${points.map(pointsAt(left, top)).join()})`
  }

  /** Takes away what the band has passed. */
  function cut(lean?: HTMLCanvasElement): void {
    if (!soft) {
      cutOldPage(ahead, lean)
      return
    }
    // The veil's crest has to lie on the front. From the far end the image is mirrored, so its
    // place is counted back: with a page of 800, a start of 100 and an image of 1300, it is -600.
    const start = front - soft.crest
    const at = isFar ? length - start - soft.length : start
    moveVeil(isSideways ? at : 0, isSideways ? 0 : at, lean)
  }

  return {
    canvas,
    letGoMs: settings.release,

    gather(pull, snap, gather) {
      rampFrom = Math.max(0.55 * ease(pull), ease(snap))
      draw(peek * ease(pull), rampFrom, pull, gather)
    },
    beforeChange() {
      // Comes first, since it also clears the clip and the mask position that `cut` sets.
      uncutOldPage(soft?.veil)
      cut()
    },

    run(since, isCutting, lean) {
      const k = clamp(since / settings.run, 0, 1)
      // Goes on from `peek`, where a full pull leaves the front, and slows towards 1. With a peek
      // of 0.1, half the time gives about 0.83.
      const progress = peek + (1 - peek) * (1 - (1 - k) ** 2.4)
      const rising = ease(clamp(since / ramp, 0, 1))
      // Fades the dusk: half way through the release, a quarter is left.
      const left = Math.max(0, 1 - since / settings.release) ** 2
      draw(progress, (1 - k) ** 1.2 * (rampFrom + (1 - rampFrom) * rising), since / 1000, left)
      if (isCutting) cut(lean)
      const r = clamp(since / settings.rippleRun, 0, 1)
      // `hasCrossed` turns true once even the trailing ends have passed the page, before the last
      // margin is run. A lost context ends the sweep early, as nothing more can be drawn.
      return {
        hasCrossed: front >= way.to - MARGIN,
        reach: front,
        isOver: k === 1 || gl.isContextLost(),
        ripple: [peek + (1 - peek) * (1 - (1 - r) ** 2.4), settings.ripple * (1 - r) ** 1.2 * rising],
      }
    },
    end: () => canvas.remove(),
  }
}
