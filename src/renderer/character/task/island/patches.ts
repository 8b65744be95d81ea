/*
 * Holds the constant patches that blank the question, the answer and the task on the island, and
 * builds from them the state for a new ask. NO_TASK includes NO_QUESTION, so clearing the task
 * also takes its question down.
 */
import type { IslandState } from '../../../../shared/island/state.ts'

export const NO_QUESTION = { question: '', choices: [], members: [], loopConfirm: null } satisfies IslandState

/** Every answer patch starts from this one, so that no part of an earlier answer stays on the card. */
export const NO_ANSWER = {
  answer: '',
  answerTitle: '',
  answerSections: [],
  answerTimeline: [],
  answerDefinitions: [],
  answerChips: [],
  answerLinks: [],
  answerCards: [],
  answerEmbeds: [],
  answerServiceCard: null,
  answerServiceSource: null,
  answerAction: null,
  answerCopyTargets: [],
  answerFiles: null,
  answerDemoAsk: '',
  answerHasMore: false,
  answerBrief: null,
  answerCopied: false,
  answerCopiedLabel: '',
  answerStockToday: null,
  backgroundResult: null,
  ctoNote: null,
} satisfies IslandState

export const NO_TASK = {
  ...NO_QUESTION,
  task: '',
  active: false,
  thinking: false,
  speaking: false,
  autopilot: false,
  routeWord: null,
  nextAction: null,
  transcript: '',
  intent: '',
  intentApp: null,
} satisfies IslandState

/**
 * The resets are spread first, because their empty `task` and false `active` and `thinking` would
 * otherwise overwrite the values of the new ask.
 */
export const freshAskIsland = (ask: string): IslandState => ({
  ...NO_TASK,
  ...NO_ANSWER,
  task: ask,
  transcript: ask,
  transcriptBy: 'user',
  active: true,
  thinking: true,
  listening: false,
  voiceNotice: '',
  writeConfirm: null,
  sessionPeek: null,
  taskReceipt: null,
})
