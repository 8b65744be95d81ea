import { isSubmitChord } from '../../../../shared/desktop/keys.ts'
import { type CommitEffect, EFFECTS, isOneOf } from '../../../../shared/loop/plan/vocabulary.ts'
import { type EffectSource, type GateEffect, isCommitEffect } from '../facts/vocabulary.ts'
import type { GateRequest } from './request.ts'

/** The hosted service's opinion on what pressing a control does. */
export interface ControlVerdict {
  /** "act" is a confident verdict, "confirm" an unsure one. */
  band: string
  /** The name of an effect. */
  choice?: string
  /** What the press commits if it looks like a commit that the plan hasn't declared. */
  undeclared?: CommitEffect
  status?: string
}

const judgeEffect = (choice?: string): GateEffect | undefined =>
  isOneOf([...EFFECTS, 'grant'], choice) ? choice : undefined

function looksLikeCommit({ act, key = '', control, effect_from, unplanned }: GateRequest): boolean {
  const isReturnInText = act === 'key' && control?.in_field === 'text' && isSubmitChord(key)
  return effect_from === 'floor' || !!unplanned || !!control?.is_default_button || isReturnInText
}

/** Only a confident verdict can weaken an effect; a missing or unsure one never does. */
export function effectAfterJudge(
  request: GateRequest,
  verdict?: ControlVerdict | null,
): { effect: GateEffect; from: EffectSource } {
  const unchanged = { effect: request.effect, from: request.effect_from ?? 'plan' }
  const named = judgeEffect(verdict?.choice)
  if (verdict?.band === 'act') return named ? { effect: named, from: 'judge' } : unchanged
  if (verdict?.band === 'confirm' && isCommitEffect(named)) return { effect: named, from: 'judge' }
  const isDeclared = isCommitEffect(request.effect) && request.effect_from !== 'floor'
  if (isDeclared || !looksLikeCommit(request)) return unchanged
  return verdict?.undeclared
    ? { effect: verdict.undeclared, from: 'judge' }
    : { effect: 'publish', from: 'floor' }
}
