import { shownTaskTitle, TITLE_FALLBACK } from '../../../shared/asks/display-title.ts'
import type { IslandSafeArea } from '../../../shared/island/sizes.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { dynamicAnswerWidth } from '../shell/sizes.ts'
import { promptDocFor } from './actions/prompt-doc.ts'

const LONG_ANSWER_CHARS = 620
/** On a narrow Windows display. */
const NARROW_ANSWER_W = 440

const any = (list: unknown[] | null | undefined) => (list?.length ?? 0) > 0

/**
 * Whether the card's text can be left out: it is the title again, and more follows it. A list without a lead sentence
 * arrives with its title as its text.
 */
export function textRepeatsTitle(
  { answer = '', answerSections, answerTimeline }: IslandState,
  title: string,
): boolean {
  const isFollowed = any(answerSections) || any(answerTimeline)
  return isFollowed && answer.replace(/\.$/, '') === title
}

const REPEATED_MIN_CHARS = 40

/** Whether a section, below its heading, only says again what the answer's text says. */
export function repeatsAnswer(section: string, answer: string): boolean {
  const body = section.replace(/^## .*\n/, '').trim()
  return body === answer.trim() || (body.length >= REPEATED_MIN_CHARS && answer.includes(body))
}

/** The day's quote, unless it is left over from an earlier answer. */
export const stockOf = ({ answer, answerStockToday }: IslandState) =>
  answerStockToday?.forAnswer === answer ? answerStockToday : undefined

/** What the answer in the state carries. */
export function answerFacts(mirror: IslandState) {
  const { answer = '', answerSections = [], answerVia } = mirror
  const answerText = [answer, ...answerSections.map(({ text }) => text)].join('\n').trim()
  const promptDoc = promptDocFor(answer, mirror.answerPromptDoc)
  const extras = {
    hasPromptDoc: promptDoc !== undefined,
    hasConnectorAction: Boolean(mirror.answerAction),
    hasBackgroundSnapshot: Boolean(mirror.backgroundResult),
    hasVisuals:
      answerSections.some(({ visual }) => visual) || any(mirror.answerTimeline) || Boolean(stockOf(mirror)),
    hasCards:
      any(mirror.answerCards) ||
      any(mirror.answerEmbeds) ||
      any(mirror.answerFiles) ||
      Boolean(mirror.answerServiceCard || mirror.answerServiceSource),
    // Links and buttons wait for a tap just as chips do.
    hasChips:
      any(mirror.answerChips) ||
      any(mirror.answerLinks) ||
      Boolean(mirror.answerDemoAsk || mirror.answerHasMore),
    hasCopyTargets: any(mirror.answerCopyTargets),
    copied: Boolean(mirror.answerCopied),
  }
  const hasAnswer = answerText !== '' || extras.hasVisuals
  const spoken = answerVia?.source === 'voice' && answerVia.answer === answer.trim()
  const ordinaryAnswer = hasAnswer && spoken && !any(answerSections) && !Object.values(extras).some(Boolean)
  return {
    ...extras,
    answerText,
    promptDoc,
    hasAnswer,
    ordinaryAnswer,
    answerCardUp: hasAnswer && !ordinaryAnswer,
  }
}

export type AnswerFacts = ReturnType<typeof answerFacts>

export function answerTitle({ answerTitle = '', task = '' }: IslandState, facts: AnswerFacts): string {
  const own = answerTitle.trim()
  if (own && own.toLowerCase() !== 'jarn') return own
  if (facts.promptDoc) return facts.promptDoc.title
  const ofTask = shownTaskTitle(task)
  if (ofTask && ofTask !== TITLE_FALLBACK) return ofTask
  return facts.answerText.length > LONG_ANSWER_CHARS ? 'Answer' : 'Jarn explains'
}

export function answerWidth(facts: AnswerFacts, { halfWidth, fit }: IslandSafeArea): number {
  return dynamicAnswerWidth({
    text: facts.answerText,
    maxWidth: fit?.narrow ? NARROW_ANSWER_W : undefined,
    hasVisual: facts.hasVisuals,
    hasStructured: facts.hasPromptDoc || /```|\|.+\|/.test(facts.answerText),
    hasCards: facts.hasCards,
    compact: halfWidth > 0,
  })
}
