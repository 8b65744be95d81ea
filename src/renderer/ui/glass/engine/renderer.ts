import { MOST_NEIGHBOURS, type Neighbour } from './cohesion.ts'
import { type Box, covers, drawnPart, type Glow, type LensModel, type Shape, seenThrough } from './lens.ts'
import { createProgram } from './program.ts'
import { glassShader } from './shader.ts'

/** What lies behind a lens, as far as its glass shows it. */
export interface Picture {
  texture: WebGLTexture
  /** What it covers, from the corner of the lens's box. Nothing is painted yet without it. */
  part?: Box
  /** Where that corner was in the window. */
  origin?: LensModel['origin']
}

/** Whether a picture still shows what lies behind a lens that has moved or changed its shape. */
const isCurrent = ({ part, origin }: Picture, lens: LensModel, needed: Box) =>
  part !== undefined &&
  covers(part, needed) &&
  origin?.left === lens.origin?.left &&
  origin?.top === lens.origin?.top

const asVector = ({ x, y, hx, hy }: Shape) => [x, y, hx, hy]
const radiusOf = ({ radius, hx, hy }: Shape) => Math.min(radius, hx, hy)
const asLight = (glow: Glow | undefined) => (glow ? [glow.x, glow.y, glow.radius, glow.amount] : [0, 0, 1, 0])
const NO_SHAPE: Shape = { x: 0, y: 0, hx: 0, hy: 0, radius: 0 }

