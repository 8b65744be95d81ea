import type { AnswerLink, AnswerSection } from '../../../shared/answers/records.ts'
import type { ConnectorResultCard } from '../../../shared/connectors/result-card.ts'
import type { ToolHint } from '../../../shared/island/records.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { stripAudioTags } from '../../../shared/speech/audio-tags.ts'
import type { About } from '../../shared/conversation/transcript.ts'
import { withNextStepLine } from '../offers/next-step.ts'
import type { TaskOffers } from '../offers/task-offers.ts'
import type { AppendConvo } from '../task/conversation/conversation-record.ts'
import type { CurrentTask } from '../task/current-task.ts'
import type { GuideSession } from '../task/guide-session.ts'
import { finished, type NextStepOffer } from '../task/guide-state.ts'
import type { IslandMirror } from '../task/island/mirror.ts'
import { NO_ANSWER, NO_QUESTION, NO_TASK } from '../task/island/patches.ts'
import type { HeldQuestions } from '../task/questions/held-questions.ts'
import type { TaskVoice } from '../task/speech/task-voice.ts'
import { deriveLoopAnswerTitle } from './answer-card.ts'
import { unheardAnswerLine, withReplacedLine } from './closing-lines.ts'

const NETWORK_ERROR_RE =
  /(?:\w*Error: )?(?:failed to fetch|fetch failed|net::ERR_\w+|\bE(?:CONN[A-Z]+|NOTFOUND|TIMEDOUT|AI_AGAIN)\b)/gi

const scrubNetworkError = (text: string) => text.replace(NETWORK_ERROR_RE, 'the connection failed')

const linesOf = ({ items, rest = [] }: ConnectorResultCard): string =>
  [...items, ...rest].map(({ title, subtitle }) => (subtitle ? `${title} · ${subtitle}` : title)).join('\n')

/** What the card lists beside the answer's text. A person's card has more than the user asked for, so it is left out. */
function listedIn({ answerServiceCard, answerFiles, answerEmbeds }: IslandState): string | undefined {
  if (answerServiceCard) return linesOf(answerServiceCard)
  const files = (answerFiles ?? []).map(({ path }) => path)
  const events = (answerEmbeds ?? []).filter(({ kind }) => kind === 'calendar')
  return [...files, ...events.map((embed) => JSON.stringify(embed))].join('\n') || undefined
}

/** The parts of the controller that every kind of ending uses. */
export interface EndingDeps {
  task: CurrentTask
  island: IslandMirror
  speaker: TaskVoice
  questions: HeldQuestions
  session: GuideSession
  offers: TaskOffers
  appendConvo: AppendConvo
}

export interface LocalFinishOptions {
  ok?: boolean
  /** Spoken in place of the message. */
  say?: string
  appHint?: ToolHint | null
  /** Keeps the message up as an answer, also after a failure or without an ask. */
  standing?: boolean
  sections?: AnswerSection[]
  links?: AnswerLink[]
  stockToday?: Omit<NonNullable<IslandState['answerStockToday']>, 'forAnswer'>
  lingerMs?: number
  about?: About
  /** Offered at the end of the answer; null offers nothing. */
  nextStep?: NextStepOffer | null
  /** What else the card shows. */
  shown?: IslandState
}

/** Ends the tasks that the page answers itself. */
export function createLocalFinish({
  task,
  island,
  speaker,
  questions,
  session,
  offers,
  appendConvo,
}: EndingDeps) {
  function finishLocal(text: string, options: LocalFinishOptions = {}): void {
    if (task.stoppedReceipt) return
    const { ok = true, standing, stockToday, sections = [], links = [] } = options
    const clean = (line: string) => (ok ? line : scrubNetworkError(line))
    const plain = stripAudioTags(clean(text))
    const route = task.routeOf()
    task.active = false
    questions.drop()
    appendConvo(plain, ok, { saidAs: 'local-answer', about: options.about, links })

    const { nextStep, shown } = options
    const offer =
      ok && nextStep !== null ? offers.offerNextStep({ answer: plain, route, server: nextStep }) : null
    const message = withNextStepLine(plain, offer)
    island.narrate(message, options.appHint)
    task.setState({ ...finished(message, ok, shown && listedIn(shown)), nextStep: offer ?? undefined })
    speaker.voice(
      options.say === undefined
        ? unheardAnswerLine({ message, route, source: task.source, muted: speaker.muted })
        : withNextStepLine(clean(options.say), offer, ' '),
    )

    if (!standing && !(ok && task.ask && message)) {
      island.islandUpdate(NO_QUESTION)
      session.endGuideSessionAfterSpeech(options.lingerMs)
      return
    }
    session.clearFinishTimer()
    const answer = withReplacedLine(message, task.replaced)
    island.islandUpdate({
      ...NO_TASK,
      ...NO_ANSWER,
      answer,
      answerTitle: deriveLoopAnswerTitle('', task.userAsk),
      answerSections: stockToday ? sections.map((section) => ({ text: section.text })) : sections,
      answerStockToday: stockToday ? { ...stockToday, forAnswer: answer } : null,
      answerLinks: links,
      contextChips: [],
      ...shown,
    })
  }

  return {
    finishLocal,

    /** Ends a task with a closing line that stays up, because a failure must be readable without speech. */
    finish: (message: string, spoken = '', ok = true, about?: About) =>
      finishLocal(message, { ok, say: spoken, standing: true, about }),

    /** Briefly confirms the reply to a question that belongs to no task. */
    acknowledge(line: string, spoken = false): void {
      island.islandUpdate({ ...NO_QUESTION, active: true })
      island.narrate(line)
      task.setState(finished(line, true))
      if (spoken) speaker.voice(line)
      session.endGuideSessionAfterSpeech()
    },
  }
}

export type LocalFinish = ReturnType<typeof createLocalFinish>
