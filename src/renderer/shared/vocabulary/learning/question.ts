/*
 * Words the question that confirms a correction, with its choices and the verbs that can agree.
 */
import type { VocabPair } from '../../../../shared/memory/item.ts'

export const vocabQuestionText = ({ heard, meant }: VocabPair): string =>
  `Should I remember that '${heard}' means ${meant}?`

export const VOCAB_QUESTION = { choices: ['Yes', 'No'], verbs: ['remember', 'save'] } as const
