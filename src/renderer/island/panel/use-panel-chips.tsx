/*
 * Decides what the resting panel shows from the mirrored island state, the sessions, the
 * background tasks and two subscriptions on the window's bridge, and returns it as one fragment.
 * The events only fill local state. Each render matches that state against the current sessions
 * and tasks, so the choice follows them without a further event. The away outcomes come last,
 * without those that another chip accounts for. The buttons either change the local state here or
 * act through patch, submitAsk and openLive.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { operationId } from '../../../shared/daily/operations.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { isOfAsk } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { attentionCallFor } from '../activity/attention.ts'
import { devServerLabel, openDevServer } from '../activity/rows.tsx'
import { answerFacts, answerTitle } from '../answer/answer-facts.ts'
import { AwayList, dismissOutcomes } from '../away/away-list.tsx'
import { useAwayOutcomes } from '../away/use-away-outcomes.ts'
import {
  AttentionChip,
  DevServerChip,
  LastAnswerChip,
  LingeringLineChip,
  NextActionChip,
  PausedChip,
} from '../chips/status-chips.tsx'
import { EndedTaskChip, TaskReceiptChip } from '../chips/task-receipt-chip.tsx'
import { PttHealthNotice, usePttHealth } from '../permission/ptt-health.tsx'
import { MeetingRows } from '../quick-tools/meeting-rows.tsx'
import { TimerLines } from '../quick-tools/timer-lines.tsx'

interface PanelChipsInputs {
  mirror: IslandState
  closedReply: IslandState | null
  sessions: AgentSession[]
  tasks: readonly BackgroundTask[]
  patch(change: IslandState): void
  submitAsk(ask: string): void
  /** Opens the page of a session or a background task. */
  openLive(id: string): void
}

/** The background tasks of the receipt's ask, once none of them runs. A failure stays on the receipt. */
function endedTasks({ taskReceipt }: IslandState, tasks: readonly BackgroundTask[]): BackgroundTask[] {
  // With no receipt, or a failed one, no task counts as ended, so a failure keeps its receipt chip
  // instead of giving way to task chips.
  if (!taskReceipt?.ok) return []
  const begun = tasks.filter((task) => !task.crew && isOfAsk(task, taskReceipt.askId))
  // It is all or nothing: with two tasks done and one queued the list is empty and the receipt
  // chip stays. When the third ends, the list holds all three and their chips take its place. Crew
  // tasks were filtered out before, so a running one does not hold this back.
  return begun.some(({ status }) => status === 'running' || status === 'queued') ? [] : begun
}

/** Returns the chips that the resting panel shows. Call it from the root, so that no event is missed. */
export function usePanelChips({
  mirror,
  closedReply,
  sessions,
  tasks,
  patch,
  submitAsk,
  openLive,
}: PanelChipsInputs) {
  const { paused, nextAction, taskReceipt, lingerEndsAt } = mirror
  const [callingIds, setCallingIds] = useState<string[]>([])
  // Holds one server, so a later event replaces the chip of an earlier one.
  const [readyServer, setReadyServer] = useState<{ url: string }>()
  const health = usePttHealth()
  const away = useAwayOutcomes()
  // These are the calls whose session still waits for input. The state itself may hold more, since
  // ids of sessions that went on are only dropped at the next event or when a call is ended.
  const waitingIds = callingIds.filter((id) =>
    sessions.some(({ sessionId, state }) => sessionId === id && state === 'awaiting_input'),
  )
  // An agent that has finished must not hide the question of another one.
  const addCalls = useEffectEvent((ids: string[]) => setCallingIds([...new Set([...waitingIds, ...ids])]))
  // Subscribes once. The effect event reads the waiting ids of the latest render, where a plain
  // closure would keep those of the first.
  useEffect(() => window.jarnIsland.onAttention((ids) => addCalls(ids)), [])
  useEffect(() => window.jarnIsland.onDevServerReady(setReadyServer), [])
  const call = attentionCallFor(callingIds, sessions)
  // The chip of the call already tells these.
  const called = away.filter((each) => call && each.operationId === operationId('delegated', call.sessionId))
  // Ends the shown call and keeps the others that wait: with a and b waiting and a shown, b
  // remains. The outcomes that the chip told are dismissed too, because without the call they
  // would no longer count as told and would turn up in the away list.
  function endCall(): void {
    setCallingIds(waitingIds.filter((id) => id !== call?.sessionId))
    if (called.length > 0) dismissOutcomes(called)
  }
  // The result of an ask without an answer is its receipt.
  const isReceipt = taskReceipt && closedReply?.answer?.startsWith(taskReceipt.text)
  const ended = endedTasks(mirror, tasks)
  // A closed reply that is the result of an ended task belongs to that task's chip, so it gets no
  // answer chip as well.
  const isResult = ended.some(({ id }) => id === closedReply?.backgroundResult?.id)
  // The ended tasks include those already dismissed. Their chips are gone, yet their outcomes stay
  // out of the away list.
  const told = [
    ...called,
    ...away.filter(({ operationId: of }) => ended.some(({ id }) => of === operationId('background', id))),
  ]

  return (
    <>
      <MeetingRows />
      <TimerLines />
      {paused && <PausedChip {...paused} />}
      {taskReceipt && ended.length === 0 && <TaskReceiptChip key={taskReceipt.askId} {...taskReceipt} />}
      {ended.map(
        (task) =>
          !task.dismissedAt && <EndedTaskChip key={task.id} task={task} onOpen={() => openLive(task.id)} />,
      )}
      {closedReply && !isReceipt && !isResult && (
        <LastAnswerChip
          title={answerTitle(closedReply, answerFacts(closedReply))}
          onOpen={() => patch(closedReply)}
        />
      )}
      {call && (
        <AttentionChip
          call={call}
          onOpen={() => {
            endCall()
            openLive(call.sessionId)
          }}
          onDismiss={endCall}
        />
      )}
      {nextAction && (
        <NextActionChip
          label={nextAction.label}
          onRun={() => {
            // The closure keeps the action of this render, so its ask can still be read after the
            // patch.
            patch({ nextAction: null })
            submitAsk(nextAction.ask)
          }}
          onDismiss={() => patch({ nextAction: null })}
        />
      )}
      {readyServer && (
        <DevServerChip
          label={devServerLabel(readyServer)}
          onOpen={() => {
            setReadyServer(undefined)
            void openDevServer(readyServer.url)
          }}
          onDismiss={() => setReadyServer(undefined)}
        />
      )}
      {lingerEndsAt && <LingeringLineChip endsAt={lingerEndsAt} />}
      <PttHealthNotice health={health} />
      <AwayList outcomes={away.filter((each) => !told.includes(each))} />
    </>
  )
}
