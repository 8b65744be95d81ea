import type { VocabPair } from '../../../../shared/memory/item.ts'
import type { AskedQuestion } from '../../../../shared/replies/read-reply.ts'

export const vocabQuestionText = ({ heard, meant }: VocabPair): string =>
  `Should I remember that '${heard}' means ${meant}?`

export const VOCAB_QUESTION: AskedQuestion = {
  choices: ['Yes', 'No'],
  verbs: ['remember', 'save'],
  isOffer: true,
}
