import { useEffect, useEffectEvent, useRef } from 'react'
import { on, releaseAll } from '../../kit/kernel/events.ts'
import { type GlassView, getGlassEngine } from '../engine/engine.ts'
import type { LensModel, Optics } from '../engine/lens.ts'
import { paintPage } from '../painter/draw-dom.ts'
import type { BackdropImage } from './backdrop-image.ts'
import { createDroplet } from './droplet.ts'
import styles from './glass-layer.module.css'
import { GlassStyles } from './glass-styles.tsx'
import { createHostMotion } from './host-motion.ts'
import { CLEAR_GLASS, fillOf, type Tone, toneOf } from './materials.ts'
import { MEASURE_EVENT } from './use-follow.ts'
import { watchHost, watchPage } from './watch-host.ts'

/** The room around a host for the shadow. */
const PAD = 16

type Droplet = ReturnType<typeof createDroplet>

interface GlassLayerProps {
  /** The frost, in CSS pixels. */
  blur?: number | undefined
  /** How much the glass is tinted, from 0 to 1. */
  tint?: number | undefined
  /** Lets the host swell and light up under the pointer. */
  isPressable?: boolean
  /** Lets the host follow a pointer that holds it, as on a rubber band. */
  canPull?: boolean
  /** A pressable host swells briefly when this changes, such as its label. */
  greeting?: string | undefined
  /** The host and its surroundings light up briefly when this changes, such as for a result that has arrived. */
  flash?: string | number | undefined
  /** A drop of glass beside the host's end. It comes out of the host for "apart", and goes back in for "home". */
  droplet?: 'home' | 'apart' | undefined
  /** What lies behind moves all the time, such as a video, and is painted in every frame. */
  isLive?: boolean
  /** Finds the nearest element around the host that holds what lies behind it. By default that is the page. */
  backdrop?: string | undefined
  /** Finds elements that don't lie behind the host. */
  except?: string | undefined
  /** What differs from clear glass. */
  optics?: Partial<Record<Tone, Partial<Optics>>> | undefined
  /** What lies behind, in place of the page: a picture, or null while a transparent window still waits for one. */
  backdropImage?: BackdropImage | null | undefined
}

/**
 * Gives the element that it is placed in, which carries `data-glass-host`, a surface of glass. The element keeps its own
 * look until the glass is drawn, and where it can't be.
 */
export function GlassLayer({
  blur = 3,
  tint,
  isPressable = false,
  canPull = false,
  greeting,
  flash,
  droplet,
  isLive = false,
  backdrop,
  except,
  optics,
  backdropImage,
}: GlassLayerProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  const refresh = useRef<() => void>(undefined)
  const greet = useRef<() => void>(undefined)
  const greeted = useRef(greeting)
  const light = useRef<() => void>(undefined)
  const flashed = useRef(flash)
  const showsPage = backdropImage === undefined

  const dropletIsOut = useEffectEvent(() => droplet === 'apart')
  const moves = useEffectEvent(() => isLive)

  const lensOf = useEffectEvent(
    (host: HTMLElement, view: GlassView, drop: Droplet): LensModel | undefined => {
      if (backdropImage === null) return
      const { offsetWidth, offsetHeight } = host
      const tone = toneOf(host)
      const fill = fillOf(host)
      const look = {
        ...CLEAR_GLASS[tone],
        ...optics?.[tone],
        ...(fill && { tint: fill.color, cover: 1 }),
      }
      const { direction, borderTopLeftRadius } = getComputedStyle(host)
      const isRtl = direction === 'rtl'
      const room = drop.room()
      /** What the canvas covers to the left of the host. */
      const before = PAD + (isRtl ? room : 0)
      const [width, height] = [offsetWidth + 2 * PAD + room, offsetHeight + 2 * PAD]
      const body = {
        x: before + offsetWidth / 2,
        y: height / 2,
        hx: offsetWidth / 2,
        hy: offsetHeight / 2,
        radius: Number.parseFloat(borderTopLeftRadius) || 0,
      }
      // The host may be swollen. Its middle stays in place.
      const box = host.getBoundingClientRect()
      const origin = {
        left: box.left + (box.width - offsetWidth) / 2 - before,
        top: box.top + (box.height - height) / 2,
      }
      return {
        left: -before - host.clientLeft,
        top: -PAD - host.clientTop,
        width,
        height,
        body,
        ...drop.beside(body, isRtl),
        optics: { ...look, cover: tint ?? look.cover },
        blur,
        ...(!isLive && { origin }),
        paint(ctx, part) {
          if (backdropImage) {
            const { image, x, y } = backdropImage
            ctx.drawImage(image, x - origin.left, y - origin.top, backdropImage.width, backdropImage.height)
          } else {
            paintPage(ctx, host, origin, part, {
              onStale: refresh.current,
              beside: view.near,
              root: backdrop ? host.closest(backdrop) : null,
              except,
            })
          }
        },
      }
    },
  )

  useEffect(() => {
    const canvas = canvasRef.current!
    const host = canvas.parentElement!
    const engine = getGlassEngine()
    if (!engine) return
    const motion = isPressable ? createHostMotion(host, engine.wake, canPull) : undefined
    const drop = createDroplet(host)
    let wasApart = dropletIsOut()
    let mustNod = false
    const setReady = (isReady: boolean) => host.toggleAttribute('data-glass-ready', isReady)
    const view: GlassView = {
      canvas,
      step(dt, still) {
        const isApart = dropletIsOut()
        mustNod ||= isApart !== wasApart
        wasApart = isApart
        // The host nods as the droplet leaves, and when it has swallowed it again.
        if (mustNod && (isApart || drop.isNearlyHome())) {
          mustNod = false
          motion?.nod()
        }
        const isDropping = drop.step(isApart && !motion?.isPressed(), dt, still)
        const isMoving = motion?.step(dt, still) ?? false
        return isDropping || isMoving || (moves() && view.isVisible)
      },
      lens() {
        const lens = lensOf(host, view, drop)
        if (!lens) setReady(false)
        return lens
      },
      drawn: () => setReady(true),
      lost() {
        motion?.stop()
        drop.clear()
        setReady(false)
      },
      dirty: true,
      repaint: false,
      isVisible: true,
      isPressable,
    }
    const update = () => {
      view.dirty = true
      engine.wake()
    }
    const repaint = () => {
      view.repaint = true
      engine.wake()
    }
    refresh.current = update
    greet.current = motion?.greet
    light.current = () => engine.light(view, { halo: true })
    const release = releaseAll([
      engine.add(view),
      motion?.stop,
      drop.clear,
      on(host as EventTarget, MEASURE_EVENT, update),
      watchHost(host, update, (isVisible) => {
        view.isVisible = isVisible
        if (isVisible) update()
      }),
      showsPage ? watchPage(host, update, repaint) : undefined,
    ])
    return () => {
      release()
      refresh.current = undefined
      greet.current = undefined
      light.current = undefined
      setReady(false)
    }
  }, [isPressable, canPull, showsPage])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the lens reads them
  useEffect(() => refresh.current?.(), [blur, tint, droplet, isLive, backdrop, except, optics, backdropImage])

  useEffect(() => {
    if (greeted.current !== greeting) greet.current?.()
    greeted.current = greeting
  }, [greeting])

  useEffect(() => {
    if (flashed.current !== flash) light.current?.()
    flashed.current = flash
  }, [flash])

  return (
    <>
      <GlassStyles />
      {/* biome-ignore lint/a11y/noAriaHiddenOnFocusable: a canvas doesn't take the focus */}
      <canvas ref={canvasRef} className={styles.layer} aria-hidden="true" hidden />
    </>
  )
}
