/** Added to the choices of a question. It leaves the question open. */
export const NEEDS_A_MOMENT = 'They need a moment first'

/** The one choice for a reply to a question that is answered in free words. */
export const ANSWERS_THIS = 'They answer this'

/** The choice for each other question that waits for words at the same time. */
export const answersOther = (question: string) => `They answer another question instead: ${question}`

/** What words can mean that the user says while Jarn works on an ask. */
export const DURING_ASK = {
  changes: 'They change or complete this',
  stops: 'They want this stopped',
  progress: 'They ask how this goes',
  nothing: 'They ask for nothing',
} as const
