import type { IncomingHttpHeaders } from 'node:http'
import type { ModelSettings } from '../settings.ts'

const MODEL_BY_TIER = {
  fast: 'claude-haiku-5-5',
  balanced: 'claude-sonnet-5-5',
  best: 'claude-opus-5-5',
} as const

type Tier = keyof typeof MODEL_BY_TIER

export interface ModelChoice {
  /** The tier to use when the caller names neither a model nor a tier. */
  tier: Tier
  /** The model that the caller asks for. It counts only when it is in the table. */
  name?: unknown
  /** Set for calls whose purpose is speed: the user's tier does not apply to them. */
  ignoreUserTier?: boolean
}

export function chooseModel(
  settings: ModelSettings,
  headers: IncomingHttpHeaders,
  choice: ModelChoice,
): string {
  const entries = Object.entries(MODEL_BY_TIER)
  const named = entries.find(([, model]) => model === choice.name)
  const userTier = choice.ignoreUserTier
    ? undefined
    : entries.find(([tier]) => tier === headers['x-jarn-model'])
  return settings.name ?? (named ?? userTier)?.[1] ?? MODEL_BY_TIER[choice.tier]
}
