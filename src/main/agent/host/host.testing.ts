import type { LoopEvent } from '../../../shared/loop/events.ts'
import type { LoopRequest } from '../../../shared/loop/request.ts'
import { createLoopBridgeMain } from '../loop/confirm/bridge.ts'
import { type ScriptedTurn, scriptedLoop } from '../loop/turn/loop.testing.ts'
import { Handles } from '../names/handles.ts'
import { bareSituation } from '../situation/bare-situation.ts'
import type { HostDeps } from './base/deps.ts'
import { createLoopHost } from './base/loop-host.ts'
import { wrapLoopHost } from './live/live-host.ts'

/**
 * One object can override parts of either layer, as it is spread last into both.
 */
type Options = Partial<HostDeps & Parameters<typeof wrapLoopHost>[1]>

/** The live host with the real bridge and turn loop. The planner answers all asks from one list. */
export function hostForTests(turns: ScriptedTurn[], options: Options = {}) {
  const events: LoopEvent[] = []
  /** The calls to the action log and to the input, in order. */
  const journal: string[] = []
  // `push` returns the new length, which is above 0, so the bridge is told that each event was
  // delivered.
  const bridge = createLoopBridgeMain({ send: (event) => events.push(event) > 0 })
  const { deps, requests, calls } = scriptedLoop(turns, { confirm: bridge.confirm })
  const base = createLoopHost({
    log: {
      keptAnswers: (answers) => [...answers],
      earlier: async () => [],
      // The entry is made one microtask after the call, so the journal shows whether the caller
      // waited for the sync.
      sync: () => Promise.resolve().then(() => void journal.push('synced')),
      append: ({ t }) => void journal.push(t),
    },
    bridge,
    handles: new Handles(),
    tasks: () => [],
    buildSituation: async ({ ask_id, said, via, places }, tools) => ({
      ...bareSituation(ask_id, { said, via }, tools, 'now'),
      places,
    }),
    cancelSynthInput: () => journal.push('input cancelled'),
    hooks: [],
    loop: deps,
    ...options,
  })
  const host = wrapLoopHost(base, {
    emit: bridge.emit,
    frontUrl: async () => undefined,
    strips: async () => [],
    devServerPlaces: () => [],
    withPointing: (request) => request,
    ...options,
  })
  // Resolves to the outcome alone. Fields in `more` replace the default request, including its
  // text.
  const ask = async (ask_id: string, more: Partial<LoopRequest> = {}) =>
    (await host.run({ ask_id, said: 'tidy the notes', via: 'typed', ...more })).outcome
  return { host, bridge, ask, events, journal, requests, calls }
}
