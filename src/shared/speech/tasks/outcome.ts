import { crewIdOf } from '../../crews/crew-task.ts'
import { TABLE_ROW_RE } from '../markdown.ts'
import { resultSpeech } from '../result-speech.ts'
import { splitSentences } from '../sentences.ts'
import type { SpeechTag, SpeechTaskState } from '../speech-tag.ts'
import type { SpokenTask, TaskStatus } from './spoken-task.ts'
import { summarizeStackTrace } from './stack-trace.ts'
import {
  clauseCut,
  collapseRepeats,
  finishedSentence,
  goalFirst,
  listContinuation,
  mergeListSentences,
} from './summary-sentences.ts'

const SPEECH_STATES: Record<TaskStatus, SpeechTaskState> = {
  queued: 'queued',
  running: 'dispatched',
  paused: 'dispatched',
  waiting_for_input: 'needs-help',
  completed: 'verified',
  failed: 'failed',
  canceled: 'failed',
}

export function speechStateForBackground(
  status?: TaskStatus,
  connectorOutcome?: string,
): SpeechTaskState | undefined {
  if (status === 'completed' && (connectorOutcome === 'uncertain' || connectorOutcome === 'read_back'))
    return 'uncertain'
  return status && SPEECH_STATES[status]
}

export function backgroundSpeechTag(task?: SpokenTask | null): SpeechTag {
  const taskState = speechStateForBackground(
    task?.status === 'completed' && task.failedCheck ? 'failed' : task?.status,
    task?.connectorOutcome,
  )
  const isTerminal = taskState && taskState !== 'queued' && taskState !== 'dispatched'
  return {
    ...(isTerminal
      ? { route: 'task-completion', kind: 'completion' }
      : { route: 'routed-answer', kind: 'answer' }),
    ...(taskState && { taskState }),
    ...(task?.id && { taskId: `bg:${task.id}` }),
  }
}

type OutcomeStatus = 'needs_input' | 'failed' | 'gave_up' | 'proposed' | 'partial' | 'done' | 'running'

interface OutcomeInput {
  text: string
  status: OutcomeStatus
  question?: string
  resumable?: boolean
}

const MAX_SENTENCES = 2
const MAX_SENTENCE_WORDS = 28
/** Only the start of a report is spoken, so the rest is not read. */
const MAX_TEXT_CHARS = 4000

function gistOf(text: string): string {
  const report = resultSpeech(summarizeStackTrace(text.slice(0, MAX_TEXT_CHARS).replace(TABLE_ROW_RE, '')))
  const [first, ...rest] = collapseRepeats(report.split('\n').map(finishedSentence).flatMap(splitSentences))
  if (!first) return ''
  return [mergeListSentences(first, rest), ...rest.slice(listContinuation(first, rest).length)]
    .slice(0, MAX_SENTENCES)
    .map((sentence) => clauseCut(goalFirst(sentence), MAX_SENTENCE_WORDS))
    .join(' ')
}

const SAYS_FAILED_RE = /\b(?:failed|couldn['’]t|could not|unable)\b/i

/** Words what a task came to. A task that did not finish always says so, whatever its own summary claims. */
export function composeOutcomeSpeech({ text, status, question, resumable }: OutcomeInput): {
  spoken: string
} {
  const gist = gistOf(text)
  const goOn = resumable ? 'You can resume it from its card.' : ''
  const parts: Record<OutcomeStatus, string[]> = {
    needs_input: [finishedSentence(resultSpeech(question ?? '')) || gist || 'I need your answer to go on.'],
    failed: [SAYS_FAILED_RE.test(gist) ? '' : "That didn't work.", gist, goOn],
    gave_up: [/^I(?:['’]ve)? stopped\b/.test(gist) ? '' : 'I stopped before finishing.', gist, goOn],
    proposed: [gist, "The changes are ready for you to review, and I haven't applied them."],
    partial: ['I got part of it done.', gist, goOn],
    done: [gist || "It's done."],
    running: [gist || "I'm still working on it."],
  }
  return { spoken: parts[status].filter(Boolean).join(' ') }
}

function outcomeStatusOf({
  status,
  outcome,
  workspaceChanges,
  applied,
  failedCheck,
}: SpokenTask): OutcomeStatus {
  if (status === 'waiting_for_input') return 'needs_input'
  if (status === 'failed') return 'failed'
  if (status === 'canceled') return 'gave_up'
  if (status !== 'completed') return 'running'
  if (outcome === 'proposed' || (workspaceChanges && !applied)) return 'proposed'
  return outcome === 'partial' || failedCheck ? 'partial' : 'done'
}

export function backgroundOutcomeSpeech(task: SpokenTask): { spoken: string } {
  return composeOutcomeSpeech({
    text: task.spokenSummary || task.summary || task.error || '',
    status: outcomeStatusOf(task),
    question: task.question,
    // A crew that has ended can't go on. The user ended a canceled task on purpose, so Jarn doesn't suggest it either.
    resumable: !crewIdOf(task.id ?? '') && task.status !== 'failed' && task.status !== 'canceled',
  })
}
