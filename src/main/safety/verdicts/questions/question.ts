import type { JudgeRequest } from '../../../../shared/backend/protocol/judge.ts'
import type { Battery } from '../../../../shared/safety/run-verdict.ts'
import {
  type Bands,
  headOf,
  type QuestionTuning,
  verdictBandsFor,
  verdictRegistryVersion,
} from './registry.ts'

type Instructions =
  | string
  | { question: string; rules: string[] }
  | { field: { name: string; description: string }; question: string }

/** The options of a choice by key, or the levels of a score in order. */
type Criteria = Record<string, string | string[]> | string[]

export interface VerdictQuestion {
  id: string
  version: number
  /** "noul" asks for the probability that a statement is true. */
  primitive: 'choice' | 'noul' | 'score'
  instructions: Instructions
  criteria: Criteria
  tier: 'local'
  escalate: 'judge'
  stakes: 'read' | 'mutate' | 'navigate'
  /** The safeguard that decides when the judge abstains. */
  floor: 'existing-deterministic-gates' | 'loop-planner' | 'AX-index-validation'
  corpus: string
  owner: Battery
  bands: Bands
}

/** Builds a question with the default version and bands; `tuned` applies the settings. */
export function question(
  owner: Battery,
  id: string,
  primitive: VerdictQuestion['primitive'],
  instructions: Instructions,
  criteria: Criteria,
  extra: Partial<Pick<VerdictQuestion, 'stakes' | 'floor'>> = {},
): VerdictQuestion {
  return {
    id,
    version: verdictRegistryVersion('A'),
    primitive,
    instructions,
    criteria,
    tier: 'local',
    escalate: 'judge',
    stakes: extra.stakes ?? 'read',
    floor: extra.floor ?? 'existing-deterministic-gates',
    corpus: `evals/verdicts/${headOf(id)}.jsonl`,
    owner,
    bands: verdictBandsFor(id),
  }
}

export const tuned = (asked: VerdictQuestion, { arm, bands }: QuestionTuning): VerdictQuestion => ({
  ...asked,
  version: verdictRegistryVersion(arm),
  bands: bands[headOf(asked.id)] ?? asked.bands,
})

export const wireQuestions = (questions: readonly VerdictQuestion[]): JudgeRequest['questions'] =>
  Object.fromEntries(
    questions.map(({ id, primitive, instructions, criteria }) => [
      id,
      { type: primitive, instructions, criteria },
    ]),
  )
