/**
 * Reads the starting step from the address and keeps it between 0 and 4.
 */
export const STEP_COUNT = 5

/** Returns the step that the window's address asks for. */
export function initialStepFromHash(hash = location.hash): number {
  const digits = /step=(\d+)/.exec(hash)?.[1]
  const step = Number(digits ?? 0)
  const last = STEP_COUNT - 1
  if (step <= last) return step
  // Step 9 is finite and becomes 4; four hundred nines overflow to Infinity and start at 0.
  if (Number.isFinite(step)) {
    console.warn(
      `[jarn-onboarding] asked to resume at step ${step}, past the end of this flow (0..${last}) — landing on the last step`,
    )
    return last
  }
  console.warn(
    `[jarn-onboarding] asked to resume at step ${digits}, which this flow does not have (0..${last}) — starting at the top`,
  )
  return 0
}
