import { createHash } from 'node:crypto'
import type { JudgeAnswers, JudgeRequest } from '../../../../shared/backend/protocol/judge.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'

const KEPT_MAX = 64

/**
 * Covers the whole request, so that the verdict on one control or ask never serves another. Only the
 * observation's id and number are left out: the same screen may be observed twice.
 */
export function keyOf(battery: string, request: JudgeRequest): string {
  const observed = {
    ...asObject(request.state.observed),
    observationId: undefined,
    observationSeq: undefined,
  }
  const compared = { battery, ...request, state: { ...request.state, observed } }
  return createHash('sha256').update(JSON.stringify(compared)).digest('base64')
}

export type KeptAnswers = ReturnType<typeof createKeptAnswers>

/** The judge's latest raw answers, for a repeated request and for the time of a rate limit. */
export function createKeptAnswers(now: () => number) {
  const kept = new Map<string, { at: number; answers: JudgeAnswers['answers'] }>()
  return {
    keep: (key: string, answers: JudgeAnswers['answers']) =>
      setNewest(kept, key, { at: now(), answers }, KEPT_MAX),

    find(key: string, maxAgeMs: number) {
      const found = kept.get(key)
      if (!found) return undefined
      const ageMs = now() - found.at
      return ageMs <= maxAgeMs ? { answers: found.answers, ageMs } : undefined
    },
  }
}
