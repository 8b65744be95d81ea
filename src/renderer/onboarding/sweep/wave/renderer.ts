/*
 * Keeps pictures of the page as textures and draws each frame of the wave from them. `setScreen`
 * uploads a picture and derives two blurred copies through reduced targets; `render` then draws
 * the page with its lights as one quad and blends the dots on top. The functions share one GL
 * context, so viewport, framebuffer, blending and attribute 0 carry over from one to the next, and
 * each pass sets again what an earlier one may have changed. A frame drawn before any picture
 * exists samples a blank texture instead.
 */
import { smooth } from './easing.ts'
import { COVER_ZONE, type WaveFront } from './front.ts'
import { oklab } from './oklab.ts'
import { buildProgram } from './programs.ts'
import { perimeterOf } from './rim-lumps.ts'
import { BLUR_FRAG, COPY_FRAG, DOT_FRAG, DOT_VERT, MAIN_FRAG, QUAD_VERTEX } from './shaders.ts'
import type { Rgb, WaveStyle } from './style.ts'

/** The slighter blur of the two copies of a picture, in points. */
const NEAR = 7
/** The blur of a reduced copy, in its own pixels. */
const REDUCED_SIGMA = 5
/**
 * The side of the square drawn for each dot, in canvas pixels. The fragment shader cuts the round
 * dot out of it, so a larger dot would be clipped at the square's edge.
 */
const LARGEST_DOT_PX = 16
const FLOATS_PER_DOT = 3

/**
 * `count` is how many dots are in use, while `values` keeps its full capacity. Setting `count` to
 * 0 empties the list without a new allocation.
 */
export interface Dots {
  values: Float32Array
  count: number
}

export const makeDots = (most: number): Dots => ({
  values: new Float32Array(most * FLOATS_PER_DOT),
  count: 0,
})

/** Packs the size and the opacity into one value. */
export function addDot(dots: Dots, x: number, y: number, size: number, opacity: number): void {
  const at = dots.count * FLOATS_PER_DOT
  dots.values[at] = x
  dots.values[at + 1] = y
  // Size 1.8 and opacity 0.5 become 18.5, which the vertex shader splits into 18 / 10 and 0.5. An
  // opacity of 1 would carry into the size, hence the limit of 0.999. Sizes are kept in steps of a
  // tenth.
  dots.values[at + 2] = Math.floor(size * 10) + Math.min(opacity, 0.999)
  dots.count += 1
}

interface Target {
  texture: WebGLTexture
  buffer: WebGLFramebuffer
  w: number
  h: number
}

/** A picture of the page, with two blurred copies. */
interface WaveScreen {
  sharp: WebGLTexture
  near: Target
  far: Target
  w: number
  h: number
}

/** The page before its change, and after it. */
export type ScreenSlot = 'content' | 'revealed'

export interface WaveFrame {
  front: WaveFront
  style: WaveStyle
  /**
   * Three numbers per lump, as `rimLumps` writes them: position, length, brightness.
   */
  lumps: Float32Array
  dots: Dots
  /** Without a picture of the new page, both sides of the front show the content. */
  same: boolean
}

export type WaveRenderer = NonNullable<ReturnType<typeof createWaveRenderer>>

const flat = (colors: readonly Rgb[]) => new Float32Array(colors.flatMap(oklab))

