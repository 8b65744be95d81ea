import type { Battery } from '../../../../shared/safety/run-verdict.ts'

/** The message of the error for a state that does not fit. */
export const STATE_BUDGET = 'state-budget'

const STATE_BYTE_BUDGETS: Record<Battery, number> = {
  'ax-step': 16_000,
  verify: 24_000,
  progress: 4000,
  // A script is judged whole, and may have 20,000 characters of up to three bytes.
  script: 64_000,
  control: 2000,
  lane: 2000,
  dispatch: 4000,
}

export const verdictStateFits = (battery: Battery, state: object): boolean =>
  Buffer.byteLength(JSON.stringify(state)) <= STATE_BYTE_BUDGETS[battery]
