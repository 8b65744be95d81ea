import type { PageScriptQuestion } from '../../../../../shared/ipc/browser-page.ts'

const GRACE_MS = 2000

/** The questions of the offers that wait for the user's reply. */
export function createHeldQuestions(ask: (question: PageScriptQuestion) => void) {
  const open = new Map<string, (reply: string) => void>()
  let lastNumber = 0

  return {
    /** Resolves with the reply, or with undefined when none came in time or the signal fired. */
    hold(question: Omit<PageScriptQuestion, 'id'>, signal?: AbortSignal): Promise<string | undefined> {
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
        ask({ ...question, id })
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
