/*
 * Shows either the details of one session or task or the list of everything that runs. The
 * sessions are split first: those Jarn hosts are shown through their tasks, the others as rows of
 * their own. An open id is then looked up among the sessions and otherwise taken for a task,
 * unless it is a crew's id, which leads to the list. All hooks run before the first return,
 * because React needs them in the same order at each drawing.
 */
import { crewIdOf } from '../../../shared/crews/crew-task.ts'
import { CrewList } from '../crews/crew-list.tsx'
import { crewRowsModel } from '../crews/crew-model.ts'
import { useCrews } from '../crews/use-crews.ts'
import { SetupRunList } from '../results/setup-run-list.tsx'
import { LiveTasks, liveTasks } from '../tasks/list/live-tasks.tsx'
import { BackgroundTaskHistory } from '../tasks/list/task-history.tsx'
import { taskOfAgent } from '../tasks/model/hosted-agents.ts'
import { BackgroundTaskDetails } from '../tasks/task-page.tsx'
import { useRedrawAt } from '../tasks/use-redraw-at.ts'
import styles from './activity.module.css'
import { LiveSimulatorRow, useLiveSimulators } from './live-simulators.tsx'
import { AgentGroupRow, DevServerRow, RunningToolRow } from './rows.tsx'
import { SessionScreen } from './session-screen.tsx'
import { foldRunningTools, projectLabels } from './sessions.ts'
import { BackgroundTerminalLauncher } from './terminal-launcher.tsx'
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
  // Tools that belong to a session are drawn in its row, and only the rest get rows of their own.
  const { tools, hosted } = foldRunningTools(sessions, work.tools)
  const { tasks, loaded, error } = work.taskList
  const open = sessions.find(({ sessionId }) => sessionId === openId)
  // A hosted session isn't in the filtered list, so its id is looked up in the full one to find
  // the task that runs it.
  const hostedAgent = work.sessions.find(({ sessionId }) => sessionId === openId && !open)
  // The simulators are polled only while no id is open.
  const simulators = useLiveSimulators(!openId)
  // Tasks that the crew rows and cards cover are not in standalone, so they don't appear a second
  // time among the live tasks.
  const { rows, cards, standalone } = crewRowsModel(useCrews(), tasks)
  const taskList = { ...work.taskList, tasks: standalone }
  // These ids also keep the live tasks out of the history below.
  const live = liveTasks(taskList).map(({ id }) => id)
  // A task that leaves the live list joins the history at the same moment.
  useRedrawAt(taskList.justFinished.nextExpiry(Date.now()))

  // A crew has no page of its own.
  if (openId && !open && !crewIdOf(openId)) {
    return (
      <BackgroundTaskDetails
        taskId={(hostedAgent && taskOfAgent(hostedAgent, tasks)?.id) ?? openId}
        tasks={tasks}
        loaded={loaded}
        loadError={error}
        onBack={() => onOpen(undefined)}
      />
    )
  }
  if (open) {
    // The labels come from the same filtered sessions as the open one, so its id has an entry.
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
  const machineWork = sessions.length + tools.length + work.devServers.length + simulators.length
  // A setup run alone is enough to keep the empty note away. The launcher and the history don't
  // count as running work.
  const isQuiet = !work.setupRun && machineWork + rows.length + cards.length + live.length === 0
  return (
    <div className={styles.list}>
      {isQuiet && <p className={styles.empty}>Nothing is running right now.</p>}
      {work.setupRun && <SetupRunList run={work.setupRun} onOpenTask={onOpen} />}
      <CrewList rows={rows} cards={cards} onOpen={onOpen} />
      <LiveTasks list={taskList} onOpen={onOpen} />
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
      {simulators.map((simulator) => (
        <LiveSimulatorRow key={simulator.id} simulator={simulator} />
      ))}
      <BackgroundTerminalLauncher onOpen={onOpen} />
      <BackgroundTaskHistory
        tasks={tasks.filter(({ id }) => !live.includes(id))}
        loadError={error}
        onOpen={onOpen}
      />
    </div>
  )
}
