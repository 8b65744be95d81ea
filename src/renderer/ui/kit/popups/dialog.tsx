import type { ReactNode } from 'react'
import { withClass } from '../class-names.ts'
import { Button, type ButtonProps } from '../controls/button.tsx'
import { useControllerEntry } from '../framework/connected.tsx'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { HandleScope, useNearest, usePrimitive } from '../framework/use-primitive.tsx'
import type { ValuesOf } from '../kernel/kinds.ts'
import styles from './dialog.module.css'
import { dialogPrimitive } from './dialog-primitive.ts'
import { type ContentPlace, PlacedContent, PopupContainer } from './place-content.tsx'
import { PopupTrigger, type PopupTriggerProps } from './popup-trigger.tsx'

type Slots = typeof dialogPrimitive.slots

/** A pane in front of the page, which is out of reach until the dialog closes. */
export function Dialog({
  container,
  children,
  ...options
}: ValuesOf<typeof dialogPrimitive.options> & ContentPlace & { children?: ReactNode }) {
  const handle = usePrimitive(dialogPrimitive, options)
  useControllerEntry(options.controller, handle)
  return (
    <HandleScope handle={handle}>
      {container ? <PopupContainer value={container}>{children}</PopupContainer> : children}
    </HandleScope>
  )
}

export const DialogTrigger = (props: PopupTriggerProps) => (
  <PopupTrigger primitive={dialogPrimitive} {...props} />
)

type ContentProps = Omit<PartProps<Slots['content'], 'div'>, 'placement' | 'hasLabel'> & ContentPlace

export function DialogContent({ container, className, ...props }: ContentProps) {
  const content = usePart(dialogPrimitive, 'content', {
    ...props,
    hasLabel: 'aria-label' in props,
    className: withClass(styles.dialog, className),
  })
  return (
    <PlacedContent container={container} sheet={props.sheet} inline={props.inline}>
      {content}
    </PlacedContent>
  )
}

/** What lies between the page and the dialog, in place of the usual shade. It stands before the `DialogContent`. */
export const DialogBackdrop = ({ className, ...props }: PartProps<Slots['backdrop'], 'div'>) =>
  usePart(dialogPrimitive, 'backdrop', { ...props, className: withClass(styles.backdrop, className) })

export const DialogTitle = ({ className, ...props }: PartProps<Slots['title'], 'h2'>) =>
  usePart(dialogPrimitive, 'title', { ...props, className: withClass(styles.title, className) }, 'h2')

export const DialogDescription = ({ className, ...props }: PartProps<Slots['description'], 'p'>) =>
  usePart(
    dialogPrimitive,
    'description',
    { ...props, className: withClass(styles.description, className) },
    'p',
  )

/** The row of buttons at the end of a dialog. */
export const DialogFooter = ({ children }: { children?: ReactNode }) => (
  <div className={styles.footer}>{children}</div>
)

/** Closes the dialog. With an `action` it closes when that is done, and stays open if it fails. */
export function DialogClose({ action, ...props }: Omit<ButtonProps, 'onClick'> & { action?: () => unknown }) {
  const dialog = useNearest(dialogPrimitive)
  const press: ButtonProps['onClick'] = ({ nativeEvent }) => dialog?.api.closePress(nativeEvent, action)
  return usePart(dialogPrimitive, 'close', { render: <Button />, onClick: press, ...props }, 'button')
}
