import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react'
import {
  Toast,
  ToastAction,
  ToastClose,
  ToastDescription,
  ToastTitle,
} from '../../kit/toasts/toast-parts.tsx'
import { ToastRegion } from '../../kit/toasts/toast-region.tsx'
import { type Toast as ToastRecord, toast } from '../../kit/toasts/toaster.ts'
import { gatherPage } from '../page-lean/gather-page.ts'
import { GlassStyles } from './glass-styles.tsx'
import styles from './glass-toaster.module.css'
import { TypeIcon } from './toast-icon.tsx'
import { useOneStand } from './use-one-stand.ts'

interface ToastContentProps {
  toast: ToastRecord
  /** By default that of the toast's type. Null shows none. */
  icon?: ReactNode
  /** Take the place of the title, the description and the action. */
  children?: ReactNode
}

/** What a toast shows on its glass. */
export const ToastContent = ({
  toast,
  icon = <TypeIcon type={toast.type} className={styles.icon} />,
  children,
}: ToastContentProps) => (
  <>
    {icon}
    {children ?? (
      <>
        <div className={styles.texts}>
          {toast.title && <ToastTitle />}
          {toast.description && <ToastDescription />}
        </div>
        {toast.action && <ToastAction />}
      </>
    )}
    {toast.dismissible !== false && <ToastClose />}
  </>
)

/** Draws the page in towards the toast around it, once. */
function Gather() {
  const mark = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    const toast = mark.current!.parentElement!
    const { left, top, width, height } = toast.getBoundingClientRect()
    return gatherPage({ x: left + width / 2, y: top + height / 2 }, toast)
  }, [])
  return <span ref={mark} hidden />
}

interface GlassToasterProps extends Omit<ComponentProps<typeof ToastRegion>, 'children'> {
  /** Draws the page in towards a toast that arrives. */
  gather?: boolean
  /** Renders what a toast shows. By default a `ToastContent`. */
  children?(toast: ToastRecord): ReactNode
}

/** Shows the toasts of a toaster on glass. One that arrives closes those of other toasters elsewhere on the page. */
export function GlassToaster({ gather = false, children, ...region }: GlassToasterProps) {
  const { toaster = toast, side = 'bottom', align = 'end' } = region
  useOneStand(toaster, `${side} ${align}`)
  return (
    <>
      <GlassStyles />
      <ToastRegion {...region}>
        {(each) => (
          <Toast className={styles.toast}>
            {gather && <Gather />}
            {children ? children(each) : <ToastContent toast={each} />}
          </Toast>
        )}
      </ToastRegion>
    </>
  )
}
