import type { LocalAccessNotice, LocalAccessSource } from '../../../../../shared/connectors/local-access.ts'
import { LOCAL_ACCESS_PREFIX, type ParkedAction } from '../../../../../shared/island/records.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { type ReplyReading, readByModel, readPlainly } from '../../../task/questions/reply-reader.ts'

const MAX_WAIT_MS = 10 * 60_000
const CHOICES = ['Yes', 'No']
/** The card asks "Want me to turn it on? Tap Allow or say yes." */
const ALLOW_VERBS = ['allow', 'turn on', 'turn it on']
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

  /**
   * Whether the text is a reply to the card. The model reads all words that are not plain, because the planner can't give
   * the access.
   */
  takeReply(text: string): boolean | Promise<boolean> {
    const waiting = this.#current()
    if (!waiting) return false
    const question = `May I read your ${waiting.access.source.replace('_read', '')}?`
    const open = { question, choices: CHOICES, asked: { choices: CHOICES, verbs: ALLOW_VERBS } }
    const plain = readPlainly(text, open)
    if (plain) return this.#take(plain, waiting)
    return readByModel(text, open, this.#controller.readChoice).then((reading) =>
      this.#take(reading, waiting),
    )
  }

  /** Runs the ask again once it can be answered. */
  granted(source: LocalAccessSource): void {
    const waiting = this.#current()
    if (waiting?.access.source !== source) return
    this.clear()
    void this.#controller.start(waiting.ask, { source: waiting.via })
  }

  #take(reading: ReplyReading, waiting: WaitingAsk): boolean {
    if (reading.kind === 'other' || this.#current() !== waiting) return false
    if (reading.kind !== 'choice') this.#controller.island.islandUpdate({ transcript: '', thinking: false })
    else if (reading.choice === CHOICES[0]) void this.#accept(waiting)
    else {
      this.clear()
      this.#controller.session.endGuideSession()
    }
    return true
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
