import { type ComponentProps, type ReactNode, useLayoutEffect, useRef } from 'react'
import { withClass } from '../../kit/class-names.ts'
import { releaseAll } from '../../kit/kernel/events.ts'
import { PopoverContent } from '../../kit/popups/popover.tsx'
import { type GlassView, getGlassEngine } from '../engine/engine.ts'
import type { LensModel, Shape } from '../engine/lens.ts'
import { paintPage } from '../painter/draw-dom.ts'
import { GlassStyles } from '../surfaces/glass-styles.tsx'
import { CLEAR_GLASS, toneOf } from '../surfaces/materials.ts'
import { watchHost } from '../surfaces/watch-host.ts'
import styles from './glass-popover.module.css'
import { createPopupMotion } from './popup-motion.ts'

/** The room around the glass for its shadow and for a swing beyond its size. */
const PAD = 40
const OPTICS = { rim: 18, refract: 26, gather: 0.05, cover: 0.8, shadowBlur: 26, shadowOffset: 10 }
const BLUR = 14

const radiusOf = (element: Element) => Number.parseFloat(getComputedStyle(element).borderTopLeftRadius) || 0

/** An element's box in the coordinates of the panel. It leaves out how far the element is swollen. */
function shapeOf(element: HTMLElement, panel: DOMRect): Shape {
  const { left, top, width, height } = element.getBoundingClientRect()
  return {
    x: left + width / 2 - panel.left,
    y: top + height / 2 - panel.top,
    hx: element.offsetWidth / 2,
    hy: element.offsetHeight / 2,
    radius: Math.min(radiusOf(element), element.offsetHeight / 2),
  }
}

/** Lets a panel's glass grow out of its trigger and go back into it. Without an engine the panel has a look of its own. */
function attachGlass(canvas: HTMLCanvasElement, panel: HTMLElement, list: HTMLElement) {
  const engine = getGlassEngine()
  const trigger = document.querySelector<HTMLElement>(`[aria-controls="${panel.id}"]`)
  if (!engine || !trigger) {
    panel.dataset.glassOff = ''
    return
  }
  const motion = createPopupMotion()
  const isOpen = () => !panel.hasAttribute('data-ending-style')

  function lens(): LensModel {
    const box = panel.getBoundingClientRect()
    const [from, to] = [shapeOf(trigger!, box), shapeOf(panel, box)]
    const left = Math.min(from.x - from.hx, 0) - PAD
    const top = Math.min(from.y - from.hy, 0) - PAD
    const width = Math.max(from.x + from.hx, box.width) + PAD - left
    const height = Math.max(from.y + from.hy, box.height) + PAD - top
    const shape = motion.shape(from, to)
    const edges = [
      shape.y - shape.hy,
      box.width - shape.x - shape.hx,
      box.height - shape.y - shape.hy,
      shape.x - shape.hx,
    ]
    // The content shows only where there is glass already.
    list.style.clipPath = `inset(${edges.map((edge) => `${edge.toFixed(1)}px`).join(' ')} round ${shape.radius}px)`
    const tone = toneOf(panel)
    return {
      left,
      top,
      width,
      height,
      body: { ...shape, x: shape.x - left, y: shape.y - top },
      optics: { ...CLEAR_GLASS[tone], ...OPTICS },
      blur: BLUR,
      paint: (ctx, reach) =>
        paintPage(ctx, panel, { left: box.left + left, top: box.top + top, width, height }, reach, {
          onStale: view.refresh,
        }),
    }
  }

  function update() {
    view.dirty = true
    engine!.wake()
  }
  const view: GlassView & { refresh(): void } = {
    canvas,
    step(dt, still) {
      const isMoving = motion.step(isOpen(), dt, still)
      list.style.opacity = motion.content().toFixed(3)
      return isMoving
    },
    lens,
    lost() {
      panel.dataset.glassOff = ''
      list.removeAttribute('style')
      delete trigger.dataset.glassMorphing
    },
    dirty: true,
    repaint: false,
    isVisible: true,
    refresh: update,
  }
  // The label of the trigger gives way to the glass that grows out of it.
  trigger.dataset.glassMorphing = ''
  const closing = new MutationObserver(engine.wake)
  closing.observe(panel, { attributeFilter: ['data-ending-style'] })
  return releaseAll([
    engine.add(view),
    watchHost(panel, update, () => {}),
    () => closing.disconnect(),
    () => delete trigger.dataset.glassMorphing,
  ])
}

function Surface({ children }: { children: ReactNode }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const panel = canvas.current!.parentElement!
    const release = attachGlass(canvas.current!, panel, list.current!)
    return () => {
      release?.()
      delete panel.dataset.glassOff
    }
  }, [])
  return (
    <>
      <GlassStyles />
      {/* biome-ignore lint/a11y/noAriaHiddenOnFocusable: a canvas doesn't take the focus */}
      <canvas ref={canvas} className={styles.layer} aria-hidden="true" hidden />
      <span className={styles.hold} aria-hidden="true" />
      <div ref={list} className={styles.list}>
        {children}
      </div>
    </>
  )
}

interface GlassPopoverContentProps extends Omit<ComponentProps<typeof PopoverContent>, 'children'> {
  children?: ReactNode
  /** Lays the panel over its trigger: centred, or with the edges in line. By default it stands beside it. */
  over?: 'center' | 'edge'
}

/** The panel of a `Popover`, made of glass that grows out of the trigger. */
export const GlassPopoverContent = ({ over, className, children, ...props }: GlassPopoverContentProps) => (
  <PopoverContent
    data-glass-popup=""
    data-glass-skip=""
    data-over={over}
    sideOffset={over ? 0 : undefined}
    className={withClass(styles.panel, className)}
    {...props}
  >
    <Surface>{children}</Surface>
  </PopoverContent>
)
