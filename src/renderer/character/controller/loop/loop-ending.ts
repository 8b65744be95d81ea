/*
 * Finishes a loop ask in one of several ways: a guide, a workspace order, a lesson, a result card,
 * a question or a line that says it did not finish. The answer text comes from the ask's events
 * first and from the outcome's spoken lines second. A guide or a workspace order that was carried
 * out leaves early. The other ways update the island first, then leave a receipt, then write
 * history and telemetry. The choiceOffer field outlives the ask: LoopAsks reads it when it sends
 * the next one and then clears it.
 */
import type { IslandState } from '../../../../shared/island/state.ts'
import type { WorkspaceOrder } from '../../../../shared/loop/events.ts'
import type { LoopOutcome } from '../../../../shared/loop/outcome.ts'
import { isActingTool } from '../../../../shared/loop/steps.ts'
import { asksForSecret } from '../../../../shared/memory/looks-secret.ts'
import { choiceNamed } from '../../../../shared/replies/choices.ts'
import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { wholeWords } from '../../../../shared/util/phrase-pattern.ts'
import type { Coach } from '../../coach/coach.ts'
import type { ChoiceOffer } from '../../confirm/replies.ts'
import { askCounters, noteAsk } from '../../diagnostics/ask-diagnostics.ts'
import type { Explanations } from '../../explain/explanations.ts'
import { demoAskFor } from '../../offers/demo-ask.ts'
import { withNextStepLine } from '../../offers/next-step.ts'
import type { DatedOffer } from '../../offers/task-offers.ts'
import {
  closingLine,
  doOutcomeReceipt,
  historyOutcome,
  isSubstantive,
  UNFINISHED_LINE,
  unheardAnswerLine,
  withChangesBeside,
  withReplacedLine,
} from '../../outcomes/closing-lines.ts'
import { loopEndSurface } from '../../outcomes/end-surface.ts'
import type { AdvisorNotes, TeachView } from '../../outcomes/lesson.ts'
import type { EndingDeps, LocalFinish } from '../../outcomes/local-finish.ts'
import { finished } from '../../task/guide-state.ts'
import { NO_TASK } from '../../task/island/patches.ts'
import type { OwnWords } from '../../task/own-words.ts'
import { choiceOptions } from '../../task/questions/web-addresses.ts'
import { answerFirst, spokenHeadline } from '../../task/speech/headline.ts'
import { taskOutcomeOf } from '../../task/task-outcome.ts'
import type { TaskTelemetry } from '../../task/task-telemetry.ts'
import { answerCardPatch, extrasPatch, type LoopAsk, type StartOptions } from './loop-ask.ts'

const LOOP_QUESTION_HOLD_MS = 120_000
const RECEIPT_LINGER_MS = 8000
const UNAPPROVED_LINE = "I didn't get an answer, so I didn't do that."

/** Nobody replied to a confirm card in time. */
const isUnapproved = (outcome?: LoopOutcome) =>
  outcome?.status === 'needs_user' && outcome.why === 'no_answer'

interface LoopEndingDeps extends EndingDeps {
  telemetry: TaskTelemetry
  coach: Pick<Coach, 'startGuide'>
  explanations: Pick<Explanations, 'drawingOwnsWrapUp'>
  local: Pick<LocalFinish, 'acknowledge'>
  presentLesson(view: TeachView, more: IslandState): void
  noteFor: AdvisorNotes['noteFor']
  ownWords: Pick<OwnWords, 'note'>
  start(ask: string, options: StartOptions): void
  /** Carries out an order that the plan handed back. Returns false when nothing here can. */
  carryOutWorkspace(order: WorkspaceOrder): boolean
}

/** The text of the ask's answer step, or the line that the loop spoke as its answer when nothing acted. */
export function answerOf(ask: LoopAsk, outcome: LoopOutcome | undefined): string {
  // An answer event wins even when its text is empty, because its extras may be all there is to
  // show. Callers therefore test ask.answer as well as the returned text.
  if (ask.answer) return ask.answer.text
  // The last answer line counts. With done_basis 'answer' and spoken lines of the kinds ack,
  // answer, step, answer, the fourth is taken; with another basis the result is an empty string.
  const line =
    outcome?.done_basis === 'answer' ? outcome.spoken.findLast(({ kind }) => kind === 'answer') : undefined
  return line?.shown ?? line?.text ?? ''
}

/** A progress line or an earlier answer would hide that the ask did not finish. */
function unfinishedLine(outcome: LoopOutcome | undefined): string {
  // Works on a filtered copy, so the outcome that goes on to history and telemetry keeps all its
  // spoken lines.
  const spoken = outcome?.spoken.filter(({ kind }) => kind !== 'step' && kind !== 'answer') ?? []
  return closingLine(outcome && { ...outcome, spoken }, '')
}

