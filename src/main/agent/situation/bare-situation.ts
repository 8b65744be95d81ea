import type { Situation, SituationAsk } from '../../../shared/loop/situation.ts'

/** A Situation that holds only the ask, for calls that need nothing from the user's computer. */
export function bareSituation(ask_id: string, ask: SituationAsk, tools: string[], now: string): Situation {
  return {
    v: 1,
    ask_id,
    now,
    ask,
    front: { app: '' },
    windows: [],
    tabs: [],
    sessions: [],
    apps: [],
    calendar: {},
    thread: [],
    memory: [],
    services: [],
    tools,
    manifest: [],
  }
}
