const GRACE_MS = 2000

export interface HeldQuestion {
  id: string
  question: string
  choices: string[]
  holdMs: number
  speak: true
}

/** The questions of the offers that wait for the user's reply. */
export function createHeldQuestions(ask: (question: HeldQuestion) => void) {
  const open = new Map<string, (reply: string) => void>()
  let lastNumber = 0

  return {
    /** Resolves with the reply, or with undefined when none came in time or the signal fired. */
    hold(question: Omit<HeldQuestion, 'id' | 'speak'>, signal?: AbortSignal): Promise<string | undefined> {
      const id = `browser-js:${++lastNumber}`
      return new Promise((resolve) => {
        function end(reply?: string): void {
          clearTimeout(timer)
          open.delete(id)
          resolve(reply)
        }
        const timer = setTimeout(() => end(), question.holdMs + GRACE_MS).unref()
        signal?.addEventListener('abort', () => end())
        open.set(id, end)
        ask({ ...question, id, speak: true })
      })
    },

    /** Returns false when the question is no longer open. */
    settle(id: string, reply: string): boolean {
      const end = open.get(id)
      end?.(reply)
      return end !== undefined
    },
  }
}
