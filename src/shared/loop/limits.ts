export const LOOP_LIMITS = {
  /** The interval between two reads of a check. */
  pollMs: 150,
  /** How long a step's checks may take to pass. */
  verifyMs: 3000,
  /** How long a step waits for its `wait_for` conditions. */
  waitForMs: 15_000,
  /** The longest refusal text that the planner receives. */
  turnErrorChars: 400,
  /** The longest output of one step that the planner receives in any case. */
  resultOutChars: 12_000,
  /** Up to so much output in all, the planner receives longer ones whole, such as a file that it was asked to summarise. */
  askOutChars: 120_000,
} as const

export const BUDGET_EXTEND = {
  /** An ask that repeats the same action more often gets no extension. */
  repeatMax: 3,
  turnsStep: 4,
  turnsCeiling: 24,
} as const
