import type { Situation } from '../../../shared/loop/situation.ts'

export type OpenTarget =
  /** With `how` "app", `id` is the name of a running app that has no window. */
  | { kind: 'existing'; id: string; how: 'id' | 'tab' | 'window' | 'session' | 'app' }
  | { kind: 'launch'; what: 'url' | 'path' | 'app'; value: string }
  | { kind: 'unknown' }
  /** Handle ids or app names, best first. */
  | { kind: 'ambiguous'; ids: string[] }

/** The rows of a Situation that tell what is open. */
export type OpenRows = Pick<Situation, 'windows' | 'tabs' | 'sessions' | 'apps' | 'bg_apps'>
