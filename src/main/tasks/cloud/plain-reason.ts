/**
 * Turns the service's reason codes into readable words, first by patterns that must match the
 * whole code and otherwise by tidying the code itself.
 */
const REASONS: readonly [RegExp, string][] = [
  [/^rollout$/, 'the cloud agent service is not turned on for this account yet'],
  [/^not_configured$/, 'the cloud agent service is not set up'],
  [/^agents_not_synced$/, 'the cloud agents are being updated'],
  [/^watermark$/, 'the cloud agent service is at its limit for now'],
  [/^provider_429$/, 'the cloud agent service is busy right now'],
  [/^provider_5\d\d$/, 'the cloud agent service is having trouble right now'],
]
const REASON_CHARS = 160

/** The service's code for not taking a task, in words. */
export function plainReason(code: string | undefined): string | undefined {
  if (!code) return undefined
  const known = REASONS.find(([pattern]) => pattern.test(code))?.[1]
  // So provider_503 is found by the 5\d\d pattern, while an unlisted quota_used-up becomes "quota
  // used up".
  return (
    known ??
    code
      .replace(/[_\s-]+/g, ' ')
      .trim()
      .slice(0, REASON_CHARS)
  )
}
