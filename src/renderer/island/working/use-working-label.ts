import { useEffect, useState } from 'react'

const WORKING_LABEL_DELAY_MS = 1200

/** Whether a busy view may say that it works: at once when the action is known, otherwise after a delay. */
export function useWorkingLabel(
  busy: boolean,
  actionKnown: boolean,
  delayMs = WORKING_LABEL_DELAY_MS,
): boolean {
  const [late, setLate] = useState(false)
  useEffect(() => {
    if (!busy) return setLate(false)
    const timer = setTimeout(() => setLate(true), delayMs)
    return () => clearTimeout(timer)
  }, [busy, delayMs])
  return busy && (actionKnown || late)
}
