import type { HoldKind, ParkedAskNotice } from '../../../../../shared/connectors/asks.ts'
import { catalogRow } from '../../../../../shared/connectors/catalog/catalog.ts'
import { isOnThisComputer } from '../../../../../shared/connectors/guide/this-computer.ts'
import type { ConnectorView } from '../../../../../shared/connectors/views.ts'
import type { ParkedAction } from '../../../../../shared/island/records.ts'
import { yesOrNo } from '../../../../../shared/replies/plain-reply.ts'
import { escapeRegExp } from '../../../../../shared/util/phrase-pattern.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const HOLD_LABELS: Record<HoldKind, string> = { writes_off: 'Turn on changes', changed_tools: 'Allow' }
const connectingLine = (service: string) =>
  `${isOnThisComputer(service) ? 'If macOS asks, choose Allow' : 'Finish signing in in your browser'}, and I'll go on after that.`
const OFFER_MS = 10 * 60_000

interface ParkedOffer {
  notice: ParkedAskNotice
  /** The service is connected with a key, which the user pastes in the Connections window. */
  needsKey: boolean
  /** The run whose answer makes the offer. */
  run: number
}

export function parkedAction({ id, service, name, hold }: ParkedAskNotice, needsKey: boolean): ParkedAction {
  const target = { ...(id && { parkId: id }), service }
  if (hold) return { ...target, kind: 'allow', label: HOLD_LABELS[hold.kind] }
  return needsKey
    ? { ...target, kind: 'paste-key', label: 'Add key' }
    : { ...target, kind: 'connect', label: `Connect ${name}` }
}

const CONNECT_ASK =
  /^(?:(?:please|(?:can|could) you)\s+)?(?:re)?connect (?:(?:jarn )?(?:to|with) )?(?:my )?(.+?)(?:,? (?:now|please))*[.!?]*$/i

/** The service that an ask wants to have connected, such as "connect Linear". */
export function serviceToConnect(ask: string, views: readonly ConnectorView[]): ConnectorView | undefined {
  const wanted = CONNECT_ASK.exec(ask.trim())?.[1]?.toLowerCase()
  if (!wanted) return undefined
  const names = ({ service, name }: ConnectorView) => [name, ...(catalogRow(service)?.keywords ?? [])]
  return views.find((view) => names(view).some((name) => name.toLowerCase() === wanted))
}

/** An offer for which no ask waits. */
export const offerOf = ({ service, name }: ConnectorView): ParkedAskNotice => ({
  id: '',
  service,
  name,
  expiresAt: Date.now() + OFFER_MS,
})

const saysConnect = (reply: string, name: string): boolean =>
  new RegExp(
    `^(?:(?:yes|yeah|ok|okay|sure|please)[,.!]* )*(?:re)?connect(?: (?:it|that|to it|(?:to )?(?:my )?${escapeRegExp(name)}))?(?:,? (?:now|please|then))*[.!]*$`,
    'i',
  ).test(reply.trim())

/** Reads what the user says or types to the card that offers to connect a service or to allow something there. */
export class ParkedOffers {
  readonly #controller: GuideController
  readonly #connectors: Pick<Window['jarnConnectors'], 'connect' | 'allowHold' | 'dropParked' | 'openWindow'>
  readonly #onConnected: (service: string, name: string) => unknown
  #offer: ParkedOffer | undefined

  /** `onConnected` is called after a sign-in for which no ask waited. */
  constructor(
    controller: GuideController,
    connectors: Window['jarnConnectors'],
    onConnected: (service: string, name: string) => unknown,
  ) {
    this.#controller = controller
    this.#connectors = connectors
    this.#onConnected = onConnected
  }

  set(offer: ParkedOffer | undefined): void {
    this.#offer = offer
  }

  /** What the offer on show asks, such as "Connect Linear?". */
  get question(): string | undefined {
    const { notice, needsKey } = this.#shown ?? {}
    return notice && `${parkedAction(notice, needsKey === true).label}?`
  }

  get #shown(): ParkedOffer | undefined {
    const offer = this.#offer
    const isOver = !offer || this.#controller.task.stale(offer.run) || Date.now() >= offer.notice.expiresAt
    return isOver ? undefined : offer
  }

  /** Returns false when the text is no reply to an offer that is on show. */
  takeReply(text: string): boolean {
    const { session } = this.#controller
    const offer = this.#shown
    if (!offer) return false
    const { id, name, hold } = offer.notice
    const answer = !hold && saysConnect(text, name) ? 'yes' : yesOrNo(text)
    if (!answer) return false
    this.#offer = undefined
    if (answer === 'yes') void this.#accept(offer)
    else {
      void this.#connectors.dropParked(id, 'cancel').catch(() => {})
      session.endGuideSession()
    }
    return true
  }

  async #accept(offer: ParkedOffer): Promise<void> {
    const { task, island, speaker } = this.#controller
    const { connect, allowHold, openWindow } = this.#connectors
    const { id, service, name, hold } = offer.notice
    if (offer.needsKey && !hold) {
      await openWindow({ show: 'service', service })
      return
    }
    if (!hold) {
      const line = connectingLine(service)
      island.islandUpdate({ answer: line, answerAction: null })
      speaker.voice(line)
    }
    const outcome = await (hold ? allowHold(id) : connect(service))
    if (task.stale(offer.run)) return
    if (outcome.ok) {
      // Otherwise the ask that waited goes on.
      if (!id) this.#onConnected(service, name)
      return
    }
    this.#offer = offer
    island.islandUpdate({
      answer: outcome.error,
      answerAction: parkedAction(offer.notice, offer.needsKey),
    })
    speaker.voice(outcome.error)
  }
}
