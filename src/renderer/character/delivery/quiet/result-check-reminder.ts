import type { PageStorage } from '../../../shared/memory/store/backing.ts'
import { attempt } from '../attempt.ts'
import { type MentionedBridge, MentionedResults } from './mentioned-results.ts'

export const IDLE_SETTLE_MS = 8000
export const IDLE_RETRY_MS = 20_000

export interface ResultCheckDeps {
  jarn: MentionedBridge & Pick<Window['jarn'], 'resultCheckQuiet'>
  speechContractOn(): boolean
  /** Jarn is working or speaking, or is meant to be silent. */
  isBusy(): boolean
  /** A walkthrough, a drawing or a dictation has the user's attention. */
  isUserOccupied(): boolean
  /** Returns whether the line will be said. */
  say(line: string): boolean
}

function resultCheckLine(count: number, standalone: boolean): string {
  if (count > 1)
    return `Once you have a sec, there are ${count === 2 ? 'a couple of' : 'a few'} tasks left for you to check.`
  return `${standalone ? 'One' : 'Also, one'} task needs a quick look when you get a chance.`
}

/** Says once, at an idle and quiet moment, that some results could not be confirmed and need the user's check. */
export class ResultCheckReminder {
  readonly #deps: ResultCheckDeps
  readonly #mentioned: MentionedResults
  readonly #sources = new Map<string, string[]>()
  /** Raised by every change of the waiting or the mentioned results. */
  #epoch = 0
  #idleTimer: ReturnType<typeof setTimeout> | undefined

  constructor(deps: ResultCheckDeps) {
    this.#deps = deps
    this.#mentioned = new MentionedResults(deps.jarn, () => this.#changed())
  }

  /** Returns the function that detaches the reminder and stops it. */
  attachStore(storage: PageStorage): () => void {
    const detach = this.#mentioned.attach(storage)
    return () => {
      detach()
      this.clear()
    }
  }

  /** Takes a source's whole list. A result that is no longer uncertain is fresh should it become so again. */
  updateSource(source: 'background' | 'terminal', list: readonly { id: string; outcome?: string }[]): void {
    const idsWhere = (uncertain: boolean) =>
      list.filter(({ outcome }) => (outcome === 'uncertain') === uncertain).map(({ id }) => id)
    this.#sources.set(source, idsWhere(true))
    this.#mentioned.mark(idsWhere(false), false)
    this.#changed()
    void this.#mentioned.refresh()
  }

  /** The user was told of these results in another way. */
  noteMentioned(ids: readonly string[]): void {
    this.#mentioned.mark(ids, true)
  }

  /** Returns the line to add to another one in passing, if there is one. Its results then count as mentioned. */
  take(): string | null {
    if (this.#deps.isUserOccupied() || !this.#hasFresh()) return null
    const waiting = this.#waiting()
    this.noteMentioned(waiting)
    return resultCheckLine(waiting.length, false)
  }

  clear(): void {
    this.#sources.clear()
    this.#changed()
  }

  #waiting(): string[] {
    return [...new Set([...this.#sources.values()].flat())]
  }

  #hasFresh(): boolean {
    return this.#waiting().some((id) => !this.#mentioned.has(id))
  }

  #changed(): void {
    this.#epoch += 1
    this.#armIdle(IDLE_SETTLE_MS)
  }

  #armIdle(delayMs: number): void {
    if (!this.#hasFresh()) {
      clearTimeout(this.#idleTimer)
      this.#idleTimer = undefined
      return
    }
    this.#idleTimer ??= setTimeout(async () => {
      this.#idleTimer = undefined
      if (!this.#deps.speechContractOn()) return
      await this.#tryIdle()
      this.#armIdle(IDLE_RETRY_MS)
    }, delayMs)
  }

  async #tryIdle(): Promise<void> {
    const { jarn, isBusy, isUserOccupied, say } = this.#deps
    const isFree = () => !isBusy() && !isUserOccupied()
    if (!isFree()) return
    await this.#mentioned.refresh()
    if (!this.#hasFresh()) return
    const epoch = this.#epoch
    // A call app in front counts as a meeting.
    const quiet = await jarn.resultCheckQuiet().catch(() => null)
    if (epoch !== this.#epoch || quiet?.locked || quiet?.inMeeting || !isFree()) return
    const waiting = this.#waiting()
    if (attempt(() => say(resultCheckLine(waiting.length, true)), false)) this.noteMentioned(waiting)
  }
}