/** Turns the outcome of the current loop ask into what the user is left with, and closes its task. */
export class LoopEnding {
  /** The choices that the last ask left on the island. */
  choiceOffer: ChoiceOffer | null = null
  readonly #deps: LoopEndingDeps

  constructor(deps: LoopEndingDeps) {
    this.#deps = deps
  }

  /**
   * The order matters. The route is committed and the held question dropped before a surface is
   * chosen, since #askUser may put up a new question that a later drop would remove. The guide and
   * workspace branches return without closeTask, so the task is not closed here in those cases.
   */
  end(ask: LoopAsk, outcome: LoopOutcome | undefined): void {
    const { task, questions, telemetry, coach } = this.#deps
    telemetry.commitLoopRoute(ask.askId, outcome?.mode, 'outcome')
    questions.drop()
    const answer = answerOf(ask, outcome)
    const surface = loopEndSurface({
      answer,
      outcome,
      mode: outcome?.mode,
      guideHeld: ask.guide !== undefined,
      onlyAnswers: !outcome?.steps.some(({ tool }) => isActingTool(tool)),
      ask: task.userAsk,
    })
    if (surface === 'guide' && ask.guide) {
      void coach.startGuide(ask.guide)
      return
    }
    // carryOutWorkspace is called only for an outcome that is done. When it returns false, the ask
    // goes on to be shown like any other.
    if (ask.workspace && outcome?.status === 'done' && this.#deps.carryOutWorkspace(ask.workspace)) return

    task.active = false
    // The first match decides. A done outcome shows its result even if it also carries a question,
    // and a stopped one never asks its question but goes to #showUnfinished.
    if (surface === 'lesson') this.#showLesson(ask, answer)
    else if (outcome?.status === 'done') this.#showResult(ask, outcome, answer)
    else if (outcome?.question && outcome.status !== 'stopped') this.#askUser(ask, outcome, outcome.question)
    else this.#showUnfinished(ask, outcome)
    this.#leaveReceipt(ask, outcome, answer)
    this.closeTask(ask, outcome, answer)
  }

  /** Says on the resting island what an ask did that acted. */
  #leaveReceipt(ask: LoopAsk, outcome: LoopOutcome | undefined, answer: string): void {
    const { task, island } = this.#deps
    // An ask that waits for a reply is not over, and one that only read or answered has done
    // nothing to report.
    if (outcome?.question || !outcome?.steps.some(({ tool }) => isActingTool(tool))) return
    // Judged by taskOutcomeOf and not by the status alone, so an outcome with status 'done' can
    // still come out as not ok. Its receipt then uses the answer as the failure text.
    const ok = taskOutcomeOf(outcome).outcome === 'done'
    // The steps behind an answer may only have read something.
    if (ok && (ask.answer || answer) && !outcome.reports?.length) return
    const failure = outcome.status === 'done' ? answer : unfinishedLine(outcome)
    const text = ok ? doOutcomeReceipt(outcome, '', task.shownAsk) : failure
    if (text) island.islandUpdate({ taskReceipt: { askId: ask.askId, text, ok } })
  }

  /** Records the ask and reports its end. */
  closeTask(ask: LoopAsk, outcome: LoopOutcome | undefined, answer: string): void {
    // LoopAsks also calls this directly, without end(), when an ask about a paused confirm card
    // has been answered and that card goes up again. It must therefore not rely on anything that
    // the show methods set.
    const { task, telemetry } = this.#deps
    const result = taskOutcomeOf(outcome)
    const ended = result.outcome
    if (outcome?.why === 'planner_failed_timeout') askCounters().routeTimeout = true
    // A task whose state holds a teach view counts as recorded, so a second history entry is not
    // written for it.
    const isAnswerRecorded = task.getState().teach !== undefined
    if (!isAnswerRecorded) this.#record(ask, outcome, answer, ended === 'done' || ended === 'needs_input')
    noteAsk({
      endReason: result.why,
      endErrorClass: result.errorClass,
      abortCause: outcome?.status === 'stopped' ? outcome.stopCause : undefined,
      effectVerified: outcome?.done_basis === 'verified' || undefined,
    })
    // The run is passed along because the ask may not belong to the first run it started with: a
    // paused ask gets a new one when it resumes.
    telemetry.finalizeTask('loop', ended, { turns: outcome?.turns, ...result.extra }, ask.run)
  }

