import {
  COMMIT_EFFECTS,
  type CommitEffect,
  type Effect,
  isOneOf,
  type Provenance,
} from '../../../../shared/loop/plan/vocabulary.ts'

/** "step" is a whole plan step; "prompt" is a press on a trust or permission prompt. */
export type GateAct = 'click' | 'type' | 'key' | 'focus' | 'step' | 'prompt'
export type GateEffect = Effect | 'grant'
/**
 * "prepare" opens, shows or turns a page, which is never yet the commit of a step that sends. "draft" edits a text or
 * chooses a day or a time, and no step sends or pays by that. "keep" stores what was filled in for the user alone, unless
 * the plan says that the step sends it.
 */
export type StructuralEffect =
  'read' | 'change' | 'draft' | 'keep' | 'prepare' | 'commit' | 'destroy' | 'unknown'
/** "floor" means that the structure commits although the plan declared no commit. */
export type EffectSource = 'plan' | 'structure' | 'floor' | 'judge'
export type FieldKind = 'secure' | 'search' | 'text'

export const isCommitEffect = (effect: unknown): effect is CommitEffect => isOneOf(COMMIT_EFFECTS, effect)

/** The control that an act lands on. */
export interface GateControl {
  /** The accessibility role, such as "AXButton". */
  role?: string
  subrole?: string
  label?: string
  identifier?: string
  /** Never present for a secure field. */
  value?: string
  in_field?: FieldKind | null
  is_default_button?: boolean
}

export interface GateHost {
  app?: string
  bundle?: string
  url?: string
  url_host?: string
  /** The window's title. */
  window?: string
}

/** What the ask expects an action to reach, and what the screen shows. */
export interface GateDestination {
  id?: string
  display?: string
  kind?: string
  account?: string
  /** An address, host or URL; or a name, with `loose`. */
  expect?: string
  /** The address of the tab that the plan names. */
  tab_url?: string
  /** The window title, app and host joined with " · ", and any mail recipients. */
  observed?: string
  url_host?: string
  loose?: boolean
  /** Only the user can tell whom the act reaches: no field of the draft names its recipient, or it isn't open yet. */
  unseen?: boolean
  from?: Provenance
}
