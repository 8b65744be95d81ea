import type { AnswerSection } from '../../../shared/answers/records.ts'
import type { AnswerTimelineEntry, ContextChip } from '../../../shared/island/records.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'

const MAX_JSON = 200_000
const MAX_BARE_TEXT = 50_000

const FIELDS = [
  'answer',
  'answerTitle',
  'answerSections',
  'answerTimeline',
  'contextChips',
  'nextAction',
] as const satisfies readonly (keyof IslandState)[]

/** What a phone shows of an answer. */
export interface PhoneAnswerCard {
  title?: string
  text: string
  sections?: AnswerSection[]
  timeline?: AnswerTimelineEntry[]
  chips?: Pick<ContextChip, 'id' | 'text' | 'kind'>[]
  next?: { label: string; ask: string }
}

const isFilled = (value: unknown) =>
  typeof value === 'string' || Array.isArray(value) ? value.length > 0 : Boolean(value)

const filled = <Item>(items: Item[] | undefined) => (items?.length ? items : undefined)

const fits = (card: PhoneAnswerCard) => JSON.stringify(card).length <= MAX_JSON

function withinLimit(card: PhoneAnswerCard): PhoneAnswerCard {
  if (fits(card)) return card
  const { timeline: _, ...rest } = card
  const plain = { ...rest, sections: card.sections?.map(({ text }) => ({ text })) }
  return fits(plain) ? plain : { text: cutCharsSafe(card.text, MAX_BARE_TEXT) }
}

/** Keeps the island's last answer, which the island itself clears when the session ends. */
export function createLastAnswer() {
  /** Each field with the time at which the island last got it. */
  const shown = new Map<keyof IslandState, { value: unknown; at: number }>()

  return {
    noteIsland(update: IslandState): void {
      const { answer } = update
      if (answer?.trim() && answer !== shown.get('answer')?.value) shown.clear()
      for (const field of FIELDS)
        if (isFilled(update[field])) shown.set(field, { value: update[field], at: Date.now() })
    },

    /** Returns undefined when no answer was shown since then. */
    cardSince(time: number): PhoneAnswerCard | undefined {
      // An ask without an answer may still show chips, which must not bring back the answer before it.
      const recent = [...shown].filter(([, { at }]) => at >= time).map(([field, { value }]) => [field, value])
      const {
        answer = '',
        answerTitle,
        answerSections,
        answerTimeline,
        contextChips,
        nextAction,
      }: IslandState = Object.fromEntries(recent)
      if (!answer.trim() && !answerSections?.length) return undefined
      return withinLimit({
        title: answerTitle || undefined,
        text: answer,
        sections: filled(answerSections),
        timeline: filled(answerTimeline),
        chips: filled(contextChips?.map(({ id, text, kind }) => ({ id, text, kind }))),
        next: nextAction?.ask ? { label: nextAction.label, ask: nextAction.ask } : undefined,
      })
    },
  }
}

export type LastAnswer = ReturnType<typeof createLastAnswer>
