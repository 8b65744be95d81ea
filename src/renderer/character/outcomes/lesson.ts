/*
 * Turns a lesson into the island's answer card, an entry in the conversation and the task's
 * finished state. The sentence limit that the ask sets is applied first, so that the later steps
 * work on the shortened view. Then the task is closed, the offers and the advisor's note are
 * worked out from the cleaned text, and the results go into both the card and the state. A task
 * with a stopped receipt gets none of this.
 */
import type { AnswerDefinition, AnswerLink, AnswerSection } from '../../../shared/answers/records.ts'
import type { CtoNote } from '../../../shared/island/records.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { stripAudioTags, toSpokenText } from '../../../shared/speech/audio-tags.ts'
import { splitSentences } from '../../../shared/speech/sentences.ts'
import { withNextStepLine } from '../offers/next-step.ts'
import { finished } from '../task/guide-state.ts'
import { NO_ANSWER, NO_TASK } from '../task/island/patches.ts'
import { digitsForCounts } from './digits-for-counts.ts'
import type { EndingDeps } from './local-finish.ts'

const SENTENCE_LIMIT_RE =
  /\b(?:in|use|using|just|only|exactly|with)\s+(?:at most\s+)?(one|two|three|[123])\s+(?:(?:short|brief|concise)\s+)?sentences?\b/i
/** "Describe each planet in one sentence" limits the parts, and not the answer. */
const FOR_EACH_PART_RE = /\b(?:each|every|apiece|per)\b/i
const WANTS_VISUAL_RE = /\b(?:include|add|show|draw)\s+(?:a\s+)?(?:diagram|chart|visual)\b/i

export interface TeachView {
  title?: string
  answer?: string
  /** The spoken form. */
  say?: string
  sections?: AnswerSection[]
  definitions?: AnswerDefinition[]
  /** An ask that the user can run to see it done. */
  demoAsk?: string
  hasMore?: boolean
  brief?: boolean
  readInFull?: boolean
  silent?: boolean
  chips?: string[]
  links?: AnswerLink[]
  /** The server's offer and advisor note, unchecked. */
  nextStep?: unknown
  ctoNote?: unknown
}

export interface AdvisorNotes {
  /** Returns the note to show under the lesson, after writing it to the project's plan. */
  noteFor(lesson: { ask: string; answer: string; view: TeachView; declinedLast: boolean }): CtoNote | null
}

/**
 * Reads a limit of one to three sentences, in words or digits. Larger numbers, an ask for a visual
 * and a limit on each part give undefined.
 */
export function requestedSentenceLimit(ask: string): number | undefined {
  const count = SENTENCE_LIMIT_RE.exec(ask)?.[1]?.toLowerCase()
  if (!count || WANTS_VISUAL_RE.test(ask) || FOR_EACH_PART_RE.test(ask)) return undefined
  // "2" converts directly, while "two" becomes NaN and falls through to its list position, 1 + 1 =
  // 2.
  return Number(count) || ['one', 'two', 'three'].indexOf(count) + 1
}

function withinSentenceLimit(view: TeachView, ask: string): TeachView {
  const limit = requestedSentenceLimit(ask)
  if (!limit) return view
  const prose = splitSentences(toSpokenText(view.answer || view.say || ''))
    .slice(0, limit)
    .join(' ')
  // What would add to the prose is emptied too, or the card would show more than the user asked
  // for. The title, the links and the next step stay.
  return {
    ...view,
    answer: prose,
    say: prose,
    sections: [],
    definitions: [],
    demoAsk: '',
    hasMore: false,
    chips: [],
  }
}

const shown = (text = '') => stripAudioTags(digitsForCounts(text))

/** Shows a lesson as the island's answer card. It says nothing aloud. `more` adds to what the card shows. */
export function presentRecipeTeach(
  deps: EndingDeps & { advisor: AdvisorNotes | null },
  given: TeachView,
  more: IslandState = {},
): void {
  const { task, island, questions, session, offers } = deps
  if (task.stoppedReceipt) return
  const view = withinSentenceLimit(given, task.userAsk)
  const { brief, silent = false } = view
  // Falls back to the spoken form when the answer is empty once cleaned.
  const text = shown(view.answer) || shown(view.say)
  const title = view.title?.trim().slice(0, 80) || 'Jarn explains'
  const demoAsk = view.demoAsk?.trim().slice(0, 200) ?? ''
  const definitions = view.definitions?.slice(0, 3) ?? []
  const sections = (view.sections ?? [])
    .map((section) => ({ ...section, text: shown(section.text) }))
    .filter((section) => section.text || section.visual)
  task.active = false
  questions.drop()
  session.clearFinishTimer()

  // Read before offerNextStep runs, so that the advisor gets the value from before this lesson's
  // own offer.
  const declinedLast = offers.nextStepDeclined
  const offer = offers.offerNextStep({
    answer: text,
    route: 'teach',
    brief,
    demoAsk,
    server: view.nextStep,
    silent,
  })
  const ctoNote = deps.advisor?.noteFor({ ask: task.userAsk, answer: text, view, declinedLast }) ?? null
  const demo = demoAsk && !silent ? offers.offerDemo(demoAsk) : null
  // The demo line takes precedence over the ordinary offer, except after a text that already ends
  // in a question.
  const answer = withNextStepLine(text, demo && !text.endsWith('?') ? demo : offer)

  // A silent lesson leaves no conversation entry and makes no demo offer, though its card and
  // state are still set.
  if (!silent)
    deps.appendConvo(answer, true, { saidAs: 'answer', answer: { title, answer, sections, definitions } })
  island.islandShow()
  // The order of the spreads matters: the resets come first, `more` may override them, and the
  // fields written out here override both.
  island.islandUpdate({
    ...NO_TASK,
    ...NO_ANSWER,
    ...more,
    listening: false,
    answer,
    answerTitle: title,
    answerSections: sections,
    answerDefinitions: definitions,
    answerDemoAsk: demoAsk,
    answerHasMore: view.hasMore === true,
    answerBrief: brief || null,
    answerChips: (view.chips ?? [])
      .map((chip) => chip.trim().slice(0, 80))
      .filter(Boolean)
      .slice(0, 4),
    answerLinks: (view.links ?? []).filter(({ label, url }) => label && url).slice(0, 3),
    ctoNote,
  })
  // The finished message holds only the first 160 characters; the whole answer is kept under
  // `teach`.
  task.setState({
    ...finished(answer.slice(0, 160) || 'Done!', true),
    nextStep: offer ?? undefined,
    teach: {
      demoAsk,
      title,
      answer,
      sections,
      silent,
      ...(view.readInFull && { readInFull: true }),
      ...(ctoNote && { ctoNote }),
    },
  })
}
