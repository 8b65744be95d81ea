import { on, type Release, releaseAll } from '../../kit/kernel/events.ts'
import { perDocument } from '../../kit/kernel/per-document.ts'
import type { LensModel } from './lens.ts'
import { createPressLight, type PressLight } from './press-light.ts'
import { createGlassRenderer } from './renderer.ts'

/** A piece of glass, as its component registers it. */
export interface GlassView {
  /** The engine sizes it and draws into it. The element around it is the view's host. */
  canvas: HTMLCanvasElement
  /** Moves the component's springs by `dt` seconds, or to their ends when `still`. Returns whether they still move. */
  step?(dt: number, still: boolean): boolean
  /** The glass to draw now, or nothing. With `refresh` its look and its size may have changed. */
  lens(refresh: boolean): LensModel | undefined
  drawn?(): void
  /** Called when the engine can't draw any more. */
  lost?(): void
  /** The look or the size has changed. */
  dirty: boolean
  /** What lies behind has changed. */
  repaint: boolean
  isVisible: boolean
  /** Lights up where it is pressed. */
  isPressable?: boolean
}

/** Called in every frame. Returns whether it wants the next one. */
export type Driver = (dt: number) => boolean

export interface GlassEngine {
  add(view: GlassView): Release
  /** Asks for a frame. */
  wake(): void
  drive(driver: Driver): Release
  /** Lights a view briefly. */
  light(view: GlassView): void
}

const DISABLED = ':disabled, [data-disabled], [aria-disabled="true"]'
const LONGEST_FRAME_S = 1 / 30
const FIRST_FRAME_S = 1 / 60

interface Drawn {
  texture: WebGLTexture
  light: PressLight
  isPainted: boolean
}

function createEngine(doc: Document, onDead: () => void): GlassEngine | undefined {
  const renderer = createGlassRenderer(die)
  if (!renderer) return
  const { draw, createPicture, deletePicture } = renderer
  const views = new Map<GlassView, Drawn>()
  const drivers = new Set<Driver>()
  const motion = matchMedia('(prefers-reduced-motion: reduce)')
  let request = 0
  let lastFrame: number | undefined

  const hostOf = ({ canvas }: GlassView) => canvas.parentElement

  function show(view: GlassView, drawn: Drawn, isMoving: boolean) {
    const { dirty, canvas } = view
    const repaint = isMoving || dirty || view.repaint || !drawn.isPainted
    view.dirty = false
    view.repaint = false
    const lens = view.lens(dirty)
    canvas.hidden = !lens
    if (!lens) return
    const { left, top, width, height } = lens
    Object.assign(canvas.style, {
      left: `${left}px`,
      top: `${top}px`,
      width: `${width}px`,
      height: `${height}px`,
    })
    draw(canvas, lens, drawn.texture, repaint, drawn.light.glow(lens))
    drawn.isPainted = true
    view.drawn?.()
  }

  function frame(now: number) {
    request = 0
    const dt = lastFrame === undefined ? FIRST_FRAME_S : Math.min((now - lastFrame) / 1000, LONGEST_FRAME_S)
    lastFrame = now
    const still = motion.matches
    let isBusy = false
    for (const driver of [...drivers]) {
      if (driver(dt)) isBusy = true
      else drivers.delete(driver)
    }
    for (const [view, drawn] of [...views]) {
      const isMoving = view.step?.(dt, still) ?? false
      const isGlowing = drawn.light.step(dt, still)
      isBusy ||= isMoving || isGlowing
      if (view.isVisible && (isMoving || isGlowing || view.dirty || view.repaint)) show(view, drawn, isMoving)
    }
    if (isBusy) wake()
    // A frame that was asked for meanwhile follows at once.
    else if (!request) lastFrame = undefined
  }

  function wake() {
    request ||= requestAnimationFrame(frame)
  }

  /** The innermost enabled glass around an element that lights up when it is pressed. */
  function pressableAround(target: EventTarget | null): GlassView | undefined {
    if (!(target instanceof Node)) return
    let found: GlassView | undefined
    for (const view of views.keys()) {
      const host = hostOf(view)
      if (!view.isPressable || !host?.contains(target) || host.matches(DISABLED)) continue
      if (!found || hostOf(found)!.contains(host)) found = view
    }
    return found
  }

  function releaseLights() {
    for (const { light } of views.values()) light.release()
    wake()
  }

  function press(view: GlassView, event?: PointerEvent) {
    const { left, top, width, height } = hostOf(view)!.getBoundingClientRect()
    const offset = event
      ? { x: event.clientX - left - width / 2, y: event.clientY - top - height / 2 }
      : { x: 0, y: 0 }
    views.get(view)!.light.start(offset, true)
    wake()
  }

  const listening = releaseAll([
    on(
      doc,
      'pointerdown',
      (event) => {
        const view = event.button === 0 && pressableAround(event.target)
        if (view) press(view, event)
      },
      true,
    ),
    on(
      doc,
      'keydown',
      ({ key, repeat }) => {
        const view = [' ', 'Enter'].includes(key) && !repeat && pressableAround(doc.activeElement)
        if (view) press(view)
      },
      true,
    ),
    on(doc, 'pointerup', releaseLights, true),
    on(doc, 'pointercancel', releaseLights, true),
    on(doc, 'keyup', releaseLights, true),
  ])

  function die() {
    listening()
    cancelAnimationFrame(request)
    onDead()
    for (const view of views.keys()) {
      view.canvas.hidden = true
      view.lost?.()
    }
    views.clear()
    drivers.clear()
  }

  return {
    add(view) {
      const drawn = { texture: createPicture(), light: createPressLight(), isPainted: false }
      views.set(view, drawn)
      wake()
      return () => {
        if (views.delete(view)) deletePicture(drawn.texture)
      }
    },
    wake,
    drive(driver) {
      drivers.add(driver)
      wake()
      return () => void drivers.delete(driver)
    },
    light(view) {
      views.get(view)?.light.start({ x: 0, y: 0 })
      wake()
    },
  }
}

/** The engine of each page, or null where it can't be made. */
const engines = perDocument(() => ({ engine: undefined as GlassEngine | null | undefined }))

/** The page's glass engine, or nothing without WebGL 2. After the graphics card was reset, this makes a new one. */
export function getGlassEngine(): GlassEngine | undefined {
  const page = engines()
  if (page.engine === undefined)
    page.engine =
      createEngine(document, () => {
        page.engine = undefined
      }) ?? null
  return page.engine ?? undefined
}