/** Draws glass with WebGL 2, or gives nothing where that is missing. */
export function createGlassRenderer(onLost: () => void) {
  const surface = document.createElement('canvas')
  const gl = surface.getContext('webgl2', { antialias: false, depth: false })
  const plain = gl && createProgram(gl, glassShader(0))
  if (!gl || !plain) return
  /** For glass that flows into other glass. Made on first use, because that takes a while. */
  let flowing: ReturnType<typeof createProgram>
  const picture = document.createElement('canvas')
  const layer = document.createElement('canvas')
  surface.addEventListener('webglcontextlost', onLost, { once: true })

  /** Paints the part of what lies behind a lens, frosts it and hands it to the graphics card. */
  function takePicture(target: Picture, lens: LensModel, part: Box, dpr: number) {
    const [width, height] = [Math.ceil(part.width * dpr), Math.ceil(part.height * dpr)]
    for (const canvas of [picture, layer]) Object.assign(canvas, { width, height })
    const ctx = picture.getContext('2d')!
    ctx.setTransform(dpr, 0, 0, dpr, -part.left * dpr, -part.top * dpr)
    lens.paint(ctx, part)
    let source = picture
    if (lens.blur > 0) {
      const frosted = layer.getContext('2d')!
      frosted.filter = `blur(${lens.blur * dpr}px)`
      // Beyond its edges the picture is empty, so the blur lets the sharp picture through there.
      frosted.drawImage(picture, 0, 0)
      frosted.filter = 'none'
      frosted.globalCompositeOperation = 'destination-over'
      frosted.drawImage(picture, 0, 0)
      source = layer
    }
    gl!.texImage2D(gl!.TEXTURE_2D, 0, gl!.RGBA, gl!.RGBA, gl!.UNSIGNED_BYTE, source)
    Object.assign(target, {
      part: { ...part, width: width / dpr, height: height / dpr },
      origin: lens.origin,
    })
  }

  return {
    createPicture(): Picture {
      const texture = gl.createTexture()
      gl.bindTexture(gl.TEXTURE_2D, texture)
      for (const [name, value] of [
        [gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE],
        [gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE],
        [gl.TEXTURE_MIN_FILTER, gl.LINEAR],
        [gl.TEXTURE_MAG_FILTER, gl.LINEAR],
      ] as const)
        gl.texParameteri(gl.TEXTURE_2D, name, value)
      return { texture }
    },
    deletePicture: ({ texture }: Picture) => gl.deleteTexture(texture),

    /**
     * Draws a lens into the canvas of its view. The picture behind it is taken again with `repaint`, and where it
     * doesn't show all that is seen now.
     */
    draw(
      target: HTMLCanvasElement,
      lens: LensModel,
      behind: Picture,
      repaint: boolean,
      { glow, near }: { glow: Glow | undefined; near: readonly Neighbour[] },
    ) {
      const dpr = devicePixelRatio
      const [width, height] = [Math.ceil(lens.width * dpr), Math.ceil(lens.height * dpr)]
      gl.bindTexture(gl.TEXTURE_2D, behind.texture)
      const seen = seenThrough(lens, near)
      if (repaint || !isCurrent(behind, lens, seen)) takePicture(behind, lens, seen, dpr)
      const part = behind.part!
      if (surface.width < width || surface.height < height) {
        surface.width = Math.max(surface.width, width)
        surface.height = Math.max(surface.height, height)
      }
      gl.viewport(0, 0, width, height)

      if (near.length > 0) flowing ??= createProgram(gl, glassShader(MOST_NEIGHBOURS))
      const program = (near.length > 0 && flowing) || plain
      program.use()
      const { optics, body, blob = NO_SHAPE } = lens
      const { tint, cover, edge, edgeAlpha } = optics
      program.set('uSize', [width / dpr, height / dpr])
      program.set('uDpr', [dpr])
      program.set('uPart', [part.left, part.top, part.width, part.height])
      program.set('uBody', asVector(body))
      program.set('uRadius', [radiusOf(body)])
      program.set('uBlob', asVector(blob))
      program.set('uBlobRadius', [radiusOf(blob)])
      program.set('uMelt', [lens.melt ?? 1])
      program.set('uBend', [optics.rim, optics.refract, optics.dispersion, optics.gather])
      program.set('uTint', [...tint, cover])
      program.set('uEdge', [...edge, edgeAlpha])
      program.set('uShadow', [optics.shadowAlpha, optics.shadowBlur, optics.shadowOffset])
      program.set('uGlow', asLight(glow))
      program.set('uHalo', [glow?.halo ?? 0])
      if (program === flowing) {
        /** Four numbers for each neighbour, and zeros in the places that are free. */
        const setNear = (name: string, numbers: (each: Neighbour) => number[]) =>
          program.set(name, [...near.flatMap(numbers), ...Array(4 * (MOST_NEIGHBOURS - near.length)).fill(0)])
        setNear('uNear', ({ shape }) => asVector(shape))
        setNear('uNearEdge', ({ shape, melt, isAbove }) => [radiusOf(shape), melt, Number(isAbove), 0])
        setNear('uNearTint', (each) => [...each.optics.tint, each.optics.cover])
        setNear('uNearGlow', (each) => asLight(each.glow))
      }
      // Only where there is glass, which may be a small part of a wide control.
      const drawn = drawnPart(lens, near, glow?.halo ?? 0)
      const x = Math.floor(drawn.left * dpr)
      const y = Math.floor(drawn.top * dpr)
      const across = Math.min(Math.ceil(drawn.width * dpr) + 1, width - x)
      const down = Math.min(Math.ceil(drawn.height * dpr) + 1, height - y)
      gl.enable(gl.SCISSOR_TEST)
      gl.scissor(x, height - y - down, across, down)
      gl.clearColor(0, 0, 0, 0)
      gl.clear(gl.COLOR_BUFFER_BIT)
      gl.drawArrays(gl.TRIANGLES, 0, 3)

      if (target.width !== width) target.width = width
      if (target.height !== height) target.height = height
      const ctx = target.getContext('2d')!
      ctx.clearRect(0, 0, width, height)
      if (across > 0 && down > 0)
        ctx.drawImage(surface, x, surface.height - height + y, across, down, x, y, across, down)
      if (!lens.front) return
      ctx.save()
      ctx.scale(dpr, dpr)
      ctx.beginPath()
      ctx.roundRect(body.x - body.hx, body.y - body.hy, 2 * body.hx, 2 * body.hy, radiusOf(body))
      ctx.clip()
      lens.front(ctx)
      ctx.restore()
    },
  }
}

export type GlassRenderer = NonNullable<ReturnType<typeof createGlassRenderer>>
