import { expect, test } from 'vitest'
import {
  type DaemonSupervisorEvent,
  initialDaemonSupervisorState,
  reduceDaemonSupervisor,
} from './daemon-supervisor.ts'

const exit = (instanceGenId: number) => ({ type: 'child_exit', instanceGenId }) as const

/** Each event with its expected effects. */
test.each<[string, [DaemonSupervisorEvent, string][]]>([
  [
    'a helper that never gets ready is given up, until somebody asks for it',
    [
      [{ type: 'start' }, 'starting spawn'],
      [{ type: 'start' }, 'starting'],
      [exit(1), 'stopped schedule_restart'],
      [{ type: 'start' }, 'starting spawn'],
      [exit(1), 'starting'],
      [exit(2), 'parked parked'],
      [{ type: 'start' }, 'parked'],
      [{ type: 'start', manualUnpark: true }, 'starting spawn'],
      [exit(3), 'stopped schedule_restart'],
    ],
  ],
  [
    'a helper that was ready may be started again',
    [
      [{ type: 'start' }, 'starting spawn'],
      [exit(1), 'stopped schedule_restart'],
      [{ type: 'start' }, 'starting spawn'],
      [{ type: 'ready', instanceGenId: 1 }, 'starting'],
      [{ type: 'ready', instanceGenId: 2 }, 'ready'],
      [exit(2), 'stopped schedule_restart'],
      [{ type: 'start' }, 'starting spawn'],
      [exit(3), 'stopped schedule_restart'],
      [{ type: 'start' }, 'starting spawn'],
      [{ type: 'stop' }, 'stopped kill_child'],
      [exit(4), 'stopped'],
    ],
  ],
  [
    'requests go one at a time, also over a restart',
    [
      [{ type: 'enqueue', id: 'a' }, 'stopped'],
      [{ type: 'enqueue', id: 'b' }, 'stopped'],
      [{ type: 'enqueue', id: 'c' }, 'stopped'],
      [{ type: 'start' }, 'starting spawn'],
      [{ type: 'ready', instanceGenId: 1 }, 'ready dispatch:a'],
      [{ type: 'abort_queued', id: 'b' }, 'ready'],
      [{ type: 'request_settled', id: 'b', instanceGenId: 1 }, 'ready'],
      [{ type: 'request_timeout', id: 'a', instanceGenId: 1 }, 'stopped kill_child'],
      [{ type: 'start' }, 'starting spawn'],
      [{ type: 'ready', instanceGenId: 2 }, 'ready dispatch:c'],
      [{ type: 'enqueue', id: 'd' }, 'ready'],
      [{ type: 'request_settled', id: 'c', instanceGenId: 2 }, 'ready dispatch:d'],
    ],
  ],
])('%s', (_case, steps) => {
  let supervisor = initialDaemonSupervisorState
  const outcomes = steps.map(([event]) => {
    const { state, effects } = reduceDaemonSupervisor(supervisor, event, 2)
    supervisor = state
    const told = effects.map((effect) => ('id' in effect ? `${effect.type}:${effect.id}` : effect.type))
    return [event, [state.status, ...told].join(' ')]
  })
  expect(outcomes).toEqual(steps)
})
