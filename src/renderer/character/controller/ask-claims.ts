import { diagLaneAsk } from '../diagnostics/ask-diagnostics.ts'
import { noteTaker } from '../diagnostics/note-taker.ts'

/** Takes an ask without making it a task, and returns true. */
type AnswerBesideTask = (ask: string, source: 'voice' | 'typed') => boolean
/** Takes the ask of the task that has just begun. Resolves to true when it took the ask and ended the task. */
type AnswerAsTask = (run: number) => Promise<boolean>

interface Claims {
  goesOn: { besideTask: AnswerBesideTask; asTask?: AnswerAsTask }
  ends: { asTask: AnswerAsTask }
}

/**
 * The areas that may take an ask before the agent loop does, first to last. The ask is offered to each `besideTask`,
 * which leaves a running task alone. Later it may replace that task, and is then offered to each `asTask`.
 */
const CLAIMANTS = [
  { name: 'explanation-card', runningTask: 'goesOn' },
  { name: 'tour', runningTask: 'ends' },
  { name: 'snow', runningTask: 'goesOn' },
  // Before the others: it must see every ask to know whether a later yes still answers its question.
  { name: 'memory', runningTask: 'goesOn' },
  { name: 'jobs', runningTask: 'goesOn' },
  { name: 'background-tasks', runningTask: 'goesOn' },
  { name: 'workspaces', runningTask: 'ends' },
  { name: 'arithmetic', runningTask: 'goesOn' },
  { name: 'timers', runningTask: 'goesOn' },
  { name: 'home-city', runningTask: 'ends' },
  { name: 'prompts', runningTask: 'ends' },
  { name: 'own-data', runningTask: 'goesOn' },
  { name: 'repositories', runningTask: 'goesOn' },
  { name: 'roadmap', runningTask: 'ends' },
  { name: 'services', runningTask: 'ends' },
] as const satisfies readonly { name: string; runningTask: keyof Claims }[]

type Claimant = (typeof CLAIMANTS)[number]
type ClaimOf<Name> = Claims[Extract<Claimant, { name: Name }>['runningTask']]

export class AskClaims {
  readonly #claims = new Map<string, Partial<Claims['goesOn']>>()

  /** Fills a place in the table. Returns a function that empties it again. */
  register<Name extends Claimant['name']>(name: Name, claim: ClaimOf<Name>): () => void {
    this.#claims.set(name, claim)
    return () => void this.#claims.delete(name)
  }

  /** Returns true when an area answered the ask without making it a task. */
  offerBesideTask(ask: string, source: 'voice' | 'typed'): boolean {
    const taker = CLAIMANTS.find(({ name }) => this.#claims.get(name)?.besideTask?.(ask, source))
    if (taker) {
      noteTaker(taker.name)
      diagLaneAsk(source, ask, taker.name, 'beside-task')?.end('done')
    }
    return taker !== undefined
  }

  /** The answers to try in turn once the ask is the running task. */
  answersAsTask(): AnswerAsTask[] {
    return CLAIMANTS.flatMap(({ name }) => {
      const answer = this.#claims.get(name)?.asTask
      if (!answer) return []
      return async (run: number) => {
        const isTaken = await answer(run)
        if (isTaken) noteTaker(name)
        return isTaken
      }
    })
  }
}
