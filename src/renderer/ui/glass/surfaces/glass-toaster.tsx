import type { ComponentProps } from 'react'
import {
  Toast,
  ToastAction,
  ToastClose,
  ToastDescription,
  ToastTitle,
} from '../../kit/toasts/toast-parts.tsx'
import { ToastRegion } from '../../kit/toasts/toast-region.tsx'
import type { Toast as ToastRecord } from '../../kit/toasts/toaster.ts'
import { GlassStyles } from './glass-styles.tsx'
import styles from './glass-toaster.module.css'
import { TypeIcon } from './toast-icon.tsx'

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

/** Shows the toasts of a toaster on glass. */
export const GlassToaster = (region: Omit<ComponentProps<typeof ToastRegion>, 'children'>) => (
  <>
    <GlassStyles />
    <ToastRegion {...region}>
      {(toast) => (
        <Toast className={styles.toast}>
          <ToastContent toast={toast} />
        </Toast>
      )}
    </ToastRegion>
  </>
)
