import type { PttTrigger } from '../../../../shared/voice/ptt-trigger.ts'
import { isWindowsTrigger } from '../../../shared/spoken-lines/key-names.ts'

/** Keys that the stage asks the user to hold together. On Windows it is always the trigger. */
export type Combo = 'fn' | 'option' | PttTrigger

export const isMacCombo = (combo: Combo) => combo === 'fn' || combo === 'option'

export interface HeldKeys {
  fn: boolean
  alt: boolean
  ctrl: boolean
  /** The whole Windows trigger. */
  trigger: boolean
}

export const NO_KEYS: HeldKeys = { fn: false, alt: false, ctrl: false, trigger: false }

/** The keys that start a hold. Keyboards without an fn key use option in its place. */
export function talkCombo(trigger: PttTrigger): Combo {
  if (isWindowsTrigger(trigger)) return trigger
  return trigger === 'both' ? 'option' : 'fn'
}

/** The keys to hold while circling something. */
export const pointCombo = (trigger: PttTrigger): Combo => (isWindowsTrigger(trigger) ? trigger : 'option')

/** Whether each half of the combination is down. */
export function heldHalves(combo: Combo, keys: HeldKeys): [boolean, boolean] {
  if (combo === 'fn') return [keys.fn, keys.ctrl]
  if (combo === 'option') return [keys.alt, keys.ctrl]
  return [keys.trigger, keys.trigger]
}

export const holdKeysDown = (keys: HeldKeys) => keys.trigger || (keys.ctrl && (keys.fn || keys.alt))