/** Draws the wave with WebGL 2, or returns nothing where that is missing. Throws when a shader doesn't compile. */
export function createWaveRenderer(canvas: HTMLCanvasElement) {
  const context = canvas.getContext('webgl2', { antialias: false, depth: false, stencil: false })
  if (!context) return
  const gl = context
  const main = buildProgram(gl, QUAD_VERTEX, MAIN_FRAG, 'aPos')
  const copy = buildProgram(gl, QUAD_VERTEX, COPY_FRAG, 'aPos')
  const blur = buildProgram(gl, QUAD_VERTEX, BLUR_FRAG, 'aPos')
  const dot = buildProgram(gl, DOT_VERT, DOT_FRAG, 'aDot')
  const quad = gl.createBuffer()
  const dotBuffer = gl.createBuffer()
  gl.bindBuffer(gl.ARRAY_BUFFER, quad)
  // The four corners in the order of a triangle strip.
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW)
  // Enabled once for good. Only the buffer behind attribute 0 changes between the quad and the
  // dots.
  gl.enableVertexAttribArray(0)
  // Expects colours already multiplied by their opacity, as the page and dot shaders put them out.
  gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA)

  const blankTexture = makeTexture(1, 1, false)
  // One intermediate target per size, shared by every blur of that size. Its content matters only
  // within a single `blurInto`.
  const scratches = new Map<string, Target>()
  const screens: Partial<Record<ScreenSlot, WaveScreen>> = {}
  let colorsOf: WaveStyle | undefined

  // Leaves the new texture bound to the active unit. With `mip` the texture can't be sampled
  // properly until `generateMipmap` has filled its smaller levels.
  function makeTexture(w: number, h: number, mip: boolean): WebGLTexture {
    const texture = gl.createTexture()
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, w, h, 0, gl.RGBA, gl.UNSIGNED_BYTE, null)
    for (const [name, value] of [
      [gl.TEXTURE_MIN_FILTER, mip ? gl.LINEAR_MIPMAP_LINEAR : gl.LINEAR],
      [gl.TEXTURE_MAG_FILTER, gl.LINEAR],
      [gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE],
      [gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE],
    ] as const)
      gl.texParameteri(gl.TEXTURE_2D, name, value)
    return texture
  }

  function makeTarget(w: number, h: number): Target {
    const texture = makeTexture(w, h, false)
    const buffer = gl.createFramebuffer()
    gl.bindFramebuffer(gl.FRAMEBUFFER, buffer)
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
    return { texture, buffer, w, h }
  }

  function dropTarget({ texture, buffer }: Target): void {
    gl.deleteTexture(texture)
    gl.deleteFramebuffer(buffer)
  }

  function scratchOf(w: number, h: number): Target {
    const key = `${w}x${h}`
    if (!scratches.has(key)) scratches.set(key, makeTarget(w, h))
    return scratches.get(key)!
  }

  // Null draws to the canvas. The caller sets program and viewport. The pointer is set each time
  // because `drawDots` aims attribute 0 at its own buffer.
  function drawQuad(into: WebGLFramebuffer | null): void {
    gl.bindFramebuffer(gl.FRAMEBUFFER, into)
    gl.bindBuffer(gl.ARRAY_BUFFER, quad)
    gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0)
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
  }

  /** Writes a blurred copy into `into`. Reduces the picture first, so that a wide blur costs no more. */
  function blurInto(
    into: Target | undefined,
    sharp: WebGLTexture,
    w: number,
    h: number,
    sigma: number,
  ): Target {
    // For a sigma of 14 this gives round(2.8) = 3: a picture of 1200 by 800 shrinks to 400 by 267
    // and is blurred with 14 / 3 ≈ 4.67. Rounding keeps the reduced sigma below 7.5, so its reach
    // of three sigmas stays within the shader's 48 samples.
    const reduction = Math.max(1, Math.round(sigma / REDUCED_SIGMA))
    const dw = Math.max(1, Math.round(w / reduction))
    const dh = Math.max(1, Math.round(h / reduction))
    // A target of another size is deleted here and replaced below, so the caller must keep the
    // returned one and forget what it passed in.
    if (into && (into.w !== dw || into.h !== dh)) dropTarget(into)
    const target = into?.w === dw && into.h === dh ? into : makeTarget(dw, dh)
    const scratch = scratchOf(dw, dh)
    // The targets aren't cleared, so each pass must overwrite them. Blended, a translucent picture
    // would mix with the old content.
    gl.disable(gl.BLEND)
    gl.viewport(0, 0, dw, dh)
    copy.use()
    copy.setTexture('uTex', 0, sharp)
    copy.set('uLod', [Math.log2(reduction)])
    drawQuad(target.buffer)
    blur.use()
    // The shader divides by the square of sigma, so it must not be 0.
    blur.set('uSigma', [Math.max(sigma / reduction, 0.01)])
    // Across into the scratch, then down and back into the target. A texture can't be read while
    // it is being drawn into, so the detour is needed.
    blur.setTexture('uTex', 0, target.texture)
    blur.set('uStep', [1 / dw, 0])
    drawQuad(scratch.buffer)
    blur.setTexture('uTex', 0, scratch.texture)
    blur.set('uStep', [0, 1 / dh])
    drawQuad(target.buffer)
    return target
  }

  /** Sets what stays the same for the whole wave. */
  function setColors(style: WaveStyle): void {
    // Compares the object, not its content: a palette changed in place would not be uploaded
    // again. `startWave` builds a new style for each wave.
    if (colorsOf === style) return
    colorsOf = style
    const { colors, ahead, behind } = style.palette
    main.setList('uColors', flat(colors))
    main.set('uAhead', oklab(ahead))
    main.set('uBehind', oklab(behind))
  }

  function drawPage({ front, style, lumps, same }: WaveFrame): void {
    const { content, revealed = content } = screens
    main.use()
    for (const [i, texture] of [content?.sharp, content?.near.texture, content?.far.texture].entries())
      main.setTexture(`uC${i}`, i, texture ?? blankTexture)
    // Units 0 to 2 hold the content and 3 to 5 the new page, so all six pictures are bound at
    // once.
    for (const [i, texture] of [revealed?.sharp, revealed?.near.texture, revealed?.far.texture].entries())
      main.setTexture(`uR${i}`, i + 3, texture ?? blankTexture)
    setColors(style)
    const { width, height } = front
    main.set('uSize', [width, height])
    main.set('uOrigin', [front.ox, front.oy, front.tilt, front.spine])
    main.set('uShape', [front.radius, front.squash, front.swell, front.hold])
    main.set('uForce', [front.energy, front.glow, front.gravity])
    main.set('uLens', [style.amplitude, style.lensWidth, style.aberration, style.returnSpeed])
    // The old page is cut `COVER_ZONE` behind the front. The canvas starts to fade 10 points
    // further back, so it still covers that edge.
    main.set('uBlur', [style.blurAhead, style.blurBehind, COVER_ZONE + 10])
    main.set('uLight', [style.lead, style.tail, style.strength, front.time])
    main.set('uRim', [front.rim, style.rimWidth, front.clearRadius, style.rimSoftness])
    main.set('uHair', [
      style.hairlineWidth,
      style.hairlineOpacity,
      style.hairlineWhite,
      front.hairClearRadius,
    ])
    const perimeter = perimeterOf(width, height, style.cornerRadius)
    main.set('uPanel', [style.cornerRadius, perimeter, style.rimUnevenness])
    // At first the page still leans under the canvas.
    const cover = content && !front.hasCleared ? smooth(0.12, 0.26, front.time) : 0
    // A first value of 0 shows the content on both sides, even if a new page from an earlier wave
    // is still stored. A cover of 0 leaves just the lights and the rim.
    main.set('uState', [same || !front.launched ? 0 : 1, cover])
    main.setList('uLumps', lumps)
    drawQuad(null)
  }

  function drawDots({ front, dots }: WaveFrame): void {
    if (dots.count === 0) return
    dot.use()
    dot.set('uSize', [front.width, front.height])
    dot.set('uPoint', [LARGEST_DOT_PX])
    dot.set('uScale', [canvas.width / front.width])
    gl.bindBuffer(gl.ARRAY_BUFFER, dotBuffer)
    gl.bufferData(gl.ARRAY_BUFFER, dots.values, gl.DYNAMIC_DRAW)
    gl.vertexAttribPointer(0, FLOATS_PER_DOT, gl.FLOAT, false, 0, 0)
    // Values beyond `count` may be left from an earlier frame. They are uploaded but not drawn.
    gl.drawArrays(gl.POINTS, 0, dots.count)
  }

  return {
    isLost: () => gl.isContextLost(),

    /** Takes a picture of the page. `scale` is its pixels per point, and `farBlur` the stronger blur in points. */
    setScreen(slot: ScreenSlot, picture: HTMLCanvasElement, scale: number, farBlur: number): void {
      const { width: w, height: h } = picture
      let old = screens[slot]
      // All three textures depend on the picture's size. Clearing `old` also keeps `blurInto` from
      // deleting the copies a second time.
      if (old && (old.w !== w || old.h !== h)) {
        gl.deleteTexture(old.sharp)
        dropTarget(old.near)
        dropTarget(old.far)
        old = undefined
      }
      const sharp = old?.sharp ?? makeTexture(w, h, true)
      // `drawPage` leaves a higher unit active, so the unit is chosen before binding.
      gl.activeTexture(gl.TEXTURE0)
      gl.bindTexture(gl.TEXTURE_2D, sharp)
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, picture)
      // Needed after every upload, because `blurInto` reads the smaller levels.
      gl.generateMipmap(gl.TEXTURE_2D)
      const near = blurInto(old?.near, sharp, w, h, NEAR * scale)
      const far = blurInto(old?.far, sharp, w, h, Math.max(farBlur, NEAR) * scale)
      screens[slot] = { sharp, near, far, w, h }
    },

    render(frame: WaveFrame): void {
      // `setScreen` leaves a reduced target bound, its viewport set and blending off. All three
      // are restored here.
      gl.bindFramebuffer(gl.FRAMEBUFFER, null)
      gl.viewport(0, 0, canvas.width, canvas.height)
      gl.clearColor(0, 0, 0, 0)
      gl.clear(gl.COLOR_BUFFER_BIT)
      gl.enable(gl.BLEND)
      drawPage(frame)
      drawDots(frame)
    },
  }
}
