/*
 * Keeps the notices in a queue whose first entry is the line on show, and removes that entry when
 * its time is up. Each line carries its own remaining time.
 */
import { useCallback, useEffect, useState } from 'react'
import { showTourLines } from '../voice/tour-captions.ts'

const NOTICE_MS = 2000
const PER_CHARACTER_MS = 65

/**
 * A line of 20 characters gets 2000 + 1300 = 3300 ms.
 */
const noticeOf = (line: string) => ({ line, msLeft: NOTICE_MS + PER_CHARACTER_MS * line.length })

/**
 * Queues notices. A line's time runs only while the island is visible. Meanwhile a tour's line takes their
 * place.
 */
export function useNotices(visible: boolean) {
  const [notices, setNotices] = useState<ReturnType<typeof noticeOf>[]>([])
  const [current] = notices
  const [tourLine, setTourLine] = useState('')
  useEffect(() => showTourLines(window, setTourLine), [])

  const addNotice = useCallback((line: string) => setNotices((others) => [...others, noticeOf(line)]), [])

  useEffect(() => {
    const { onNotice, takeNotices } = window.jarnIsland
    const stop = onNotice(addNotice)
    // The fetched lines go in front of any that arrived while the promise was pending.
    void takeNotices().then((lines) => setNotices((others) => [...lines.map(noticeOf), ...others]))
    return stop
  }, [addNotice])

  useEffect(() => {
    if (!current || !visible || tourLine) return
    const since = performance.now()
    const timer = setTimeout(() => setNotices(([, ...others]) => others), current.msLeft)
    return () => {
      clearTimeout(timer)
      // The time already used is subtracted on the object itself, so a pause causes no render and
      // the next timer runs only for the rest.
      current.msLeft -= performance.now() - since
    }
  }, [current, visible, tourLine])

  return { notice: tourLine || current?.line, addNotice }
}
