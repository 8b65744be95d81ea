/*
 * Answers an ask about one service without the loop: the ask is matched to a service and a verb,
 * the state of its connection is looked up, and the result is shown as a local answer. A result
 * with a parked notice leaves an offer that waits for the user's reply; when a resume event comes,
 * the ask it names is started again as a new task. Waiting on the bridge can outlast a run, so the
 * run number is compared again before an answer is shown. The offers and the walk outlive a single
 * run, and an account reset drops them.
 */
import { type LocalAsk, readLocalAsk } from '../../../../../shared/asks/local-sources/local-ask.ts'
import { asksForMessages } from '../../../../../shared/asks/local-sources/messages-ask.ts'
import {
  CONNECTOR_WALK_OFFER,
  type ConnectorAskResult,
  type ConnectorResumeEvent,
  type ConnectorWalk,
  OPEN_ONE_OFFER,
} from '../../../../../shared/connectors/asks.ts'
import { type LocalAccessNotice, MESSAGES_READ_OFFER } from '../../../../../shared/connectors/local-access.ts'
import type { ConnectorView } from '../../../../../shared/connectors/views.ts'
import { wholeWords } from '../../../../../shared/util/phrase-pattern.ts'
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import { detectConnectorAsk, namesSeveralServices } from '../../../ask-kinds/connectors/detect.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import type { AskIntake } from '../../../intake/ask-intake.ts'
import { readOfferReply } from '../../../intake/reply-claims.ts'
import type { NextStepOffer } from '../../../task/guide-state.ts'
import { AccessOffers, accessAction } from './access-offer.ts'
import { offerOf, ParkedOffers, parkedAction, serviceToConnect } from './parked-offer.ts'

/** An ask that goes on later than this would surprise the user. */
const RESUME_MAX_WAIT_MS = 10 * 60_000
/**
 * Both the ask that the offered yes stands for and the text that answerFromService compares the
 * next ask with, so the two uses must stay the same string.
 */
const WALK_ASK = 'Take me through them'
/**
 * Limits the speech alone; the card still gets all the items.
 */
const WALK_SPOKEN_MAX = 5

type Answered = Extract<ConnectorAskResult, { outcome: 'answered' }>

interface ServiceAsksDeps {
  jarn: Pick<Window['jarn'], 'localAccessAllow' | 'onIslandHidden'>
  connectors: Window['jarnConnectors']
  controller: GuideController
  intake: Pick<AskIntake, 'claims'>
}

/** What a yes to the question at the end of the answer does. */
function nextStepOf(walk: ConnectorWalk | undefined): NextStepOffer | null {
  // A missing walk and an empty one both end in null, so no question follows. Two or more items
  // offer the walk, while a single item is offered only if it has a URL to open.
  const [first, second] = walk?.items ?? []
  if (second) return { ask: WALK_ASK, line: CONNECTOR_WALK_OFFER }
  return first?.url ? { ask: `Open ${first.url}`, line: OPEN_ONE_OFFER } : null
}

/** Reminders belong to the same source as the calendar. */
const localService = ({ source }: LocalAsk) => ({
  service: source === 'reminders' ? 'calendar' : source,
  verb: 'read' as const,
  name: `your ${source}`,
})

const MESSAGES_READ: LocalAccessNotice = { source: 'messages_read', button: 'Allow' }
const MESSAGES = { service: 'messages', verb: 'read', name: 'your messages' } as const

function matchOf(ask: string, local: LocalAsk | null) {
  // A local ask wins over the other two readings. One with the source "reminders" gives the
  // service "calendar" but the name "your reminders", and detectConnectorAsk is not consulted.
  if (local) return localService(local)
  return asksForMessages(ask) ? MESSAGES : detectConnectorAsk(ask)
}

/**
 * A service that was never connected and one whose sign-in has lapsed count alike here, so either
 * can lead to an offer.
 */
const isUsable = ({ connection }: ConnectorView) => connection !== undefined && !connection.needsReauth

