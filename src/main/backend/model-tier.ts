import { asModelTier, type ModelTier } from '../../shared/ipc/backend.ts'

let chosen: ModelTier | undefined

/** Pages report the user's choice, for the calls that this process makes on its own. */
export function setModelTier(tier: unknown): void {
  chosen = asModelTier(tier) ?? chosen
}

/** Call when the account changes. The next one's choice comes from its page. */
export function forgetModelTier(): void {
  chosen = undefined
}

/** Undefined until the user has chosen. */
export const modelTierHeaderValue = (): ModelTier | undefined => chosen

/** Only a known tier becomes a header. */
export function modelTierHeaders(tier: unknown): Record<string, string> {
  const known = asModelTier(tier)
  return known ? { 'x-jarn-model': known } : {}
}
