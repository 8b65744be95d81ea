/*
 * Binds the popover primitive to React components. `Popover` makes one handle from its options and
 * shares it through `HandleScope`, so the trigger, content and close button inside it work on the
 * same popup. The other parts name a slot of the primitive in `usePart`, and those with a style of
 * their own merge it with the caller's class. Opening, closing and focus are left to the popup
 * behind the handle.
 */
import type { ReactNode } from 'react'
import { withClass } from '../class-names.ts'
import { Button, type ButtonProps } from '../controls/button.tsx'
import { useControllerEntry } from '../framework/connected.tsx'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { HandleScope, useNearest, usePrimitive } from '../framework/use-primitive.tsx'
import type { ValuesOf } from '../kernel/kinds.ts'
import { type ContentPlace, PlacedContent, PopupContainer } from './place-content.tsx'
import styles from './popover.module.css'
import { popoverPrimitive } from './popover-primitive.ts'
import type { PopupPlacement } from './popup-slots.ts'
import { PopupTrigger, type PopupTriggerProps } from './popup-trigger.tsx'

type Slots = typeof popoverPrimitive.slots

/** A panel beside the button that opens it. The page stays usable. */
export function Popover({
  container,
  children,
  ...options
}: ValuesOf<typeof popoverPrimitive.options> & ContentPlace & { children?: ReactNode }) {
  const handle = usePrimitive(popoverPrimitive, options)
  useControllerEntry(options.controller, handle)
  return (
    <HandleScope handle={handle}>
      {container ? <PopupContainer value={container}>{children}</PopupContainer> : children}
    </HandleScope>
  )
}

export const PopoverTrigger = (props: PopupTriggerProps) => (
  <PopupTrigger primitive={popoverPrimitive} {...props} />
)

/**
 * `placement` and `hasLabel` are left out because `PopoverContent` works them out itself; callers
 * give the placement as separate props such as `side` and `align`.
 */
type ContentProps = Omit<PartProps<Slots['content'], 'div'>, 'placement' | 'hasLabel'> &
  PopupPlacement &
  ContentPlace

export function PopoverContent({
  side,
  align,
  sideOffset,
  alignOffset,
  collisionPadding,
  arrowPadding,
  over,
  anchor,
  container,
  className,
  ...props
}: ContentProps) {
  // The slot takes one `placement` value, so the separate props are gathered here. `hasLabel`
  // makes the content go without `aria-labelledby`, which would otherwise win over the author's
  // `aria-label`.
  const content = usePart(popoverPrimitive, 'content', {
    ...props,
    placement: { side, align, sideOffset, alignOffset, collisionPadding, arrowPadding, over, anchor },
    hasLabel: 'aria-label' in props,
    className: withClass(styles.popover, className),
  })
  // `sheet` and `inline` stay in `props`, so they reach both the part and this wrapper, while
  // `container` goes to the wrapper alone.
  return (
    <PlacedContent container={container} sheet={props.sheet} inline={props.inline}>
      {content}
    </PlacedContent>
  )
}

/** Points from the content at the trigger. */
export const PopoverArrow = ({ className, ...props }: PartProps<Slots['arrow'], 'div'>) =>
  usePart(popoverPrimitive, 'arrow', { ...props, className: withClass(styles.arrow, className) })

export const PopoverTitle = ({ className, ...props }: PartProps<Slots['title'], 'h2'>) =>
  usePart(popoverPrimitive, 'title', { ...props, className: withClass(styles.title, className) }, 'h2')

export const PopoverDescription = ({ className, ...props }: PartProps<Slots['description'], 'p'>) =>
  usePart(
    popoverPrimitive,
    'description',
    { ...props, className: withClass(styles.description, className) },
    'p',
  )

export function PopoverClose(props: Omit<ButtonProps, 'onClick'>) {
  const popover = useNearest(popoverPrimitive)
  // `closePress` looks up the button around the event's target and reports its value, so a button
  // with the value "save" closes with the return value "save". Without a popover around it, the
  // click does nothing here. `props` is spread last, which is why its type has no `onClick`.
  return <Button onClick={({ nativeEvent }) => popover?.api.popup.closePress(nativeEvent)} {...props} />
}
