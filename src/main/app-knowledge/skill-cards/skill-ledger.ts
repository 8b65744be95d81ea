import { type SkillCard, type SkillStatus, verbRef } from './skill-card.ts'

const MAX_LEDGER_ENTRIES = 500
const FAILURES_IN_A_ROW = 2
const FAILURES_MIN = 3

interface SkillRecord {
  verifiedCount: number
  failedCount: number
  consecutiveFailures: number
  /** Undefined until a receipt has decided it. */
  status?: SkillStatus
  lastAt: number
}

export interface SkillReceipt {
  ok: boolean
  /** False when the run succeeded but its result could not be read back. */
  verified?: boolean
}

/** Counts how the verbs of the cards worked, so that one that keeps failing is marked. */
export function createSkillLedger() {
  const records = new Map<string, SkillRecord>()
  const keyOf = (ref: string) => ref.trim().toLowerCase()
  const statusOf = (ref: string, fallback: SkillStatus = 'unverified'): SkillStatus =>
    records.get(keyOf(ref))?.status ?? fallback

  return {
    recordReceipt(ref: string, { ok, verified }: SkillReceipt, at = Date.now()): SkillStatus {
      const key = keyOf(ref)
      if (!key) return 'unverified'
      const record = records.get(key) ?? {
        verifiedCount: 0,
        failedCount: 0,
        consecutiveFailures: 0,
        lastAt: at,
      }
      record.lastAt = at
      if (!ok) {
        record.failedCount++
        record.consecutiveFailures++
        const failsOften = record.failedCount >= FAILURES_MIN && record.failedCount > record.verifiedCount
        if (record.consecutiveFailures >= FAILURES_IN_A_ROW || failsOften) record.status = 'suspect'
      } else if (verified !== false) {
        record.verifiedCount++
        record.consecutiveFailures = 0
        record.status = 'verified'
      }
      records.set(key, record)
      if (records.size > MAX_LEDGER_ENTRIES) records.delete(records.keys().next().value!)
      return statusOf(ref)
    },

    statusOf,

    /** The cards with the statuses that receipts have decided. The given cards stay as they are. */
    apply(cards: readonly SkillCard[]): SkillCard[] {
      return cards.map((card) => {
        const verbs = Object.entries(card.verbs).map(([name, verb]) => {
          const status = statusOf(verbRef(card.id, name), verb.status)
          return [name, status === verb.status ? verb : { ...verb, status }] as const
        })
        const isChanged = verbs.some(([name, verb]) => verb !== card.verbs[name])
        return isChanged ? { ...card, verbs: Object.fromEntries(verbs) } : card
      })
    },
  }
}
