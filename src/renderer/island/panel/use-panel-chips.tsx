import { useEffect, useEffectEvent, useState } from 'react'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { operationId } from '../../../shared/daily/operations.ts'
import type { IslandState } from '../../../shared/island/state.ts'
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
import { TaskReceiptChip } from '../chips/task-receipt-chip.tsx'
import { PttHealthNotice, usePttHealth } from '../permission/ptt-health.tsx'
import { MeetingRows } from '../quick-tools/meeting-rows.tsx'
import { TimerLines } from '../quick-tools/timer-lines.tsx'

interface PanelChipsInputs {
  mirror: IslandState
  closedReply: IslandState | null
  sessions: AgentSession[]
  patch(change: IslandState): void
  submitAsk(ask: string): void
  openSession(sessionId: string): void
}

/** Returns the chips that the resting panel shows. Call it from the root, so that no event is missed. */
export function usePanelChips({
  mirror,
  closedReply,
  sessions,
  patch,
  submitAsk,
  openSession,
}: PanelChipsInputs) {
  const { paused, nextAction, taskReceipt, lingerEndsAt } = mirror
  const [callingIds, setCallingIds] = useState<string[]>([])
  const [readyServer, setReadyServer] = useState<{ url: string }>()
  const health = usePttHealth()
  const away = useAwayOutcomes()
  const waitingIds = callingIds.filter((id) =>
    sessions.some(({ sessionId, state }) => sessionId === id && state === 'awaiting_input'),
  )
  // An agent that has finished must not hide the question of another one.
  const addCalls = useEffectEvent((ids: string[]) => setCallingIds([...new Set([...waitingIds, ...ids])]))
  useEffect(() => window.jarnIsland.onAttention((ids) => addCalls(ids)), [])
  useEffect(() => window.jarnIsland.onDevServerReady(setReadyServer), [])
  const call = attentionCallFor(callingIds, sessions)
  // The chip of the call already tells these.
  const called = away.filter((each) => call && each.operationId === operationId('delegated', call.sessionId))
  function endCall(): void {
    setCallingIds(waitingIds.filter((id) => id !== call?.sessionId))
    if (called.length > 0) dismissOutcomes(called)
  }
  // The result of an ask without an answer is its receipt.
  const isReceipt = taskReceipt && closedReply?.answer?.startsWith(taskReceipt.text)

  return (
    <>
      <MeetingRows />
      <TimerLines />
      {paused && <PausedChip {...paused} />}
      {taskReceipt && <TaskReceiptChip key={taskReceipt.askId} {...taskReceipt} />}
      {closedReply && !isReceipt && (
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
            openSession(call.sessionId)
          }}
          onDismiss={endCall}
        />
      )}
      {nextAction && (
        <NextActionChip
          label={nextAction.label}
          onRun={() => {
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
      <AwayList outcomes={away.filter((each) => !called.includes(each))} />
    </>
  )
}
