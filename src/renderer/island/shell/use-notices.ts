import { useCallback, useEffect, useState } from 'react'
import { showTourLines } from '../voice/tour-captions.ts'

const NOTICE_MS = 2000
const PER_CHARACTER_MS = 65

/**
 * Queues notices. A line's time runs only while the island is visible. Meanwhile a tour's line takes their
 * place.
 */
export function useNotices(visible: boolean) {
  const [notices, setNotices] = useState<{ line: string }[]>([])
  const [current] = notices
  const [tourLine, setTourLine] = useState('')
  useEffect(() => showTourLines(window, setTourLine), [])

  const addNotice = useCallback((line: string) => setNotices((others) => [...others, { line }]), [])

  useEffect(() => {
    const { onNotice, takeNotices } = window.jarnIsland
    const stop = onNotice(addNotice)
    void takeNotices().then((lines) =>
      setNotices((others) => [...lines.map((line) => ({ line })), ...others]),
    )
    return stop
  }, [addNotice])

  useEffect(() => {
    if (!current || !visible || tourLine) return
    const ms = NOTICE_MS + PER_CHARACTER_MS * current.line.length
    const timer = setTimeout(() => setNotices(([, ...others]) => others), ms)
    return () => clearTimeout(timer)
  }, [current, visible, tourLine])

  return { notice: tourLine || current?.line, addNotice }
}
