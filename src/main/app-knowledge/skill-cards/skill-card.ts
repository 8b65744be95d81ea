import type { Effect, LoopToolName } from '../../../shared/loop/plan/vocabulary.ts'
import type { JsonObject } from '../../../shared/util/json.ts'

/** A verb counts as "verified" after a success that was read back, and as "suspect" after repeated failures. */
export const SKILL_STATUSES = ['unverified', 'verified', 'suspect'] as const
export type SkillStatus = (typeof SKILL_STATUSES)[number]

/** One way to carry out a verb. Its texts may have parameters such as `{name}`. */
export type SkillRung = {
  /** What must hold afterwards, as in an action list. */
  expect?: JsonObject
} & (
  | { channel: 'link'; url: string }
  | { channel: 'keys'; do: JsonObject[] }
  | { channel: 'tool'; tool: LoopToolName; action?: string; target?: string; text?: string }
)

export interface SkillVerb {
  does: string
  effect: Effect
  status: SkillStatus
  /** Tried in this order. */
  rungs: SkillRung[]
  /** Labels and chords that are never pressed. */
  never?: string[]
  /** What must hold before. */
  requires?: string
  /** Return in a text field sends what the field holds. */
  composes?: true
}

/** Tried and tested ways to do things in one application. */
export interface SkillCard {
  id: string
  app: string
  /** Its other names, and its ids. */
  apps?: string[]
  bundles?: string[]
  /** Beside https, the only schemes that its links may have. */
  link_schemes?: string[]
  hazards?: string[]
  notes?: string[]
  params?: Record<string, string>
  verbs: Record<string, SkillVerb>
}

/** "photoshop/duplicate_layer", as plans write it. */
export const verbRef = (cardId: string, verb: string): string => `${cardId}/${verb}`
