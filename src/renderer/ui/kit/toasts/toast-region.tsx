import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { withClass } from '../class-names.ts'
import type { PartProps } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { HandleScope, usePrimitive } from '../framework/use-primitive.tsx'
import type { ValuesOf } from '../kernel/kinds.ts'
import { splitProps } from '../kernel/kinds.ts'
import { type ToastItem, toastPrimitive } from './region-primitive.ts'
import { DataToast, ToastContext } from './toast-parts.tsx'
import type { Toast } from './toaster.ts'
import styles from './toasts.module.css'

type RegionProps = ValuesOf<typeof toastPrimitive.options> &
  Omit<PartProps<typeof toastPrimitive.slots.region, 'section'>, 'children'> & {
    /** Where the region is rendered. By default in place. */
    container?: Element | undefined
    /** Renders one toast. By default a `DataToast`. */
    children?(toast: Toast, item: ToastItem): ReactNode
  }

/** Shows the toasts of a toaster at an edge of the page. By default those that are posted to `toast`. */
export function ToastRegion({ container, children, className, ...props }: RegionProps) {
  const { named: options, rest } = splitProps(toastPrimitive.options, props)
  const handle = usePrimitive(toastPrimitive, options)
  const list = ({ items }: { items: ToastItem[] }) => (
    <ol className={styles.list}>
      {items.map((item) => (
        <ToastContext key={item.toast.id} value={item.toast}>
          {children ? children(item.toast, item) : <DataToast />}
        </ToastContext>
      ))}
    </ol>
  )
  const region = usePart(
    handle,
    'region',
    {
      'aria-label': 'Notifications',
      className: withClass(styles.region, className),
      ...rest,
      children: list,
    },
    'section',
  )
  return <HandleScope handle={handle}>{container ? createPortal(region, container) : region}</HandleScope>
}
