import type { HandsQuestion } from '../../tools/hands-contract.ts'

const REPEAT_WINDOW_MS = 10_000

/** Resolves to true for a yes. */
export type HandsAsk = (question: HandsQuestion) => Promise<boolean>

export type HandsQuestions = ReturnType<typeof dedupeHandsAsk>

/** Asks one question at a time. A yes is kept briefly for a retry of an act that did not run. */
export function dedupeHandsAsk(askUser: HandsAsk | undefined, now: () => number = Date.now) {
  const asked = new Map<string, { at: number; answer: Promise<boolean> }>()
  const keyOf = ({ kind, question }: HandsQuestion) => `${kind}|${question}`
  let previous: Promise<unknown> = Promise.resolve()

  return {
    async ask(question: HandsQuestion): Promise<boolean> {
      const key = keyOf(question)
      const earlier = asked.get(key)
      if (earlier && now() - earlier.at < REPEAT_WINDOW_MS) return earlier.answer
      const answer = previous.then(() => askUser?.(question) ?? false).catch(() => false)
      previous = answer
      asked.set(key, { at: now(), answer })
      if (!(await answer)) asked.delete(key)
      return answer
    },

    /** The approved act may have run, so the same question about another act goes to the user again. */
    spend(question: HandsQuestion): void {
      asked.delete(keyOf(question))
    },
  }
}