  #record(ask: LoopAsk, outcome: LoopOutcome | undefined, answer: string, ok: boolean): void {
    const { task, island, appendConvo } = this.#deps
    const extras = ask.answer?.extras
    // Built only to get the same title and sections that the card derives; nothing is put on the
    // island here.
    const card = answerCardPatch(answer, task.shownAsk, extras)
    const isDone = outcome?.status === 'done'
    // Only a finished ask passes its answer to the history line. Any other passes an empty string
    // and is stored as open.
    appendConvo(historyOutcome(outcome, isDone ? answer : '', task.shownAsk), ok, {
      saidAs: 'answer',
      askId: ask.askId,
      isOpen: outcome?.status !== 'done',
      answer: {
        title: card.answerTitle,
        answer: card.answer,
        sections: card.answerSections,
        definitions: extras?.definitions,
      },
      links: extras?.links ?? outcome?.links,
      apps: outcome?.apps ?? island.touchedApps(),
      memories: outcome?.memories,
      actions: outcome?.steps
        .filter(({ tool }) => isActingTool(tool))
        .map(({ tool, state }) => ({ tool, label: tool, state })),
    })
  }

  #showResult(ask: LoopAsk, outcome: LoopOutcome, answer: string): void {
    const { task, offers, session, noteFor } = this.#deps
    // This single receipt serves both branches: as the card's text when there is an answer, and as
    // the whole message when the ask only acted.
    const message = doOutcomeReceipt(outcome, answer, task.shownAsk)
    const ok = taskOutcomeOf(outcome).outcome === 'done'
    if (ask.answer || answer) {
      // A card may consist of its extras alone, and then needs no receipt as its text.
      const shown = answer.trim() ? message : ''
      // The receipt that takes the place of an empty phrase names the changes already.
      const text = isSubstantive(answer) ? withChangesBeside(shown, outcome) : shown
      const { next: server, demo, advice } = ask.answer?.extras ?? {}
      // Read once before any offer is made, so the demo and the advisor's note are decided on the
      // same value.
      const declinedLast = offers.nextStepDeclined
      const demoAsk = demo && !declinedLast ? demoAskFor(task.userAsk) : ''
      const nextStep = offers.offerNextStep({
        answer: text,
        route: task.routeOf(),
        demoAsk,
        server,
        tools: outcome.steps.map(({ tool }) => tool),
      })
      // A demo takes the place of the next step. Passing undefined for the chips lets #show fall
      // back to the chips of the answer.
      this.#show(ask, text, ok, demoAsk ? offers.offerDemo(demoAsk) : nextStep, undefined, {
        answerDemoAsk: demoAsk,
        ctoNote: noteFor({ ask: task.userAsk, answer: text, view: { ctoNote: advice }, declinedLast }),
      })
      return
    }
    const followUp = offers.offerActionFollowUp(
      message,
      outcome.steps.map(({ tool }) => tool),
    )
    this.#show(ask, message, ok, followUp?.offer, followUp?.chips)
    // With a follow-up the card stays for the user to act on. An unverified result also stays, so
    // that it does not vanish before it can be checked.
    if (!followUp && outcome.done_basis !== 'unverified') session.restAfterLinger(RECEIPT_LINGER_MS)
  }

  #showUnfinished(ask: LoopAsk, outcome: LoopOutcome | undefined): void {
    const line = unfinishedLine(outcome)
    // An ask that was stopped and has nothing to say ends the session without a card. Every other
    // case gets a line, if need be a fixed one.
    if (!line && outcome?.status === 'stopped') this.#deps.session.endGuideSession()
    else if (isUnapproved(outcome)) this.#showUnapproved(ask, line)
    else this.#showFailure(ask, line || UNFINISHED_LINE)
  }

  /** The chip keeps the card up until the user comes back. */
  #showUnapproved(ask: LoopAsk, line: string): void {
    this.#show(ask, line || UNAPPROVED_LINE, false, null, ['Try again'])
  }

  #showFailure(ask: LoopAsk, line: string): void {
    const answer = ask.answer?.text.trim()
    // Puts the reason first and keeps what was already answered below it. If both are the same
    // text, it is shown once.
    this.#show(ask, answer && answer !== line ? `${line}\n\n${answer}` : line, false)
  }

  #show(
    ask: LoopAsk,
    message: string,
    ok: boolean,
    offer: DatedOffer | null = null,
    chips = ask.answer?.extras?.chips,
    more: IslandState = {},
  ): void {
    // The island, the task state, the choice offer and the voice are all set from this one call.
    // The fields in more are spread last and so win over those of the card.
    const { task, island, speaker } = this.#deps
    const card = answerCardPatch(message, task.shownAsk, ask.answer?.extras)
    // A card made of extras alone has no text, so its title stands in for the answer.
    const answer = withReplacedLine(withNextStepLine(card.answer, offer) || card.answerTitle, task.replaced)
    // The quote is tied to its answer by forAnswer. The answer may have gained a next step or a
    // replaced line since the card was built, so the tie is renewed with the final text.
    island.islandUpdate({
      ...NO_TASK,
      ...card,
      askId: ask.askId,
      answer,
      answerStockToday: card.answerStockToday && { ...card.answerStockToday, forAnswer: answer },
      answerChips: chips ?? [],
      ...more,
    })
    island.islandShow()
    task.setState({ ...finished(message, ok), nextStep: offer ?? undefined })
    this.choiceOffer = { askId: ask.askId, choices: chips ?? [], line: offer?.line, at: Date.now() }

    const owed = unheardAnswerLine({
      message,
      source: ask.source,
      route: task.routeOf(),
      muted: speaker.muted,
    })
    if (!owed) return
    const headline = spokenHeadline(answerFirst(owed))
    // Either the full line or its headline may have been spoken during the loop. In that case only
    // the next step is left to say.
    const wasSaid = [owed, headline].some((line) => speaker.loopAlreadySpokeLine(ask.askId, line))
    const speak = () => speaker.voiceLoopLine(withNextStepLine(wasSaid ? '' : headline, offer, ' '))
    // A drawing may take over the speak callback and the wrap-up with it. A failure is spoken at
    // once and does not go through the drawing.
    if (!ok || !this.#deps.explanations.drawingOwnsWrapUp(speak)) speak()
  }

  #showLesson(ask: LoopAsk, answer: string): void {
    const { title, sections, definitions, chips, links, more, next, advice } = ask.answer?.extras ?? {}
    const view = { title, answer, sections, definitions, chips, links, hasMore: more, nextStep: next }
    this.#deps.presentLesson(
      { ...view, ctoNote: advice },
      { ...extrasPatch(ask.answer?.extras), askId: ask.askId },
    )
    // Read after presentLesson, so that a next step which it put into the task state is included.
    const { line } = this.#deps.task.getState().nextStep ?? {}
    this.choiceOffer = { askId: ask.askId, choices: chips ?? [], line, at: Date.now() }
  }

  #askUser(ask: LoopAsk, outcome: LoopOutcome, question: string): void {
    const { askId, source } = ask
    const { status, options = [] } = outcome
    const { task, questions, speaker, local, start, ownWords } = this.#deps
    const optionOf = choiceOptions(options)
    const choices = [...optionOf.keys()]
    this.choiceOffer = { askId, choices, at: Date.now() }
    // A free reply to a question about a secret must not be shown or stored, so the user's own ask
    // stands in for it. With choices on offer the reply is no secret, and this stays undefined.
    const shownAs = choices.length === 0 && asksForSecret(question) ? task.userAsk : undefined
    questions.presentHeldQuestion({
      question,
      choices,
      spoken: question,
      wasSpoken: speaker.loopAlreadySpokeLine(askId, question),
      holdMs: LOOP_QUESTION_HOLD_MS,
      isPlanners: true,
      onReply(reply, source) {
        // After a spent budget or an expired confirm card, "no" means to leave it, so no new ask
        // is sent. With any other status, "no" is an answer that the planner needs.
        if ((status === 'budget' || isUnapproved(outcome)) && plainReply(reply) === 'no') {
          local.acknowledge("Okay, I'll leave it there.", source === 'voice')
          return
        }
        // A label may be shortened; the planner gets the option as it wrote it.
        const label = choiceNamed(reply, choices) ?? reply
        const picked = optionOf.get(label) ?? reply
        // Noted before start, because LoopAsks looks up the user's own words by the text of the
        // ask it sends.
        ownWords.note(picked, label)
        start(picked, { source, follows: askId, shownAs })
      },
      ...(isUnapproved(outcome) && { onExpired: () => this.#showUnapproved(ask, UNAPPROVED_LINE) }),
    })
    // Whoever speaks to Jarn may not look at the island.
    const firstWords = choices.map((choice) => choice.replace(/^(?:the|an?|my|your) /i, '').split(' ', 1)[0]!)
    // "Which Anna?" names neither Anna Berg nor Anna Lind.
    const names = new Set(firstWords).size < choices.length ? choices : firstWords
    // For the question "red or blue?" with the choices red and blue, both names are known and
    // nothing more is read out. A question that leaves one out gets the full list spoken.
    const isKnown = (name: string) => /^(?:yes|no)$/i.test(name) || wholeWords(name).test(question)
    if (source === 'voice' && status !== 'budget' && !names.every(isKnown))
      speaker.voiceLoopLine(`${choices.join(', ')}?`)
  }
}
