const QUESTION_CHARS = 1200
const CONTEXT_CHARS = 14_000
/** A question may begin with a sentence that starts this early in its part of the text. */
const SENTENCE_WITHIN = 600
const SENTENCE_START = /(?<=[.!?:])\s+(?=[A-Z(])/g

interface QuestionParts {
  question: string
  /** What came before the question, when the text was long. */
  context?: string
}

/** Splits a long text that ends with a question, so that the user reads the question first. */
export function askUserParts(text: string): QuestionParts {
  const whole = text.trim()
  if (whole.length <= QUESTION_CHARS) return { question: whole }
  const paragraphs = whole.split(/\n\s*\n/)
  let first = paragraphs.length
  let size = -2
  while (first > 0 && size + paragraphs[first - 1]!.length + 2 <= QUESTION_CHARS)
    size += paragraphs[--first]!.length + 2
  if (first < paragraphs.length)
    return {
      question: paragraphs.slice(first).join('\n\n'),
      context: paragraphs.slice(0, first).join('\n\n').slice(0, CONTEXT_CHARS),
    }

  const tail = whole.slice(-QUESTION_CHARS)
  const start = [...tail.matchAll(SENTENCE_START)]
    .map(({ 0: space, index }) => index + space.length)
    .find((at) => at > 0 && at < SENTENCE_WITHIN)
  const question = tail.slice(start ?? 0)
  return {
    question: question.trim(),
    context: whole
      .slice(0, whole.length - question.length)
      .trim()
      .slice(0, CONTEXT_CHARS),
  }
}
