import type { Channel } from './plan/vocabulary.ts'

/** Lets one class of steps pass without a confirm card. */
export interface StandingGrant {
  id: string
  classId: string
  effect: string
  /** Absent means any destination. */
  destination?: string
  /** The app whose open conversation must be the one that `destination` names. */
  app?: string
  channel?: Channel
  /** The highest rung of the trust ladder, 1 to 4, that the grant covers. */
  maxRung: number
  grantedAt: string
  revokedAt?: string
}

export type ProposedGrant = Omit<StandingGrant, 'id' | 'grantedAt' | 'revokedAt'>

const ACTION_WORDS: Record<string, string> = { send: 'sends to', publish: 'publishes to', change: 'changes' }

/** Completes a sentence that begins with "Jarn". */
export const standingActionWords = ({
  effect,
  destination,
  app,
}: Pick<StandingGrant, 'effect' | 'destination' | 'app'>): string =>
  `${ACTION_WORDS[effect] ?? 'uses'} ${destination ?? 'anything'}${app ? ` in ${app}` : ''}`

const GRANTABLE_EFFECTS: readonly unknown[] = ['read', 'change', 'send', 'publish']
const RUNGS: readonly unknown[] = [1, 2, 3, 4]

/** No standing approval covers a step on which one of these gate rules fired. */
export const HARD_FLOOR_RULES: readonly string[] = ['P2', 'P3', 'P4', 'P5', 'P6', 'P8', 'P10']

/** The safety floor: no standing approval covers money, a deletion, or a destination that the loop read. */
export function isStandingGrantAllowed(grant: {
  effect?: unknown
  destinationFrom?: unknown
  maxRung?: unknown
}): boolean {
  return (
    GRANTABLE_EFFECTS.includes(grant.effect) &&
    grant.destinationFrom !== 'read' &&
    (grant.maxRung === undefined || RUNGS.includes(grant.maxRung))
  )
}
