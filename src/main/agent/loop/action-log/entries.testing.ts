/*
 * Builds log entries for tests from a few arguments. Times default to 0, so a test that depends on
 * order must set them itself.
 */
import { stepResult } from '../../../../shared/loop/plan/builders.testing.ts'
import type { StepResult } from '../../../../shared/loop/steps.ts'
import type { EntryOf } from './entries.ts'

export const askEntry = (ask_id: string, said: string, at = 0): EntryOf<'ask'> => ({
  t: 'ask',
  ask_id,
  at,
  said,
})

export function stepEntry(
  ask_id: string,
  tool: string,
  result: Partial<StepResult> = {},
  given: Partial<EntryOf<'step'>> = {},
): EntryOf<'step'> {
  // `given` is spread last, so it can replace any field, even the whole `result`.
  return {
    t: 'step',
    ask_id,
    at: 0,
    turn: 1,
    effect: 'read',
    result: stepResult({ id: tool, tool }, 'verified', result),
    ...given,
  }
}

/**
 * Two artifacts of one ask get the same id.
 */
export const artifactEntry = (ask_id: string, text: string): EntryOf<'artifact'> => ({
  t: 'artifact',
  ask_id,
  at: 0,
  id: `a-${ask_id}-1`,
  kind: 'text',
  title: 'answer',
  chars: text.length,
  text,
})
