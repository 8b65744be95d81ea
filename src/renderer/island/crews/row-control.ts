/*
 * Sends the controls of a row or card and tracks whether one is under way and why the last was
 * refused. The logic lives in `createRowControl`, outside React, and reports each change to a
 * callback; `useRowControl` ties it to a component's state and life.
 */
import { useEffect, useMemo, useState } from 'react'
import type { CrewAction, CrewControlInput, CrewControlReply } from '../../../shared/crews/controls.ts'

const CREW_REFUSAL_SHOW_MS = 8000
const CREW_CONTROL_FAILED_LINE = 'Jarn did not answer. Try again.'
const REFUSED_LINE = 'That did not work. Try again.'

export type CrewControl = (
  crewId: string,
  action: CrewAction,
  input?: CrewControlInput,
) => Promise<CrewControlReply>

export interface RowControlState {
  busy: boolean
  /** Why the last control did nothing; empty when it went through. */
  refusal: string
}

/** Resolves to whether the control went through. */
export type Act = (crewId: string, action: CrewAction, input?: CrewControlInput) => Promise<boolean>

/** Sends the controls of one row, one at a time. */
export function createRowControl(control: CrewControl, onChange: (state: RowControlState) => void) {
  // Kept outside React's state, so that a second click in the same turn sees `busy` at once and
  // not only after the next render.
  let state: RowControlState = { busy: false, refusal: '' }
  let isGone = false
  let clearing: ReturnType<typeof setTimeout> | undefined

  function change(fields: Partial<RowControlState>): void {
    state = { ...state, ...fields }
    if (!isGone) onChange(state)
  }

  const act: Act = async (crewId, action, input) => {
    // A control that comes while another is under way is dropped, not queued, and counts as not
    // gone through.
    if (state.busy || isGone) return false
    change({ busy: true })
    // Ends as one string: empty for success, the reply's own line or a general one for a refusal,
    // and the "did not answer" line when the promise rejects. So `busy` is freed in each of these
    // cases.
    const refusal = await control(crewId, action, input).then(
      ({ ok, line }) => (ok ? '' : line || REFUSED_LINE),
      () => CREW_CONTROL_FAILED_LINE,
    )
    // The timer of an earlier refusal would cut a new one short: with refusals at 0 and 5 seconds,
    // the first timer would clear the second line after only 3 of its 8 seconds.
    clearTimeout(clearing)
    change({ busy: false, refusal })
    if (refusal && !isGone) clearing = setTimeout(() => change({ refusal: '' }), CREW_REFUSAL_SHOW_MS)
    return !refusal
  }

  return {
    act,
    dispose(): void {
      isGone = true
      clearTimeout(clearing)
    },
  }
}

export function useRowControl(control: CrewControl): RowControlState & { act: Act } {
  const [state, setState] = useState<RowControlState>({ busy: false, refusal: '' })
  // One row control lasts as long as `control` stays the same function, so callers must not pass a
  // new one at each render.
  const row = useMemo(() => createRowControl(control, setState), [control])
  useEffect(() => row.dispose, [row])
  return { ...state, act: row.act }
}
