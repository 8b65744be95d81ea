/*
 * Provides the React parts that make up a toast. Each part takes the toast's record from
 * `ToastContext` and the region's API from the nearest toast primitive, so callers pass no id. The
 * box and texts bind to the primitive's slots, while the two buttons go through the region's
 * `press`, which runs their handler and closes the toast. `DataToast` puts the parts together from
 * the record alone.
 */
import { CircleAlert, CircleCheck, Info, LoaderCircle, type LucideIcon, TriangleAlert, X } from 'lucide-react'
import { createContext, type ReactNode, use } from 'react'
import { withClass } from '../class-names.ts'
import { Button, type ButtonProps, IconButton } from '../controls/button.tsx'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { useNearest } from '../framework/use-primitive.tsx'
import { toastPrimitive } from './region-primitive.ts'
import type { Toast as ToastRecord, ToastType } from './toaster.ts'
import styles from './toasts.module.css'

/**
 * `ToastRegion` provides the record around each toast it renders. It is undefined elsewhere, which
 * `useToast` turns into an error.
 */
export const ToastContext = createContext<ToastRecord | undefined>(undefined)

function useToast(part: string) {
  const toast = use(ToastContext)
  const region = useNearest(toastPrimitive)
  if (!toast || !region) throw new Error(`${part} must be used inside a toast.`)
  return { toast, region: region.api }
}

type Slots = typeof toastPrimitive.slots

/** The box of a toast. */
export function Toast({
  children,
  className,
  ...props
}: Omit<PartProps<Slots['root'], 'li'>, 'toastId' | 'children'> & { children?: ReactNode }) {
  const { toast } = useToast('Toast')
  // The children get a wrapper below because `bindToast` measures the first child element, as the
  // toast's own height is set by the style sheet.
  const part = { toastId: toast.id, className: withClass(styles.toast, className), ...props }
  return usePart(
    toastPrimitive,
    'root',
    { ...part, children: <div className={styles.content}>{children}</div> },
    'li',
  )
}

export function ToastTitle({ className, ...props }: Omit<PartProps<Slots['title'], 'div'>, 'toastId'>) {
  const { toast } = useToast('ToastTitle')
  // The props are spread after this, so children passed to the part replace the record's title.
  const part = { toastId: toast.id, children: toast.title, className: withClass(styles.title, className) }
  return usePart(toastPrimitive, 'title', { ...part, ...props }, 'div')
}

export function ToastDescription({
  className,
  ...props
}: Omit<PartProps<Slots['description'], 'div'>, 'toastId'>) {
  const { toast } = useToast('ToastDescription')
  const part = {
    toastId: toast.id,
    children: toast.description,
    className: withClass(styles.description, className),
  }
  return usePart(toastPrimitive, 'description', { ...part, ...props }, 'div')
}

/**
 * `onClick` is left out because the button's click has to go through `press`. Use `onAction` to
 * replace the handler.
 */
interface ToastActionProps extends Omit<ButtonProps, 'onClick'> {
  /** By default what the toast's record says. */
  onAction?(): unknown
  /** False leaves the toast open when the action is done. */
  dismiss?: boolean
}

/** The button or link of a toast's action. */
export function ToastAction({ onAction, dismiss, ...props }: ToastActionProps) {
  const { toast, region } = useToast('ToastAction')
  // A record without an action gives undefined for all three, so the part also works with just
  // `onAction` and children. With an `href` the button is rendered as a link.
  const { label, href, onPress } = toast.action ?? {}
  return (
    <Button
      small
      render={href ? <a href={href}>{label}</a> : undefined}
      onClick={() => region.press(toast.id, onAction ?? onPress, dismiss)}
      {...props}
    >
      {props.children ?? label}
    </Button>
  )
}

export function ToastClose(props: Partial<ButtonProps>) {
  const { toast, region } = useToast('ToastClose')
  // The record's `cancel` can give the button another label and a handler that runs before the
  // toast closes. Without it the button is called "Dismiss" and just closes.
  const { label = 'Dismiss', onCancel } = toast.cancel ?? {}
  return (
    <IconButton small label={label} onClick={() => region.press(toast.id, onCancel)} {...props}>
      <X size={14} aria-hidden="true" />
    </IconButton>
  )
}

/**
 * The type requires an icon for each `ToastType`, so a new type does not compile until it has one
 * here.
 */
const ICONS: Record<ToastType, LucideIcon> = {
  success: CircleCheck,
  info: Info,
  warning: TriangleAlert,
  error: CircleAlert,
  loading: LoaderCircle,
}

/** The usual content of a toast, from its record. */
export function DataToast() {
  // A record without `dismissible` gets a close button; only an explicit false leaves it out, the
  // same rule as for swipes.
  const { toast } = useToast('DataToast')
  const Icon = ICONS[toast.type]
  return (
    <Toast>
      <Icon size={16} className={styles.icon} aria-hidden="true" />
      <div className={styles.texts}>
        {toast.title && <ToastTitle />}
        {toast.description && <ToastDescription />}
      </div>
      {toast.action && <ToastAction />}
      {toast.dismissible !== false && <ToastClose />}
    </Toast>
  )
}
