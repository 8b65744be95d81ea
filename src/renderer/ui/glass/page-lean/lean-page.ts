import { on, type Release } from '../../kit/kernel/events.ts'
import { perDocument } from '../../kit/kernel/per-document.ts'
import { getGlassEngine } from '../engine/engine.ts'
import { createProgram } from '../engine/program.ts'
import { paintBody } from '../painter/draw-dom.ts'
import { FIELD_SHADER } from './field-shader.ts'
import { GATHER, shownReach } from './gather.ts'

/** The shortest time between two pictures of a page that moves. */
const RETAKE_MS = 120
/** The deepest lean and the strongest ripple. */
const DEEPEST = 2

export interface PageLean {
  /** Draws the page towards the point, from 0 to 2, and softens it around the point, from 0 to 1. */
  lean(to: number, soft?: number): void
  /** Puts a ripple at a share of the reach. Its strength is from 0 to 2. */
  ripple(along: number, strength: number): void
  /** Takes no more pictures of the page. */
  still(): void
  end: Release
  canvas: HTMLCanvasElement
}

interface LeanOptions {
  /** An element that stays live while the page moves around it. */
  keep?: Element | undefined
}

type Field = NonNullable<ReturnType<typeof createField>>

function createField(onLost: () => void) {
  const canvas = document.createElement('canvas')
  const gl = canvas.getContext('webgl2', { antialias: false, depth: false })
  const program = gl && createProgram(gl, FIELD_SHADER, 'gather')
  const picture = document.createElement('canvas')
  const ctx = picture.getContext('2d')
  if (!gl || !program || !ctx) return
  canvas.setAttribute('aria-hidden', 'true')
  canvas.dataset.glassSkip = ''
  canvas.dataset.glassGather = ''
  canvas.style.cssText = 'position:fixed;z-index:2147482999;margin:0;pointer-events:none'
  on(canvas as EventTarget, 'webglcontextlost', onLost)

  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture())
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR)
  return { canvas, gl, program, picture, ctx }
}

/** The field of each page, and the lean that uses it. A field that is null can't be made. */
const pages = perDocument(() => ({
  field: undefined as Field | null | undefined,
  end: undefined as Release | undefined,
}))

function getField(): Field | undefined {
  const page = pages()
  if (page.field === undefined)
    page.field =
      createField(() => {
        page.end?.()
        page.field = null
      }) ?? null
  return page.field ?? undefined
}

const clamp = (value: number, most: number) => Math.min(Math.max(value, 0), most)

/** Runs a lean in a field that lies over the page around the point. */
function run(
  field: Field,
  drive: (step: () => boolean) => Release,
  point: DOMPointInit,
  keep?: Element,
): PageLean {
  const { canvas, gl, program, picture, ctx } = field
  const dpr = devicePixelRatio
  const reach = GATHER.reach * GATHER.span
  const x = point.x ?? 0
  const y = point.y ?? 0
  const left = Math.max(Math.floor(x - reach), 0)
  const top = Math.max(Math.floor(y - reach), 0)
  const width = Math.min(Math.ceil(x + reach), innerWidth) - left
  const height = Math.min(Math.ceil(y + reach), innerHeight) - top
  let [gather, haze, front, ring] = [0, 0, 0, 0]
  let isStale = true
  let isStill = false
  let isClear = false
  let hasEnded = false
  let takenAt = 0
  let keptBox = ''

  for (const each of [canvas, picture])
    Object.assign(each, { width: Math.round(width * dpr), height: Math.round(height * dpr) })
  Object.assign(canvas.style, {
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  })
  gl.viewport(0, 0, canvas.width, canvas.height)
  program.set('uRes', [width, height])
  program.set('uDpr', [dpr])
  program.set('uO', [x - left, y - top])
  program.set('uSpan', [GATHER.span])
  program.set('uReach', [reach])
  program.set('uScale', [1])
  program.set('uWidth', [GATHER.tight])
  program.set('uLean', [GATHER.pull, GATHER.falloff])
  program.set('uWave', [GATHER.haze, GATHER.crest, GATHER.trough, GATHER.wake])
  program.set('uSplit', [GATHER.split])
  program.set('uKeep', [0, 0, 0, 0])

  function takePicture() {
    isStale = false
    takenAt = performance.now()
    ctx.setTransform(dpr, 0, 0, dpr, 0, 0)
    paintBody(ctx, { left, top, right: left + width, bottom: top + height }, () => {
      isStale = true
    })
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, picture)
    gl.generateMipmap(gl.TEXTURE_2D)
  }

  function followKept() {
    if (!keep?.isConnected) return
    const box = keep.getBoundingClientRect()
    const place = [box.left, box.top, box.width, box.height].join()
    if (place === keptBox) return
    keptBox = place
    const [hx, hy] = [box.width / 2, box.height / 2]
    const radius = Number.parseFloat(getComputedStyle(keep).borderTopLeftRadius) || 0
    program.set('uKeep', [box.left + hx - left, box.top + hy - top, hx, hy])
    program.set('uKeepR', [Math.min(radius, hx, hy)])
  }

  function step(): boolean {
    if (hasEnded) return false
    if (!isStill) {
      if (isStale || performance.now() - takenAt >= RETAKE_MS) takePicture()
      followKept()
    }
    const far = ring > 0 ? reach : shownReach(gather, haze, reach)
    if (far > 0 || !isClear) {
      gl.disable(gl.SCISSOR_TEST)
      gl.clearColor(0, 0, 0, 0)
      gl.clear(gl.COLOR_BUFFER_BIT)
    }
    isClear = far <= 0
    if (isClear) return true
    program.set('uGather', [gather])
    program.set('uHaze', [haze])
    program.set('uFront', [front])
    program.set('uRing', [ring])
    // Draws only the square in which something shows.
    const side = Math.ceil((far + 1) * dpr)
    const [middleX, middleY] = [Math.round((x - left) * dpr), Math.round((height - y + top) * dpr)]
    gl.enable(gl.SCISSOR_TEST)
    gl.scissor(middleX - side, middleY - side, 2 * side, 2 * side)
    gl.drawArrays(gl.TRIANGLES, 0, 3)
    return true
  }

  document.body.append(canvas)
  const stop = drive(step)
  return {
    canvas,
    lean(to, soft = to) {
      gather = clamp(to, DEEPEST)
      haze = clamp(soft, 1)
    },
    ripple(along, strength) {
      front = clamp(along, 1) * reach
      ring = clamp(strength, DEEPEST)
    },
    still() {
      isStill = true
    },
    end() {
      if (hasEnded) return
      hasEnded = true
      stop()
      canvas.remove()
    },
  }
}

/** Whether the page can lean: not without WebGL 2, under reduced motion, or while the page is hidden. */
export const canGather = () =>
  !document.hidden &&
  !matchMedia('(prefers-reduced-motion: reduce)').matches &&
  getGlassEngine() !== undefined &&
  getField() !== undefined

/**
 * Lets the whole page lean towards a point of the window, until `end`. One lean replaces another. Returns nothing where
 * the page can't lean.
 */
export function leanPage(point: { x: number; y: number }, { keep }: LeanOptions = {}): PageLean | undefined {
  if (!canGather()) return
  const page = pages()
  page.end?.()
  const lean = run(getField()!, getGlassEngine()!.drive, point, keep)
  page.end = lean.end
  return lean
}
