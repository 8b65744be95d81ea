import styles from './activity.module.css'
import { AgentGroupRow, DevServerRow, RunningToolRow } from './rows.tsx'
import { SessionScreen } from './session-screen.tsx'
import { foldRunningTools, projectLabels } from './sessions.ts'
import type { LiveWork } from './use-live-work.ts'

interface LivePageProps {
  work: LiveWork
  /** The session or background task to show in detail. */
  openId: string | undefined
  onOpen(id: string | undefined): void
  onToast(line: string): void
}

/** What runs on the machine right now. */
export function LivePage({ work, openId, onOpen, onToast }: LivePageProps) {
  const sessions = work.sessions.filter(({ hostedByJarn }) => !hostedByJarn)
  const labels = projectLabels(sessions)
  const { tools, hosted } = foldRunningTools(sessions, work.tools)
  const open = sessions.find(({ sessionId }) => sessionId === openId)

  if (open) {
    const label = labels.get(open.sessionId)!
    return (
      <SessionScreen
        key={openId}
        session={open}
        label={label}
        onBack={() => onOpen(undefined)}
        onToast={onToast}
      />
    )
  }
  if (sessions.length + tools.length + work.devServers.length === 0) {
    return <p className={styles.empty}>Nothing is running right now.</p>
  }
  return (
    <div className={styles.list}>
      {sessions.map((session) => (
        <AgentGroupRow
          key={session.sessionId}
          session={session}
          label={labels.get(session.sessionId)}
          hostedTools={hosted.get(session.sessionId)}
          onOpen={onOpen}
        />
      ))}
      {tools.map((tool) => (
        <RunningToolRow key={tool.id} tool={tool} />
      ))}
      {work.devServers.map((server) => (
        <DevServerRow key={server.url} server={server} />
      ))}
    </div>
  )
}
