import type { LocalAccessNotice, LocalAccessSource } from '../../../../../shared/connectors/local-access.ts'
import { LOCAL_ACCESS_PREFIX, type ParkedAction } from '../../../../../shared/island/records.ts'
import { yesOrNo } from '../../../../../shared/replies/plain-reply.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const MAX_WAIT_MS = 10 * 60_000
const SETTINGS_LINE = "Turn on Jarn there, and I'll go on after that."

interface WaitingAsk {
  access: LocalAccessNotice
  ask: string
  /** How the user asked. */
  via: string
  since: number
}

export const accessAction = ({ source, button }: LocalAccessNotice): ParkedAction => ({
  kind: 'allow',
  label: button,
  service: source,
  parkId: `${LOCAL_ACCESS_PREFIX}${source}`,
})

/** Holds the ask that waits until the user has let Jarn read their calendar, reminders, contacts or messages. */
export class AccessOffers {
  readonly #controller: GuideController
  readonly #allow: Window['jarn']['localAccessAllow']
  #waiting: WaitingAsk | undefined

  constructor(controller: GuideController, allow: Window['jarn']['localAccessAllow']) {
    this.#controller = controller
    this.#allow = allow
  }

  set(access: LocalAccessNotice): void {
    const { userAsk: ask, source: via } = this.#controller.task
    this.#waiting = { access, ask, via, since: Date.now() }
  }

  clear(): void {
    this.#waiting = undefined
  }

  /** What the card asks, for the model. */
  get question(): string | undefined {
    const waiting = this.#current()
    return waiting && `May I read your ${waiting.access.source.replace('_read', '')}?`
  }

  /** Returns false when the text is no reply to the card. */
  takeReply(text: string): boolean {
    const waiting = this.#current()
    const answer = waiting ? yesOrNo(text, { verbs: ['allow'] }) : null
    if (!waiting || !answer) return false
    if (answer === 'yes') void this.#accept(waiting)
    else {
      this.clear()
      this.#controller.session.endGuideSession()
    }
    return true
  }

  /** Runs the ask again once it can be answered. */
  granted(source: LocalAccessSource): void {
    const waiting = this.#current()
    if (waiting?.access.source !== source) return
    this.clear()
    void this.#controller.start(waiting.ask, { source: waiting.via })
  }

  #current(): WaitingAsk | undefined {
    if (this.#waiting && Date.now() - this.#waiting.since > MAX_WAIT_MS) this.clear()
    return this.#waiting
  }

  async #accept(waiting: WaitingAsk): Promise<void> {
    const { island, speaker } = this.#controller
    const { ok, error = '', openedSettings } = await this.#allow(waiting.access.source)
    const line = openedSettings ? SETTINGS_LINE : error
    if (!line || this.#waiting !== waiting) return
    island.islandUpdate({ answer: line, answerAction: ok ? null : accessAction(waiting.access) })
    speaker.voice(line)
  }
}
