/*
 * Keeps a bounded list of finished asks for each user, as JSON in storage. An append reads the
 * whole list, adds one shortened entry and writes the newest ones back.
 */
import type { AnswerDefinition, AnswerSection } from '../../../../shared/answers/records.ts'
import { parseJson } from '../../../../shared/util/json.ts'
import { conversationKey } from '../../../shared/conversation/conversation-key.ts'
import type { CoachHistoryEntry } from '../current-task.ts'

const CONVO_RING = 30
const PROJECT_KEY = 'desktop'
const SECTIONS_JSON_MAX = 8192

export interface RecordedAnswer {
  title: string
  answer: string
  sections: AnswerSection[]
  definitions?: AnswerDefinition[]
}

export interface FinishedAsk {
  ask: string
  outcome: string
  ok: boolean
  steps: readonly CoachHistoryEntry[]
  answer?: RecordedAnswer
}

function boundedAnswer({ title, answer, sections, definitions = [] }: RecordedAnswer): RecordedAnswer {
  // The slice is a copy, so popping leaves the caller's sections alone. Sections go from the end
  // until the JSON fits, and the loop must stop because an empty list is two characters long.
  const kept = sections.slice(0, 4)
  while (JSON.stringify(kept).length > SECTIONS_JSON_MAX) kept.pop()
  return {
    title: title.slice(0, 80),
    answer: answer.slice(0, 1500),
    sections: kept,
    ...(definitions.length > 0 && { definitions: definitions.slice(0, 3) }),
  }
}

/**
 * Only the last 20 steps are kept, with four named fields each. Empty steps, and an answer with
 * blank text and no sections, leave no key at all.
 */
const convoRingEntry = ({ ask, outcome, ok, steps, answer }: FinishedAsk) => ({
  ask: ask.slice(0, 200),
  outcome: outcome.slice(0, 250),
  ok,
  projectKey: PROJECT_KEY,
  site: 'desktop',
  at: Date.now(),
  ...(steps.length > 0 && {
    steps: steps.slice(-20).map(({ say, action, result, note }) => ({ say, action, result, note })),
  }),
  ...(answer && (answer.answer.trim() || answer.sections.length > 0) && { answer: boundedAnswer(answer) }),
})

/** Appends to the user's own list of recent asks. A damaged list is started afresh; a full storage loses the entry. */
export function appendToConversationRing(
  storage: Pick<Storage, 'getItem' | 'setItem'>,
  userId: string,
  finished: FinishedAsk,
): void {
  const key = conversationKey(userId)
  try {
    const stored = parseJson(storage.getItem(key) ?? '')
    const ring = Array.isArray(stored) ? stored : []
    // With 30 entries stored, the new one makes 31 and the oldest drops out.
    storage.setItem(key, JSON.stringify([...ring, convoRingEntry(finished)].slice(-CONVO_RING)))
  } catch (error) {
    console.warn('[jarn-guide] the conversation record was not saved', error)
  }
}
