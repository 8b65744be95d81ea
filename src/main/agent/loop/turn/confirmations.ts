import type { AskLog, ConfirmRequest, LoopDeps } from './deps.ts'
import { ABORTED, type Stops, unlessAborted } from './stops.ts'

export type ConfirmAnswer = 'yes' | 'no' | 'no_answer' | 'aborted'

interface ConfirmationDeps {
  askId: string
  confirm: LoopDeps['confirm']
  stops: Stops
  log: AskLog
  /** Whether the ask has read outside content, and the user named no act of this effect. */
  isUntrusted(effect: string): Promise<boolean>
  onFirstOpened(): void
  onLastClosed(): void
}

export type Confirmations = ReturnType<typeof createConfirmations>

/** The questions of one ask to the user. They are asked one at a time, in order. */
export function createConfirmations(deps: ConfirmationDeps) {
  const { stops, log } = deps
  let openCount = 0
  let tail: Promise<unknown> = Promise.resolve()

  /** Stops the ask's time until the work has settled. */
  async function whileOpen<T>(work: () => Promise<T>): Promise<T> {
    if (++openCount === 1) deps.onFirstOpened()
    try {
      return await work()
    } finally {
      if (--openCount === 0) deps.onLastClosed()
    }
  }

  async function askUser(request: ConfirmRequest): Promise<ConfirmAnswer> {
    try {
      const answer = await unlessAborted(deps.confirm(request), stops.hard)
      if (answer === ABORTED) return 'aborted'
      if (answer === null) return 'no_answer'
      return answer === true ? 'yes' : 'no'
    } catch {
      return 'no'
    }
  }

  async function askAndLog(request: ConfirmRequest): Promise<ConfirmAnswer> {
    if (stops.soft.aborted) return 'aborted'
    const { id: step, tool, effect } = request.step
    log({ t: 'confirm', step, tool, effect, phase: 'open' })
    const answer = await askUser(request)
    log({ t: 'confirm', step, tool, effect, phase: 'resolved', answer })
    return answer
  }

  return {
    anyOpen: () => openCount > 0,
    whileOpen,

    async open(card: Omit<ConfirmRequest, 'ask_id'>): Promise<ConfirmAnswer> {
      if (stops.soft.aborted) return 'aborted'
      return whileOpen(() => {
        const answer = tail.then(async () => {
          const untrusted = card.untrusted ?? (await deps.isUntrusted(card.step.effect))
          return askAndLog({ ask_id: deps.askId, ...card, untrusted })
        })
        tail = answer
        return answer
      })
    },
  }
}
