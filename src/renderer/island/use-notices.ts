import { useCallback, useEffect, useState } from 'react'

const NOTICE_MS = 2000
/** For a slow reader. */
const PER_CHARACTER_MS = 65

/** Gives the line to show now and the way to add one. Lines wait for each other, and for the island to be seen. */
export function useNotices({ onNotice, takeNotices }: Window['jarnIsland'], visible: boolean) {
  const [notices, setNotices] = useState<{ line: string }[]>([])
  const [current] = notices

  const addNotice = useCallback((line: string) => setNotices((others) => [...others, { line }]), [])

  useEffect(() => {
    const stop = onNotice(addNotice)
    takeNotices().then((lines) => setNotices((others) => [...lines.map((line) => ({ line })), ...others]))
    return stop
  }, [onNotice, takeNotices, addNotice])

  useEffect(() => {
    if (!current || !visible) return
    const ms = NOTICE_MS + PER_CHARACTER_MS * current.line.length
    const timer = setTimeout(() => setNotices(([, ...others]) => others), ms)
    return () => clearTimeout(timer)
  }, [current, visible])

  return { notice: current?.line, addNotice }
}
