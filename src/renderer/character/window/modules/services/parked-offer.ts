import type { HoldKind, ParkedAskNotice } from '../../../../../shared/connectors/asks.ts'
import type { ParkedAction } from '../../../../../shared/island/records.ts'
import { isConfirmReply } from '../../../../../shared/replies/short-lines.ts'
import { escapeRegExp } from '../../../../../shared/util/phrase-pattern.ts'
import { confirmReply } from '../../../confirm/replies.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const HOLD_LABELS: Record<HoldKind, string> = { writes_off: 'Turn on changes', changed_tools: 'Allow' }
const CONNECTING_LINE = "Finish signing in in your browser, and I'll go on after that."

interface ParkedOffer {
  notice: ParkedAskNotice
  /** The service is connected with a key, which the user pastes in the Connections window. */
  needsKey: boolean
  /** The run whose answer makes the offer. */
  run: number
}

export function parkedAction({ id, service, name, hold }: ParkedAskNotice, needsKey: boolean): ParkedAction {
  const target = { parkId: id, service }
  if (hold) return { ...target, kind: 'allow', label: HOLD_LABELS[hold.kind] }
  return needsKey
    ? { ...target, kind: 'paste-key', label: 'Add key' }
    : { ...target, kind: 'connect', label: `Connect ${name}` }
}

const saysConnect = (reply: string, name: string): boolean =>
  new RegExp(
    `^(?:(?:yes|yeah|ok|okay|sure|please)[,.!]* )*(?:re)?connect(?: (?:it|that|to it|(?:to )?(?:my )?${escapeRegExp(name)}))?(?:,? (?:now|please|then))*[.!]*$`,
    'i',
  ).test(reply.trim())

/** Reads what the user says or types to the card that offers to connect a service or to allow something there. */
export class ParkedOffers {
  readonly #controller: GuideController
  readonly #connectors: Pick<Window['jarnConnectors'], 'connect' | 'allowHold' | 'dropParked' | 'openWindow'>
  #offer: ParkedOffer | undefined

  constructor(controller: GuideController, connectors: Window['jarnConnectors']) {
    this.#controller = controller
    this.#connectors = connectors
  }

  set(offer: ParkedOffer | undefined): void {
    this.#offer = offer
  }

  /** Returns false when the text is no reply to an offer that is on show. */
  takeReply(text: string): boolean {
    const { task, session } = this.#controller
    const offer = this.#offer
    if (!offer || task.stale(offer.run) || Date.now() >= offer.notice.expiresAt) return false
    const { id, name, hold } = offer.notice
    const accepts = (!hold && saysConnect(text, name)) || confirmReply(text, isConfirmReply)
    if (accepts === null) return false
    this.#offer = undefined
    if (accepts) void this.#accept(offer)
    else {
      void this.#connectors.dropParked(id, 'cancel').catch(() => {})
      session.endGuideSession()
    }
    return true
  }

  async #accept(offer: ParkedOffer): Promise<void> {
    const { task, island, speaker } = this.#controller
    const { connect, allowHold, openWindow } = this.#connectors
    const { id, service, hold } = offer.notice
    if (offer.needsKey && !hold) {
      await openWindow({ show: 'service', service })
      return
    }
    if (!hold) {
      island.islandUpdate({ answer: CONNECTING_LINE, answerAction: null })
      speaker.voice(CONNECTING_LINE)
    }
    const outcome = await (hold ? allowHold(id) : connect(service))
    if (outcome.ok || task.stale(offer.run)) return
    this.#offer = offer
    island.islandUpdate({
      answer: outcome.error,
      answerAction: parkedAction(offer.notice, offer.needsKey),
    })
    speaker.voice(outcome.error)
  }
}