/** Answers asks that plainly read or change one connected service, and offers to connect one that is not. */
export function mountServiceAsks({ jarn, connectors, controller, intake }: ServiceAsksDeps): () => void {
  const { task, island, local, session, speaker, telemetry } = controller
  const offers = new ParkedOffers(controller, connectors, showConnected)
  const accessOffers = new AccessOffers(controller, jarn.localAccessAllow)
  /** The services that Jarn has offered to connect. While the user leaves it at that, later asks go to the loop. */
  const offered = new Set<string>()
  // Each answer that show() puts up overwrites this, also with undefined, so an answer without a
  // walk ends the older one.
  let walk: ConnectorWalk | undefined
  // The source of the last ask that a service answered. goOn needs it because the task may hold
  // another ask by the time a resume event comes.
  let source = 'typed'

  async function serviceOf(ask: string) {
    const local = readLocalAsk(ask, Date.now())
    const match = matchOf(ask, local)
    // An ask about two services needs the planner.
    if (!match || (!local && namesSeveralServices(ask))) return undefined
    // A failed listing counts as an empty one: no view is found, and the ask goes unclaimed
    // instead of throwing.
    const views = await connectors.list({ routing: true }).catch(() => [])
    // The user took the offer. Another one follows when the sign-in expires.
    for (const view of views) if (isUsable(view)) offered.delete(view.service)
    // "My Lighthouse notes" may be a server of the user's own. The planner knows its tools.
    if (views.some((each) => each.addedByUser && isUsable(each) && wholeWords(each.name).test(ask)))
      return undefined
    const view = views.find(({ service }) => service === match.service)
    // A usable service passes even if it was offered before. An unusable one passes until show()
    // has put it in `offered`; the next ask for it then gets undefined here.
    return view && (isUsable(view) || !offered.has(view.service)) ? { ...match, view } : undefined
  }

  function show({ text, parked, card, source: from, ...result }: Answered, view: ConnectorView): void {
    const { say = text, access, embeds = [], files = null, copyTargets = [] } = result.local ?? {}
    if (access) accessOffers.set(access)
    const needsKey = view.staticKey !== undefined
    walk = result.walk
    // A notice on hold does not count as an offer made, so the next ask for the service is still
    // tried.
    if (parked && !parked.hold) offered.add(view.service)
    // Without a parked notice this sets undefined, so that a later yes is not read as the reply to
    // an older offer.
    offers.set(parked && { notice: parked, needsKey, run: task.runId })
    // There is one place for an action, and a parked notice takes it ahead of an access notice
    // when the result brings both.
    local.finishLocal(text, {
      say,
      standing: true,
      nextStep: nextStepOf(walk),
      shown: {
        answerEmbeds: embeds,
        answerFiles: files,
        answerCopyTargets: copyTargets,
        answerServiceCard: card ?? null,
        answerServiceSource: from ?? null,
        answerAction: parked ? parkedAction(parked, needsKey) : access ? accessAction(access) : null,
      },
    })
  }

  function takeThrough({ service, items, more = 0, listUrl }: ConnectorWalk): void {
    const spoken = items.slice(0, WALK_SPOKEN_MAX).map(({ title }) => title)
    // With 8 items and `more` at 2, five titles are spoken and the rest is 8 - 5 + 2 = 5, said as
    // "And 5 more."
    const rest = items.length - spoken.length + more
    local.finishLocal(`In ${service}:`, {
      say: [...spoken, ...(rest > 0 ? [`And ${rest} more.`] : [])].join('. '),
      standing: true,
      nextStep: null,
      shown: { answerServiceCard: { service, kind: 'found', items, more } },
      ...(listUrl && { links: [{ label: `All in ${service}`, url: listUrl }] }),
    })
  }

  async function showConnected(service: string, name: string): Promise<void> {
    // Noted before the listing is awaited, so that this line cannot land on the island of a newer
    // ask.
    const run = task.runId
    const views = await connectors.list({ routing: true }).catch(() => [])
    if (task.stale(run)) return
    // Only an explicit false counts. A view without a readChoice, or a failed listing, gets the
    // plain line.
    const isReadingOff = views.some((view) => view.service === service && view.readChoice?.on === false)
    const answer = `${name} is connected.${isReadingOff ? ` ${MESSAGES_READ_OFFER}` : ''}`
    if (isReadingOff) {
      accessOffers.set(MESSAGES_READ)
      speaker.voice(answer)
    }
    island.islandUpdate({ answer, answerAction: isReadingOff ? accessAction(MESSAGES_READ) : null })
  }

  /** Answers "connect Linear". */
  async function offerToConnect(ask: string, run: number): Promise<boolean> {
    // The word test spares other asks a listing. The word boundaries keep "connected" and
    // "disconnect" out.
    if (!/\bconnect\b/i.test(ask)) return false
    const view = serviceToConnect(ask, await connectors.list({ routing: true }).catch(() => []))
    if (!view || task.stale(run)) return false
    const needsKey = view.staticKey !== undefined
    // Stays undefined for a usable service, which clears any older offer and leaves the answer
    // without a button.
    const notice = isUsable(view) ? undefined : offerOf(view)
    offers.set(notice && { notice, needsKey, run })
    const line = needsKey
      ? `${view.name} is connected with a key.`
      : `Tap Connect ${view.name} or say connect.`
    telemetry.routeLog('connector', view.service)
    local.finishLocal(notice ? line : `${view.name} is already connected.`, {
      standing: true,
      nextStep: null,
      shown: { answerAction: notice ? parkedAction(notice, needsKey) : null },
    })
    telemetry.finalizeTask('connector', 'done')
    return true
  }

  async function answerFromService(run: number): Promise<boolean> {
    const { userAsk, taskAskId: id } = task
    if (walk && userAsk === WALK_ASK) {
      telemetry.routeLog('local', 'service-walk')
      takeThrough(walk)
      telemetry.finalizeTask('local', 'done')
      return true
    }
    // Comes before serviceOf, which turns away an unconnected service that was offered before. A
    // plain "connect" gets its offer again.
    if (await offerToConnect(userAsk, run)) return true
    const found = await serviceOf(userAsk)
    if (!found || task.stale(run)) return false
    const { service, name, verb, view } = found
    island.narrate(verb === 'read' ? `Looking in ${name}` : `Working in ${name}`)
    const cancel = () => void connectors.cancelAsk(id).catch(() => {})
    // A new ask or a teardown cancels the request by the id noted above. The watchers go as soon
    // as it settles, so a later ask does not cancel a finished one.
    const stopWatching = releaseAll(task.onBegin(cancel), controller.onTeardown(cancel))
    const result = await connectors.ask({ id, ask: userAsk, service, verb }).catch(() => undefined)
    stopWatching()
    // The service has been asked by now, so the stale run is claimed and closed as aborted under
    // its own number instead of being passed on.
    if (task.stale(run)) {
      telemetry.finalizeTask('connector', 'aborted', {}, run)
      return true
    }
    if (result?.outcome !== 'answered') return false
    source = task.source
    telemetry.routeLog('connector', service)
    show(result, view)
    telemetry.finalizeTask('connector', 'done')
    return true
  }

  function goOn(event: ConnectorResumeEvent): void {
    offers.set(undefined)
    task.stoppedReceipt = null
    if (event.ok) void controller.start(event.ask, { source })
    else {
      local.finish(event.line, event.line)
      // The user may just have closed the island.
      island.islandShow()
    }
  }

  // Tells whether the ask went on. While a task is active the promise stays set, and hiding the
  // island tries again. Once the task is free the promise is cleared before the age check, so it
  // is used up either way.
  function goOnWhenFree(event: ConnectorResumeEvent, at: number): boolean {
    if (task.getState().active) return false
    session.promisedAnswer = null
    if (Date.now() - at > RESUME_MAX_WAIT_MS) return false
    goOn(event)
    return true
  }

  return releaseAll(
    controller.askClaims.register('services', { asTask: answerFromService }),
    intake.claims.register('parked-ask', (text) =>
      offers.question === undefined
        ? accessOffers.takeReply(text)
        : readOfferReply(
            text,
            controller,
            () => offers.question,
            (reply) => offers.takeReply(reply),
          ),
    ),
    task.onBegin(() => accessOffers.clear()),
    connectors.onAccessGranted(({ source }) => accessOffers.granted(source)),
    connectors.onResume((event) => {
      // The time of arrival, not of the retry, so repeated tries do not lengthen the wait.
      const at = Date.now()
      session.promisedAnswer = () => goOnWhenFree(event, at)
      session.promisedAnswer()
    }),
    jarn.onIslandHidden(() => session.promisedAnswer?.()),
    controller.onAccountReset(() => {
      // A promise left standing would start its ask under the next account.
      offers.set(undefined)
      accessOffers.clear()
      offered.clear()
      walk = undefined
      session.promisedAnswer = null
    }),
  )
}
