/*
 * Shows how many files a session has changed and keeps the number fresh by polling. Each answer
 * schedules the next ask, so asks for one session never overlap, and a failed one ends the polling
 * and hides the badge.
 */
import { useEffect, useState } from 'react'
import type { ProjectChangeCounts } from '../../../shared/coding/live-work.ts'
import text from '../controls/text.module.css'
import { joined } from '../visuals/labels.ts'

const POLL_MS = 5000

/** The badge of the files that a coding-agent session has changed. */
export function ProjectChanges({ sessionId }: { sessionId: string }) {
  const [counts, setCounts] = useState<ProjectChangeCounts>()

  useEffect(() => {
    let current = true
    let timer: number | undefined
    async function poll(): Promise<void> {
      const answer = await window.jarnIsland.getProjectChanges(sessionId).catch(() => undefined)
      // An answer that arrives after cleanup must not bring back old counts or start a timer that
      // nothing would clear.
      if (!current) return
      setCounts(answer)
      if (answer) timer = window.setTimeout(() => void poll(), POLL_MS)
    }
    void poll()
    return () => {
      current = false
      clearTimeout(timer)
      setCounts(undefined)
    }
  }, [sessionId])

  // With zero files the badge is hidden, but polling goes on.
  if (!counts?.files) return null
  const { files, additions, deletions, binaryFiles } = counts
  const noun = files === 1 ? 'file' : 'files'
  const tooltip = joined(
    `${files} tracked ${noun} changed`,
    `+${additions} −${deletions}`,
    binaryFiles > 0 && `${binaryFiles} binary`,
  )
  return (
    <span className={text.tag} title={tooltip}>
      {files} {noun}
    </span>
  )
}
