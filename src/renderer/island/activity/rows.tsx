/*
 * Draws the activity rows for agent sessions, loose running tools and local dev servers. A session
 * row takes its texts from the helpers in `sessions.ts` and passes its first subagents to
 * `SubagentList`; a press anywhere on it hands the session id to `onOpen`. A tool row only shows
 * information. A dev server row keeps its own state: it loads the site's icon through
 * `window.jarnIsland` when it appears, and blocks its button while the server's page is being
 * opened.
 */
import { useEffect, useState } from 'react'
import {
  type AgentSession,
  codingAgentName,
  type LiveDevServer,
  type RunningTool,
} from '../../../shared/coding/live-work.ts'
import { GlobeIcon } from '../../shared/icons/line-icons.tsx'
import { Picture } from '../../shared/icons/picture.tsx'
import { BareButton } from '../../ui/kit/controls/button.tsx'
import { StatusDot } from '../chips/status-chips.tsx'
import text from '../controls/text.module.css'
import { ProjectChanges } from '../results/project-changes.tsx'
import { ToolTile } from '../tiles/tool-tile.tsx'
import { joined } from '../visuals/labels.ts'
import styles from './activity.module.css'
import { attentionStateOf } from './attention.ts'
import { relativeTime, sessionActivityLine, sessionHostLine, sessionRowTitle } from './sessions.ts'
import { SubagentList, subagentItem } from './subagent-list.tsx'

/**
 * Subagents past this count fold into one button: with 5 subagents, three are listed and the
 * button reads "+2 more".
 */
const SHOWN_SUBAGENTS = 3

interface AgentGroupRowProps {
  session: AgentSession
  /** Tells projects of the same name apart. */
  label?: string
  /**
   * These tools get no rows of their own here. They only feed the small host line and its Node.js
   * tile.
   */
  hostedTools?: RunningTool[]
  onOpen(sessionId: string): void
}

/**
 * The subagent list and the "more" button stand beside the main button, not inside it, because
 * HTML does not allow a button within a button. Both buttons run the same `open`.
 */
export function AgentGroupRow({
  session,
  label = session.projectName,
  hostedTools = [],
  onOpen,
}: AgentGroupRowProps) {
  const { sessionId, subagents, lastUserAsk, updatedAt } = session
  // The title falls back to `label` when the session has none, so the tooltip adds the label only
  // where the two differ and does not say it twice.
  const title = sessionRowTitle(session, label)
  const hostLine = sessionHostLine(session, label, hostedTools)
  // The pattern must match the whole command in any letter case: "node" and "NodeJS" show the
  // tile, "node server.js" does not.
  const runsNode = hostedTools.some(({ command }) => /^node(?:js)?$/i.test(command))
  const open = () => onOpen(sessionId)
  return (
    <div>
      <BareButton
        className={styles.row}
        title={joined(title, label !== title && label, lastUserAsk)}
        onClick={open}
      >
        <ToolTile label={codingAgentName(session)} size={28} />
        <span className={styles.lines}>
          <strong className={text.oneLine}>{title}</strong>
          <span className={text.oneLine}>{sessionActivityLine(session)}</span>
          {hostLine && (
            <small>
              {runsNode && <ToolTile label="Node.js" size={13} />}
              <span className={text.oneLine}>{hostLine}</span>
            </small>
          )}
        </span>
        <small>
          <ProjectChanges sessionId={sessionId} />
          {relativeTime(updatedAt)}
          <StatusDot state={attentionStateOf(session)} />
        </small>
      </BareButton>
      {subagents.length > 0 && (
        <SubagentList
          className={styles.nested}
          agents={subagents.slice(0, SHOWN_SUBAGENTS).map(subagentItem)}
        />
      )}
      {subagents.length > SHOWN_SUBAGENTS && (
        <BareButton className={styles.more} title="See all subagents in the session detail" onClick={open}>
          +{subagents.length - SHOWN_SUBAGENTS} more
        </BareButton>
      )}
    </div>
  )
}

/**
 * This is a plain block and not a button, since there is nothing to open. Without a project name
 * the command moves up to the heading and the second line is left out, so the command is not shown
 * twice.
 */
export function RunningToolRow({
  tool: { projectPath, projectName, command, hostApp },
}: {
  tool: RunningTool
}) {
  return (
    <div className={styles.row} title={joined(projectPath, command, hostApp)}>
      <ToolTile label={command} size={28} />
      <span className={styles.lines}>
        <strong className={text.oneLine}>{projectName || command}</strong>
        {projectName && <span className={text.oneLine}>{command}</span>}
      </span>
      <small>{hostApp || 'Command line'}</small>
    </div>
  )
}

export const devServerLabel = ({ projectName, url }: LiveDevServer) =>
  projectName || `localhost:${URL.parse(url)?.port ?? ''}`

/**
 * Resolves even when the call fails, so a caller can clear its busy state in a plain `then`.
 * `DevServerRow` relies on this to make its button usable again.
 */
export async function openDevServer(url: string): Promise<void> {
  try {
    await window.jarnIsland.openDevServer(url)
  } catch {
    // The row stays as it is, and the user can try again.
  }
}

export function DevServerRow({ server }: { server: LiveDevServer }) {
  const { url } = server
  const label = devServerLabel(server)
  const [opening, setOpening] = useState(false)
  // The icon is stored with the address it was loaded for. After `url` changes, the old icon no
  // longer matches and the globe shows until the new one arrives.
  const [icon, setIcon] = useState<{ url: string; src: string | null }>()

  useEffect(() => {
    // The cleanup turns this off when the address changes or the row goes away, so a late answer
    // for an earlier address cannot replace the newer icon. A failed lookup is ignored and leaves
    // the globe.
    let current = true
    window.jarnIsland.getLiveSiteIcon(url).then(
      (src) => current && setIcon({ url, src }),
      () => {},
    )
    return () => {
      current = false
    }
  }, [url])

  function open(): void {
    setOpening(true)
    void openDevServer(url).then(() => setOpening(false))
  }

  const action = opening ? 'Opening' : 'Open'
  const globe = <GlobeIcon width={24} height={24} strokeWidth={1.5} className={styles.globe} />
  return (
    <BareButton
      className={styles.row}
      aria-label={`${label} (Local Dev), ${action} ${url}`}
      title={`Open ${url}`}
      disabled={opening}
      onClick={open}
    >
      <Picture src={icon?.url === url ? icon.src : null} size={28} fallback={globe} />
      <span className={styles.lines}>
        <span className={text.oneLine}>
          <strong>{label}</strong> (Local Dev)
        </span>
      </span>
      <span className={text.tag}>{action}</span>
    </BareButton>
  )
}
