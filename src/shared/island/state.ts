import type {
  AnswerDefinition,
  AnswerLink,
  AnswerSection,
  CopyTarget,
  NotchEmbed,
  ResultCard,
} from '../answers/records.ts'
import type { StockQuote } from '../answers/stock/quote.ts'
import type { ConnectorAnswerSource } from '../connectors/asks.ts'
import type { ConnectorResultCard } from '../connectors/result-card.ts'
import type { PermissionCardPayload } from '../ipc/permissions.ts'
import type { BackgroundTaskStatus } from '../tasks/task.ts'
import type {
  AnswerTimelineEntry,
  ConfirmDetail,
  ConnectorWriteCard,
  ContextChip,
  CtoNote,
  ParkedAction,
  PausedRun,
  PickedAttachment,
  ReadAlongCue,
  RealtimeLineState,
  TaskReceipt,
  ToolHint,
} from './records.ts'

/**
 * What the island shows. An update carries only the keys that it changes, and each key replaces the page's
 * value whole. The same type therefore serves as a patch and as the page's merged copy.
 */
export interface IslandState {
  askId?: string | null
  /** The display title of the running task. */
  task?: string
  /** A guided task is running. */
  active?: boolean
  thinking?: boolean
  autopilot?: boolean
  routeWord?: 'explaining' | 'answering' | null
  targetApp?: string | null
  /** The narration of the current step. */
  intent?: string
  intentApp?: ToolHint | null
  workingLabel?: string
  nextAction?: { label: string; ask: string } | null
  /** The memories and skills that the ask takes into account. */
  contextChips?: ContextChip[]
  /** More of them may follow. */
  contextLoading?: boolean

  transcript?: string
  transcriptBy?: 'user' | 'jarn'
  speaking?: boolean
  listening?: boolean
  /** The microphone level, from 0 to 1. */
  level?: number
  /** The final words of a voice turn are shown just before they are sent. */
  heard?: boolean
  /** The transcript waits for the user to confirm or edit it. */
  review?: boolean
  /** Why a voice turn came to nothing. Every view shows it. */
  voiceNotice?: string
  realtime?: RealtimeLineState | null
  /** The user circles something on the screen while the talk keys are held. */
  drawing?: boolean
  voiceTalking?: boolean
  /** When the live voice line last got what is on the screen. */
  contextSharedAt?: number | null
  /** When the live voice line ends unless the user talks to it again. Set once it is idle. */
  lingerEndsAt?: number | null

  question?: string
  choices?: string[]
  /** The names of the apps that the question is about. */
  members?: string[]
  loopConfirm?: ConfirmDetail | null
  writeConfirm?: ConnectorWriteCard | null

  answer?: string
  answerTitle?: string
  /** With `replaces`, the answer only takes the place of that one, and is dropped if it is no longer on show. */
  answerVia?: { answer: string; source: string; replaces?: string } | null
  answerSections?: AnswerSection[]
  answerTimeline?: AnswerTimelineEntry[]
  answerDefinitions?: AnswerDefinition[] | null
  answerLinks?: AnswerLink[] | null
  answerChips?: string[] | null
  answerCards?: ResultCard[] | null
  answerEmbeds?: NotchEmbed[] | null
  /** What the ask found or changed in a connected service. */
  answerServiceCard?: ConnectorResultCard | null
  answerServiceSource?: ConnectorAnswerSource | null
  answerCopyTargets?: CopyTarget[] | null
  answerFiles?: { path: string; name: string; dir?: boolean }[] | null
  /** The ask that demonstrates what the answer explains. */
  answerDemoAsk?: string
  answerHasMore?: boolean
  answerBrief?: true | null
  answerCopied?: boolean
  answerCopiedLabel?: string
  answerStockToday?: (StockQuote & { forAnswer: string }) | null
  backgroundResult?: { id: string; status?: BackgroundTaskStatus } | null
  ctoNote?: CtoNote | null
  answerAction?: ParkedAction | null
  /** The prompt that the answer consists of; `promptDocFor` checks it. */
  answerPromptDoc?: unknown
  readAlong?: ReadAlongCue | null

  /** One line on the closed notch that asks for attention. */
  sessionPeek?: string | null

  // A reset leaves these alone: only their writers clear them.
  /** The files that the next ask will take along. */
  attachedFiles?: PickedAttachment[]
  paused?: PausedRun | null
  permission?: PermissionCardPayload | null
  /** What a system dialog asks the user while Jarn waits for the answer. Every view shows it. */
  systemPrompt?: string
  /** What the last ask did. It stays until the next one. */
  taskReceipt?: TaskReceipt | null
}

/** Sent when the island is hidden or dismissed, and when its task is cancelled. */
export const RESET_STATE: Readonly<IslandState> = {
  transcript: '',
  thinking: false,
  speaking: false,
  level: 0,
  listening: false,
  heard: false,
  voiceNotice: '',
  task: '',
  active: false,
  question: '',
  choices: [],
  members: [],
  autopilot: false,
  sessionPeek: null,
  answer: '',
  answerTitle: '',
  answerTimeline: [],
  answerSections: [],
  routeWord: null,
  targetApp: null,
  contextSharedAt: null,
  lingerEndsAt: null,
}
