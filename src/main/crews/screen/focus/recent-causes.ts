import type { FocusChange, WorkerAction } from '../../../../shared/crews/focus-report.ts'

/** How long after a worker's action a change may come from it. */
export const FOCUS_WATCH_NEAR_MS = 3000
/** How long after the user's input a change may come from it. */
const FOCUS_WATCH_USER_INPUT_MS = 1000
/** The report of an input may come after the change that it caused. */
const FOCUS_WATCH_USER_INPUT_LAG_MS = 250
/** How long the focus guard may take to send an application back. */
export const RESTORE_MS = 1500
const BROUGHT_BACK_MS = 1000

const RECENT_MS = 30_000
const ACTIONS_KEPT = 200
const INPUTS_KEPT = 400
const REFRONTS_KEPT = 50

export type UnclassifiedChange = Pick<FocusChange, 'at' | 'kind' | 'from' | 'to'>

interface UserInput {
  at: number
  /** "key", or what the pointer did. */
  kind: string
}

/** The focus guard sent `app` back, so that `toApp` is in front again. */
interface Refront {
  at: number
  app: string
  toApp: string
  restored: boolean
}

function addRecent<Entry extends { at: number }>(
  list: Entry[],
  entry: Entry,
  most: number,
  now: number,
): void {
  list.push(entry)
  while (list.length > most || (list[0] && now - list[0].at > RECENT_MS)) list.shift()
}

/** Remembers what can change the front application or move the pointer, and finds out what did. */
export function createRecentCauses(now: () => number) {
  const actions: WorkerAction[] = []
  const inputs: UserInput[] = []
  const refronts: Refront[] = []

  const isRestored = ({ kind, at, to }: UnclassifiedChange): boolean =>
    kind === 'frontmost' &&
    refronts.some(
      (refront) =>
        (refront.restored && refront.app === to && refront.at >= at && refront.at - at <= RESTORE_MS) ||
        (refront.toApp === to && Math.abs(refront.at - at) <= BROUGHT_BACK_MS),
    )

  const isUser = ({ kind, at }: UnclassifiedChange): boolean =>
    inputs.some(
      (input) =>
        (kind === 'frontmost' || input.kind !== 'key') &&
        input.at >= at - FOCUS_WATCH_USER_INPUT_MS &&
        input.at <= at + FOCUS_WATCH_USER_INPUT_LAG_MS,
    )

  return {
    noteAction: (action: WorkerAction) => addRecent(actions, action, ACTIONS_KEPT, now()),
    noteInput: (input: UserInput) => addRecent(inputs, input, INPUTS_KEPT, now()),
    noteRefront: (refront: Refront) => addRecent(refronts, refront, REFRONTS_KEPT, now()),

    classifyFocusChange(change: UnclassifiedChange): FocusChange {
      const nearAction = actions.findLast(
        ({ at }) => at <= change.at && change.at - at <= FOCUS_WATCH_NEAR_MS,
      )
      const suspicion = nearAction ? 'suspect' : 'unexplained'
      const verdict = isUser(change) ? 'user' : isRestored(change) ? 'restored' : suspicion
      return { ...change, ...(nearAction && { nearAction }), verdict }
    },
  }
}
