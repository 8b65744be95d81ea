/*
 * Adds the crew operations and their update event to the background domain's tables. Start,
 * control and listing are requests by a page; the update brings the same kind of list as
 * `jarn:crew:list`, so it can replace the page's copy.
 */
import type {
  CrewAction,
  CrewControlInput,
  CrewControlReply,
  CrewStartInput,
  CrewStartResult,
} from '../crews/controls.ts'
import type { CrewRun } from '../crews/crew.ts'
import type { CrewFocusReport } from '../crews/focus-report.ts'
import './ipc.ts'

declare module './ipc.ts' {
  interface BackgroundOps {
    'jarn:crew:start': (input: CrewStartInput) => CrewStartResult
    'jarn:crew:list': () => CrewRun[]
    'jarn:crew:control': (crewId: string, action: CrewAction, input?: CrewControlInput) => CrewControlReply
    'jarn:crew:focusWatch': (crewId: string) => CrewFocusReport | null
  }
  interface BackgroundEvents {
    /** Sent with every crew after a change of any. */
    'jarn:crew:update': (crews: readonly CrewRun[]) => void
  }
}
