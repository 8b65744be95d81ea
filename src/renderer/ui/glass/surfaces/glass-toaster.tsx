import type { ComponentProps } from 'react'
import {
  Toast,
  ToastAction,
  ToastClose,
  ToastDescription,
  ToastTitle,
} from '../../kit/toasts/toast-parts.tsx'
import { ToastRegion } from '../../kit/toasts/toast-region.tsx'
import { type Toast as ToastRecord, toast } from '../../kit/toasts/toaster.ts'
import { GlassStyles } from './glass-styles.tsx'
import styles from './glass-toaster.module.css'
import { TypeIcon } from './toast-icon.tsx'
import { useOneStand } from './use-one-stand.ts'

const ToastContent = ({ toast }: { toast: ToastRecord }) => (
  <>
    <TypeIcon type={toast.type} className={styles.icon} />
    <div className={styles.texts}>
      {toast.title && <ToastTitle />}
      {toast.description && <ToastDescription />}
    </div>
    {toast.action && <ToastAction />}
    {toast.dismissible !== false && <ToastClose />}
  </>
)

/** Shows the toasts of a toaster on glass. One that arrives closes those of other toasters elsewhere on the page. */
export function GlassToaster(region: Omit<ComponentProps<typeof ToastRegion>, 'children'>) {
  const { toaster = toast, side = 'bottom', align = 'end' } = region
  useOneStand(toaster, `${side} ${align}`)
  return (
    <>
      <GlassStyles />
      <ToastRegion {...region}>
        {(each) => (
          <Toast className={styles.toast}>
            <ToastContent toast={each} />
          </Toast>
        )}
      </ToastRegion>
    </>
  )
}
