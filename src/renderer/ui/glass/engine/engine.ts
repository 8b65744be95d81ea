import type { Release } from '../../kit/kernel/events.ts'
import { perDocument } from '../../kit/kernel/per-document.ts'
import { findNeighbours, type Neighbour } from './cohesion.ts'
import type { LensModel } from './lens.ts'
import { DISABLED, lightPresses } from './light-presses.ts'
import { createPressLight, type Press, type PressLight } from './press-light.ts'
import { createGlassRenderer, type Picture } from './renderer.ts'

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
  /** Lights up where it is pressed, and flows into others of its kind that come near. */
  isPressable?: boolean
  /** Written by the engine: the hosts whose glass flows into this one, and doesn't lie behind it. */
  near?: readonly Element[]
}

/** Called in every frame. Returns whether it wants the next one. */
export type Driver = (dt: number) => boolean

export interface GlassEngine {
  add(view: GlassView): Release
  /** Asks for a frame. */
  wake(): void
  drive(driver: Driver): Release
  /** Lights a view in its middle, or at a point that is measured from there. The light fades by itself. */
  light(view: GlassView, options?: LightOptions): void
  /** Whether a light can still be seen in a view. */
  isLit(view: GlassView): boolean
}

interface LightOptions extends Pick<Press, 'size' | 'isChoice' | 'halo' | 'brief'> {
  point?: { x: number; y: number }
}

const LONGEST_FRAME_S = 1 / 30
const FIRST_FRAME_S = 1 / 60

interface Drawn {
  view: GlassView
  behind: Picture
  light: PressLight
  lens: LensModel | undefined
  near: Neighbour[]
}

const sameList = <T>(a: readonly T[], b: readonly T[]) =>
  a.length === b.length && a.every((each, i) => each === b[i])

/** Whether neighbours look different now. Their hosts are the same. */
const looksOf = (near: readonly Neighbour[]) =>
  JSON.stringify(near.map(({ shape, melt, optics, glow }) => [shape, melt, optics.tint, optics.cover, glow]))

function createEngine(doc: Document, onDead: () => void): GlassEngine | undefined {
  const renderer = createGlassRenderer(die)
  if (!renderer) return
  const { draw, createPicture, deletePicture } = renderer
  const views = new Map<GlassView, Drawn>()
  const drivers = new Set<Driver>()
  const motion = matchMedia('(prefers-reduced-motion: reduce)')
  let request = 0
  let lastFrame: number | undefined
  /** A piece of glass is gone that others may have flowed into. */
  let isRegrouping = false

  /** Takes the glass that a view shows now. Returns whether what lies behind it has to be painted again. */
  function takeLens(drawn: Drawn, isMoving: boolean): boolean {
    const { view } = drawn
    const { dirty } = view
    const isChanged = dirty || view.repaint
    view.dirty = false
    view.repaint = false
    drawn.lens = view.lens(dirty)
    view.canvas.hidden = !drawn.lens
    return isChanged || (isMoving && !drawn.lens?.origin)
  }

  /** Lets pieces of glass flow into each other. Adds those that look different for it to the ones that are drawn. */
  function flow(due: Map<Drawn, boolean>) {
    const pieces = [...views.values()].flatMap((drawn) => {
      const { view, lens, light } = drawn
      const host = view.canvas.parentElement!
      if (!view.isPressable || !view.isVisible || !lens || host.matches(DISABLED)) return []
      return [{ drawn, host, lens, glow: light.glow(lens) }]
    })
    for (const [i, near] of findNeighbours(pieces).entries()) {
      const { drawn } = pieces[i]!
      const hosts = near.map(({ host }) => host)
      const isRegrouped = !sameList(hosts, drawn.view.near ?? [])
      if (isRegrouped || looksOf(near) !== looksOf(drawn.near)) due.set(drawn, due.get(drawn) || isRegrouped)
      drawn.near = near
      drawn.view.near = hosts
    }
  }

  function show(drawn: Drawn, repaint: boolean) {
    const { view, lens, behind, light, near } = drawn
    if (!lens) return
    const { left, top, width, height } = lens
    Object.assign(view.canvas.style, {
      left: `${left}px`,
      top: `${top}px`,
      width: `${width}px`,
      height: `${height}px`,
    })
    draw(view.canvas, lens, behind, repaint, { glow: light.glow(lens), near })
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
    /** What is drawn in this frame, and whether what lies behind it is painted again. */
    const due = new Map<Drawn, boolean>()
    for (const drawn of [...views.values()]) {
      const { view, light } = drawn
      const isMoving = view.step?.(dt, still) ?? false
      const isGlowing = light.step(dt, still)
      isBusy ||= isMoving || isGlowing
      if (view.isVisible && (isMoving || isGlowing || view.dirty || view.repaint))
        due.set(drawn, takeLens(drawn, isMoving))
    }
    if (isRegrouping || [...due.keys()].some(({ view }) => view.isPressable)) flow(due)
    isRegrouping = false
    for (const [drawn, repaint] of due) show(drawn, repaint)
    if (isBusy) wake()
    // A frame that was asked for meanwhile follows at once.
    else if (!request) lastFrame = undefined
  }

  function wake() {
    request ||= requestAnimationFrame(frame)
  }

  const listening = lightPresses(doc, () => views.values(), wake)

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
      const behind = createPicture()
      const light = createPressLight()
      views.set(view, { view, behind, light, lens: undefined, near: [] })
      wake()
      return () => {
        if (!views.delete(view)) return
        deletePicture(behind)
        if (!view.isPressable) return
        isRegrouping = true
        wake()
      }
    },
    wake,
    drive(driver) {
      drivers.add(driver)
      wake()
      return () => void drivers.delete(driver)
    },
    light(view, { point = { x: 0, y: 0 }, ...press } = {}) {
      views.get(view)?.light.start(point, press)
      wake()
    },
    isLit: (view) => views.get(view)?.light.isLit() ?? false,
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
