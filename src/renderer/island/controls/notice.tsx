import { createContext, use } from 'react'
import styles from './notice.module.css'

/** The one-line notice on show. Every view draws it, so it is seen in any mode. */
export const NoticeContext = createContext<string | undefined>(undefined)

export function NoticeLine() {
  const notice = use(NoticeContext)
  if (!notice) return null
  return (
    <p key={notice} role="status" className={styles.notice}>
      {notice}
    </p>
  )
}
