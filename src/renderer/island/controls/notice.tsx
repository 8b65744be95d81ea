import { createContext, type MouseEvent, use } from 'react'
import styles from './notice.module.css'

/** The notice on show. Every view draws it, so it is seen in any mode. */
export const NoticeContext = createContext<string | undefined>(undefined)

/** Who presses the line types on in the field beside it, or begins there. */
function keepCursor(event: MouseEvent): void {
  event.preventDefault()
  // A strip has no field: Jarn may be typing into the user's app.
  const hasField = event.currentTarget.closest('.notch-view')?.querySelector('input, textarea')
  if (hasField) void window.jarnIsland.nudgeFocus(true)
}

export function NoticeLine() {
  const notice = use(NoticeContext)
  if (!notice) return null
  return (
    <p key={notice} role="status" className={styles.notice} onMouseDown={keepCursor}>
      {notice}
    </p>
  )
}
