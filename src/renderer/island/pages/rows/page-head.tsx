import { useEffect, useRef } from 'react'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import styles from './rows.module.css'

interface PageHeadProps {
  /** Left out where the page has a heading of its own. */
  title?: string
  /** The name of the page that the link returns to. */
  backTo: string
  onBack(): void
}

/**
 * The head of a page that takes another's place. It gets the focus, which was on a control of that page, unless a field of the
 * new page has it.
 */
export function PageHead({ title, backTo, onBack }: PageHeadProps) {
  const back = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (document.activeElement === document.body) back.current?.focus()
  }, [])
  return (
    <header className={styles.head}>
      <BareButton ref={back} className={styles.back} onClick={onBack}>
        ‹ {backTo}
      </BareButton>
      {title && <h1>{title}</h1>}
    </header>
  )
}
