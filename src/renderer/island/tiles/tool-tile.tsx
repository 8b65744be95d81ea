import { SquareTerminal } from 'lucide-react'
import { siClaude } from 'simple-icons'
import type { ToolHint } from '../../../shared/island/records.ts'
import { classNames } from '../../shared/class-names.ts'
import { useAppIcon } from '../../shared/icons/app-icon.ts'
import { useSiteFavicon } from '../../shared/icons/favicon.ts'
import { Picture } from '../../shared/icons/picture.tsx'
import styles from './tiles.module.css'
import { toolRefFor } from './tool-ref.ts'

const ClaudeCodeMark = () => (
  <svg viewBox="0 0 24 24" fill={`#${siClaude.hex}`} aria-hidden="true">
    <path d={siClaude.path} />
  </svg>
)

const CodexMark = () => <SquareTerminal strokeWidth={1.75} aria-hidden="true" />

/** The character's head. The character itself can sit in one place only. */
const JarnMark = () => (
  <svg viewBox="0 0 24 24" fill="none" stroke="currentColor" strokeWidth="1.75" aria-hidden="true">
    <rect x="3.5" y="7" width="17" height="13" rx="5" />
    <path d="M12 7V3.5M9 12.5v2M15 12.5v2" strokeLinecap="round" />
  </svg>
)

function agentMarkFor(label: string) {
  if (label === 'Jarn') return JarnMark
  if (/^claude(?: code)?$/i.test(label.trim())) return ClaudeCodeMark
  return /^codex(?: cli)?$/i.test(label.trim()) ? CodexMark : undefined
}

/** The icon of an app or a site; nothing while there is none. */
export function ToolLogo({ app, size = 16 }: { app: ToolHint; size?: number }) {
  const appIcon = useAppIcon(app.kind === 'app' ? app.name : undefined)
  const favicon = useSiteFavicon(app.kind === 'site' ? app.host : undefined)
  return <Picture src={favicon ?? appIcon} size={size} className={styles.logo} />
}

/** The mark of whatever a label names. Without one the square stays empty, so that rows line up. */
export function ToolTile({ label, size, className }: { label: string; size: number; className?: string }) {
  const AgentMark = agentMarkFor(label)
  const tool = AgentMark ? undefined : toolRefFor(label)
  return (
    <span
      className={classNames(styles.tile, AgentMark && styles.filled, className)}
      style={{ width: size, height: size }}
      aria-hidden="true"
    >
      {AgentMark ? <AgentMark /> : tool && <ToolLogo app={tool} size={size} />}
    </span>
  )
}
