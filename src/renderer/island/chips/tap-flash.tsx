/*
 * Remembers the last number whose flash ran out, so that the element is removed after its
 * animation and a newer number mounts a fresh one.
 */
import { useEffect, useState } from 'react'
import styles from './tap-flash.module.css'

const FLASH_MS = 380

/** Flashes over its positioned parent for each new non-zero `seq`. */
export function TapFlash({ seq = 0 }: { seq?: number }) {
  const [finishedSeq, setFinishedSeq] = useState(0)
  useEffect(() => {
    if (!seq) return
    const timer = setTimeout(() => setFinishedSeq(seq), FLASH_MS)
    // A newer `seq` within the 380 ms starts the wait over.
    return () => clearTimeout(timer)
  }, [seq])
  if (!seq || seq === finishedSeq) return null
  return <span key={seq} className={styles.flash} style={{ animationDuration: `${FLASH_MS}ms` }} />
}
