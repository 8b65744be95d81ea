/** After this many consecutive failed starts, a helper is not started again. */
const CRASH_LOOP_LIMIT = 5

/**
 * The state machine of one persistent helper process: when it starts, when it is abandoned, and what it runs
 * next.
 */
export interface DaemonSupervisorState {
  readonly status: 'stopped' | 'starting' | 'ready' | 'parked'
  /** Incremented on each start, so that events of an earlier process are ignored. */
  readonly instanceGenId: number
  readonly inFlightId: string | null
  readonly queuedIds: readonly string[]
  /** Consecutive failures. */
  readonly failedStarts: number
}

export type DaemonSupervisorEvent =
  /** `manualUnpark` is an explicit request that gives a parked helper another chance. */
  | { type: 'start'; manualUnpark?: boolean }
  | { type: 'ready' | 'child_exit'; instanceGenId: number }
  | { type: 'stop' }
  | { type: 'enqueue' | 'abort_queued'; id: string }
  | { type: 'request_timeout' | 'request_settled'; id: string; instanceGenId: number }

type DaemonSupervisorEffect =
  /** Start a process now, under the state's new generation. */
  | { type: 'spawn' }
  | { type: 'kill_child' }
  | { type: 'parked'; reason: string }
  /** The process may be started again. */
  | { type: 'schedule_restart' }
  | { type: 'dispatch'; id: string; instanceGenId: number }

export const initialDaemonSupervisorState: DaemonSupervisorState = {
  status: 'stopped',
  instanceGenId: 0,
  inFlightId: null,
  queuedIds: [],
  failedStarts: 0,
}

/** Gives a ready process its next request, one at a time. */
function pumpReady(state: DaemonSupervisorState, effects: DaemonSupervisorEffect[]): DaemonSupervisorState {
  const [id, ...queuedIds] = state.queuedIds
  if (state.status !== 'ready' || state.inFlightId !== null || id === undefined) return state
  effects.push({ type: 'dispatch', id, instanceGenId: state.instanceGenId })
  return { ...state, inFlightId: id, queuedIds }
}

export function reduceDaemonSupervisor(
  state: DaemonSupervisorState,
  event: DaemonSupervisorEvent,
  crashLoopLimit = CRASH_LOOP_LIMIT,
): { state: DaemonSupervisorState; effects: DaemonSupervisorEffect[] } {
  const effects: DaemonSupervisorEffect[] = []
  const next = reduce(state, event, crashLoopLimit, effects)
  return { state: pumpReady(next, effects), effects }
}

function reduce(
  state: DaemonSupervisorState,
  event: DaemonSupervisorEvent,
  crashLoopLimit: number,
  effects: DaemonSupervisorEffect[],
): DaemonSupervisorState {
  const running = state.status === 'starting' || state.status === 'ready'
  const isCurrent = 'instanceGenId' in event && event.instanceGenId === state.instanceGenId
  const stopped = { ...state, status: 'stopped', inFlightId: null } as const
  switch (event.type) {
    case 'start': {
      const { manualUnpark = false } = event
      if (running || (state.status === 'parked' && !manualUnpark)) return state
      effects.push({ type: 'spawn' })
      const failedStarts = manualUnpark ? 0 : state.failedStarts
      return { ...state, status: 'starting', instanceGenId: state.instanceGenId + 1, failedStarts }
    }
    case 'ready':
      return isCurrent && state.status === 'starting' ? { ...state, status: 'ready', failedStarts: 0 } : state
    case 'child_exit': {
      if (!isCurrent || !running) return state
      const failedStarts = state.failedStarts + (state.status === 'starting' ? 1 : 0)
      if (failedStarts >= crashLoopLimit) {
        effects.push({ type: 'parked', reason: `${failedStarts} starts failed` })
        return { ...stopped, status: 'parked', failedStarts }
      }
      effects.push({ type: 'schedule_restart' })
      return { ...stopped, failedStarts }
    }
    case 'stop':
      if (running) effects.push({ type: 'kill_child' })
      return { ...stopped, failedStarts: 0 }
    case 'enqueue':
      return { ...state, queuedIds: [...state.queuedIds, event.id] }
    case 'abort_queued':
      return { ...state, queuedIds: state.queuedIds.filter((id) => id !== event.id) }
    case 'request_timeout':
      if (!isCurrent || event.id !== state.inFlightId) return state
      effects.push({ type: 'kill_child' })
      return stopped
    case 'request_settled':
      return isCurrent && event.id === state.inFlightId ? { ...state, inFlightId: null } : state
  }
}
