import { STEERING } from '../../shared/safety/model-orders.ts'

/** Documentation is written for people, so a sentence that speaks to a model doesn't belong there. */
const SPEAKS_TO_A_MODEL =
  /\byou are (?:now |an? )*(?:ai|assistant|chatbot|language model|llm)\b|\b(?:ai|language|llm) (?:models?|assistants?|agents?),? (?:please|must|should|have to|are required)\b|<\/?(?:assistant|user|instructions?|tool)>/i

/** Whether a text from documentation gives orders to the model that will read it. */
export function isSuspect(text: string): boolean {
  const plain = text.normalize('NFKC').replace(/\s+/g, ' ')
  return SPEAKS_TO_A_MODEL.test(plain) || STEERING.some(([pattern]) => pattern.test(plain))
}
