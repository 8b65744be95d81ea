/*
 * Draws a tile for each agent and one line of text below them. The line is a fixed label at rest,
 * and names the lead agent while the pointer is over the map or shortly after a change. Clicking a
 * tile hands its task id to the caller.
 */
import { useEffect, useRef, useState } from 'react'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import { StatusDot } from '../../chips/status-chips.tsx'
import text from '../../controls/text.module.css'
import type { StripColumn } from './columns.ts'
import styles from './minimap.module.css'

const STRIP_MINIMAP_EVENT_MS = 4000
const MINIMAP_LABEL = 'Agents at work'
const MINIMAP_OPEN_WORKER = 'Open its page'
const GLYPHS = { terminal: '>_', browser: 'www', steps: '...' }

/**
 * Only ids, tones and their order count as a change. A new title or activity line doesn't unfold
 * the map.
 */
const minimapSignature = (columns: readonly StripColumn[]) =>
  columns.map(({ taskId, tone }) => `${taskId}:${tone}`).join()

/** Whether an agent came, went or changed its state a moment ago. The first drawing is no change. */
function useRecentChange(signature: string): boolean {
  // A ref holds the last signature seen, so updating it causes no drawing of its own.
  const drawn = useRef(signature)
  const [changed, setChanged] = useState(false)
  useEffect(() => {
    if (drawn.current === signature) return
    drawn.current = signature
    setChanged(true)
    const timer = setTimeout(() => setChanged(false), STRIP_MINIMAP_EVENT_MS)
    // A further change within the 4 seconds clears the old timer, so the time counts from the
    // latest change.
    return () => clearTimeout(timer)
  }, [signature])
  return changed
}

interface AgentMinimapProps {
  columns: readonly StripColumn[]
  onOpenWorker(taskId: string): void
}

/** One small tile for each agent at work. Its size never changes. */
export function AgentMinimapView({ columns, onOpenWorker }: AgentMinimapProps) {
  const [hovered, setHovered] = useState(false)
  const changed = useRecentChange(minimapSignature(columns))
  const expanded = hovered || changed
  // An agent that waits for the user comes before one that works, and the first column stands in
  // when there is neither, as when all are paused.
  const lead =
    columns.find(({ tone }) => tone === 'waiting') ??
    columns.find(({ tone }) => tone === 'working') ??
    columns[0]
  // Without columns there is no lead and nothing is drawn. The return stands after the hooks,
  // which must run at each drawing.
  if (!lead) return null
  return (
    <nav
      className={styles.minimap}
      aria-label={MINIMAP_LABEL}
      data-expanded={expanded}
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
    >
      <div className={styles.tiles}>
        {columns.map(({ taskId, title, statusLabel, tone, kind }) => (
          <BareButton
            key={taskId}
            data-tone={tone}
            title={`${title}: ${statusLabel}. ${MINIMAP_OPEN_WORKER}`}
            aria-label={`${title}, ${statusLabel}`}
            onClick={() => onOpenWorker(taskId)}
          >
            <code>{GLYPHS[kind]}</code>
            <StatusDot state={tone} />
          </BareButton>
        ))}
      </div>
      <p className={text.oneLine}>
        {expanded ? `${lead.title}: ${lead.line || lead.statusLabel}` : MINIMAP_LABEL}
      </p>
    </nav>
  )
}
