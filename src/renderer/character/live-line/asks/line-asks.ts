/*
 * Wires up the part of a line that turns speech, typed text and tool calls into tasks. One
 * history, one task state and one screen are shared by these routes, so a turn spent by one of
 * them cannot start a second task through another.
 */
import type { Line } from '../line.ts'
import type { AsksServices, LineAsks } from '../parts/asks.ts'
import { AskHistory } from './ask-history.ts'
import { recordExchange } from './exchanges.ts'
import { listenForHeardTurns } from './heard-turns.ts'
import { TaskState } from './task-state.ts'
import { createToolCalls } from './tool-calls.ts'
import { TurnScreen } from './turn-screen.ts'
import { TurnWaiters } from './turn-waiters.ts'
import { createTypedTurns } from './typed-turns.ts'

export function createLineAsks(line: Line, services: AsksServices): LineAsks {
  const { offers, recent, refuseSecret, questionOpen, concernsTasks } = services
  const { turns } = line
  const history = new AskHistory(line.goal)
  const task = new TaskState(line, offers, history)
  const waiters = new TurnWaiters(turns)
  const screen = new TurnScreen(line, { offers, questionOpen, concernsTasks, history, task })
  listenForHeardTurns(line, { refuseSecret, screen, history, task, waiters })

  return {
    ...createTypedTurns(line, { refuseSecret, screen, task }),
    ...createToolCalls(line, { recent, history, task, waiters }),
    // A getter keeps this live, whereas a plain property would freeze the value from creation.
    get taskActive() {
      return task.active
    },
    get userSpokeSinceLastTask() {
      return task.mayStartFrom(turns.commitSeq)
    },
    // Writing acts on the newest turn alone, the same turn that the getter asks about.
    set userSpokeSinceLastTask(spoke) {
      if (spoke) task.restoreTurn(turns.commitSeq)
      else task.spendTurn(turns.commitSeq)
    },
    setTaskActive: (active) => task.setActive(active),
    recordExchange: (exchange) => recordExchange(line, task, exchange),
    // Infinity lies above each turn number, so no tool call is left waiting for a transcript.
    dispose: () => waiters.wake(Number.POSITIVE_INFINITY),
  }
}
