import { type ComponentProps, type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { withClass } from '../../kit/class-names.ts'
import { useNearest } from '../../kit/framework/use-primitive.tsx'
import { releaseAll } from '../../kit/kernel/events.ts'
import type { AnyPart } from '../../kit/kernel/part.ts'
import { sourceOf } from '../../kit/kernel/source.ts'
import { PopoverContent } from '../../kit/popups/popover.tsx'
import { popoverPrimitive } from '../../kit/popups/popover-primitive.ts'
import { ramp } from '../../motion/ramp.ts'
import { type GlassView, getGlassEngine } from '../engine/engine.ts'
import type { LensModel, Shape } from '../engine/lens.ts'
import { paintPage } from '../painter/draw-dom.ts'
import { GlassStyles } from '../surfaces/glass-styles.tsx'
import { CLEAR_GLASS, fillOf, toneOf } from '../surfaces/materials.ts'
import { watchHost } from '../surfaces/watch-host.ts'
import styles from './glass-popover.module.css'
import { createMenuMotion } from './menu-motion.ts'
import { between, createPopupMotion, type PopupMotion } from './popup-motion.ts'

/** The room around the glass for its shadow and for a swing beyond its size. */
const PAD = 40
const OPTICS = { rim: 18, refract: 26, gather: 0.05, cover: 0.8, shadowBlur: 26, shadowOffset: 10 }
const BLUR = 14
/** How much of the panel a colour covers that its trigger brings. */
const FILLED = 0.86

const ITEMS = '[role="option"], [role^="menuitem"], [data-glass-item]'
/** How far below its place an item appears. */
const ITEM_RISE_PX = 6

/** How the glass comes out of the trigger. */
const OPENINGS = {
  morph: () => createPopupMotion(),
  menu: createMenuMotion,
  list: () => createPopupMotion(true),
} satisfies Record<string, () => PopupMotion>

interface Growth {
  opening: keyof typeof OPENINGS
  matchWidth: boolean
  /** The panel lies over its trigger, which is invisible meanwhile. */
  coversTrigger: boolean
}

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

/** The part of a panel that the glass covers, as a clip of the panel's content, or nothing when it covers all of it. */
function clipOf(shape: Shape, panel: Shape): string {
  const x = panel.hx - shape.hx
  const y = panel.hy - shape.hy
  const [across, down] = [shape.x - panel.x, shape.y - panel.y]
  const edges = [y + down, x - across, y - down, x + across]
  if (edges.every((edge) => edge < 0.5)) return ''
  return `inset(${edges.map((edge) => `${edge.toFixed(1)}px`).join(' ')} round ${shape.radius.toFixed(1)}px)`
}

/** Lets a light in the glass shine on what lies on it. */
function litFilter(amount: number): string {
  if (amount < 0.02) return ''
  const bloom = `0 0 ${(8 * amount).toFixed(1)}px rgb(255 255 255 / ${(amount / 2).toFixed(3)})`
  return `brightness(${(1 + 0.4 * amount).toFixed(3)}) drop-shadow(${bloom})`
}

/** Lets the content go with the glass. `light` is the brightness of the light in it. */
function carry(list: HTMLElement, shape: Shape, panel: Shape, motion: PopupMotion, light: number) {
  const { blur, ride } = motion.content()
  const scale = ride === 'scale' ? Math.min(1, shape.hx / panel.hx, shape.hy / panel.hy) : 1
  const x = ride === 'scale' ? shape.x - panel.x : 0
  const y = ride === 'clip' ? 0 : shape.y - panel.y
  const isAtRest = scale > 0.999 && Math.hypot(x, y) < 0.1
  list.style.transform = isAtRest
    ? ''
    : `translate(${x.toFixed(2)}px, ${y.toFixed(2)}px) scale(${scale.toFixed(4)})`
  list.style.clipPath =
    ride === 'scale' ? '' : clipOf(ride === 'slide' ? { ...shape, y: panel.y } : shape, panel)
  list.style.filter = [litFilter(light), blur < 0.05 ? '' : `blur(${blur.toFixed(2)}px)`].join(' ').trim()
}

/** Lets the items of a list appear one after the other. */
function showItems(list: HTMLElement, motion: PopupMotion) {
  if (!motion.item) return
  for (const [i, el] of list.querySelectorAll<HTMLElement>(ITEMS).entries()) {
    const share = motion.item(i)
    el.style.opacity = share === 1 ? '' : share.toFixed(3)
    el.style.translate = share === 1 ? '' : `0 ${(ITEM_RISE_PX * (1 - share)).toFixed(1)}px`
  }
}

interface PanelParts {
  canvas: HTMLCanvasElement
  /** Its animation keeps a closing panel in the page. */
  hold: HTMLElement
  list: HTMLElement
}

/** Lets a panel's glass grow out of its trigger and go back into it. Without an engine the panel has a look of its own. */
function attachGlass(
  panel: HTMLElement,
  trigger: HTMLElement | undefined,
  { canvas, hold, list }: PanelParts,
  { opening, matchWidth, coversTrigger }: Growth,
) {
  const engine = getGlassEngine()
  if (matchWidth && trigger)
    Object.assign(panel.style, { width: `${trigger.offsetWidth}px`, maxWidth: 'none' })
  if (!engine || !trigger) {
    panel.dataset.glassOff = ''
    return
  }
  const motion = OPENINGS[opening]()
  const fill = fillOf(trigger)
  // The colours of the content follow the panel's own.
  if (fill) panel.style.colorScheme = fill.tone
  let wasOpen = false
  /** The glass goes back into the trigger by a motion, and not at once. */
  let isReturning = false
  /** The brightness of the light of a press in the last frame. */
  let light = 0

  function lens(): LensModel {
    const box = panel.getBoundingClientRect()
    const [from, to] = [shapeOf(trigger!, box), shapeOf(panel, box)]
    const left = Math.min(from.x - from.hx, 0) - PAD
    const top = Math.min(from.y - from.hy, 0) - PAD
    const width = Math.max(from.x + from.hx, box.width) + PAD - left
    const height = Math.max(from.y + from.hy, box.height) + PAD - top
    const shape = motion.shape(from, to)
    carry(list, shape, to, motion, light)
    light = 0
    const tone = toneOf(panel)
    /** How much of the way from the trigger's size to its own the panel has, while it opens or closes. */
    const grown = ramp(from.hy, to.hy, shape.hy)
    return {
      left,
      top,
      width,
      height,
      body: { ...shape, x: shape.x - left, y: shape.y - top },
      optics: { ...CLEAR_GLASS[tone], ...OPTICS, ...(fill && { tint: fill.color, cover: FILLED }) },
      blur: BLUR,
      // The light of the item that was chosen goes back into the trigger with the glass.
      carry(glow) {
        light = glow.amount
        return {
          ...glow,
          x: shape.x - left + ((glow.x - shape.x + left) * shape.hx) / to.hx,
          y: shape.y - top + ((glow.y - shape.y + top) * shape.hy) / to.hy,
          radius: between(2 * from.hy, glow.radius, grown),
        }
      },
      paint: (ctx, part) =>
        paintPage(ctx, panel, { left: box.left + left, top: box.top + top }, part, { onStale: view.refresh }),
    }
  }

  function update() {
    view.dirty = true
    engine!.wake()
  }
  const view: GlassView & { refresh(): void } = {
    canvas,
    step(dt, still) {
      const isOpen = !panel.hasAttribute('data-ending-style')
      // A key opens and closes it without a motion.
      const isByKey = isOpen !== wasOpen && sourceOf() === 'keyboard'
      wasOpen = isOpen
      if (isOpen || still || isByKey) isReturning = false
      else if (motion.glass() > 0.5) isReturning = true
      // A trigger that has left the page has no place for the glass to go back to.
      const isMoving = motion.step(isOpen, dt, still || isByKey || !trigger.isConnected)
      list.style.opacity = motion.content().opacity.toFixed(3)
      showItems(list, motion)
      canvas.style.opacity = motion.glass().toFixed(3)
      trigger.style.setProperty('--glass-label', (1 - motion.glass()).toFixed(3))
      if (motion.isHome()) for (const animation of hold.getAnimations()) animation.finish()
      return isMoving
    },
    lens,
    lost() {
      panel.dataset.glassOff = ''
      list.removeAttribute('style')
      giveBack()
    },
    dirty: true,
    repaint: false,
    isVisible: true,
    refresh: update,
  }
  function giveBack() {
    if (isReturning && coversTrigger) trigger!.dataset.glassLabel = 'in'
    delete trigger!.dataset.glassMorphing
    trigger!.style.removeProperty('--glass-label')
  }
  // A trigger that is covered gives way to the glass that grows out of it.
  if (coversTrigger) trigger.dataset.glassMorphing = ''
  delete trigger.dataset.glassLabel
  const closing = new MutationObserver(engine.wake)
  closing.observe(panel, { attributeFilter: ['data-ending-style'] })
  return releaseAll([
    engine.add(view),
    watchHost(panel, update, () => {}),
    () => closing.disconnect(),
    giveBack,
  ])
}

function Surface({ children, opening, matchWidth, coversTrigger }: { children: ReactNode } & Growth) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const hold = useRef<HTMLSpanElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const popover = useNearest(popoverPrimitive)
  const findTrigger = useEffectEvent(() => {
    const { instance, state } = popover!
    // A page that opens the popover itself names no trigger.
    const isActive = ({ slot, key }: AnyPart) => slot === 'trigger' && [null, key].includes(state.trigger)
    return [...instance.parts].find(isActive)?.el
  })
  useLayoutEffect(() => {
    const panel = canvas.current!.parentElement!
    const parts = { canvas: canvas.current!, hold: hold.current!, list: list.current! }
    const release = attachGlass(panel, findTrigger(), parts, { opening, matchWidth, coversTrigger })
    return () => {
      release?.()
      delete panel.dataset.glassOff
    }
  }, [opening, matchWidth, coversTrigger])
  return (
    <>
      <GlassStyles />
      {/* biome-ignore lint/a11y/noAriaHiddenOnFocusable: a canvas doesn't take the focus */}
      <canvas ref={canvas} className={styles.layer} aria-hidden="true" hidden />
      <span ref={hold} className={styles.hold} aria-hidden="true" />
      <div ref={list} className={styles.list}>
        {children}
      </div>
    </>
  )
}

interface GlassPopoverContentProps extends Omit<ComponentProps<typeof PopoverContent>, 'children'> {
  children?: ReactNode
  /** "menu" uncovers the items as the glass grows over them, "list" lets them appear one after the other. */
  opening?: Growth['opening']
  /** Makes the panel as wide as its trigger. */
  matchWidth?: boolean
}

/** The panel of a `Popover`, made of glass that grows out of the trigger. */
export const GlassPopoverContent = ({
  opening = 'morph',
  matchWidth = false,
  className,
  children,
  ...props
}: GlassPopoverContentProps) => (
  <PopoverContent
    data-glass-popup=""
    data-glass-skip=""
    className={withClass(styles.panel, className)}
    {...props}
  >
    <Surface opening={opening} matchWidth={matchWidth} coversTrigger={props.over !== undefined}>
      {children}
    </Surface>
  </PopoverContent>
)
