/*
 * Turns crews and their background tasks into plain models that the views draw without further
 * decisions. `crewRowsModel` is the way in: an active crew becomes a row with its workers, an
 * ended one may become a card, and tasks of no listed crew are passed on as they are. Worker rows
 * are made before the crew's tone, because a running crew takes its tone from them. The functions
 * keep no state, and the time is a parameter where age matters, so the same input gives the same
 * model.
 */
import {
  type BrowserFallback,
  CREW_UNAPPLIED_KEEP_MS,
  type CrewRun,
  type CrewWorker,
  type CrewWorkerState,
  isCrewActive,
  isSettled,
} from '../../../shared/crews/crew.ts'
import { asksForBudget } from '../../../shared/crews/crew-task.ts'
import { crewUnshownLine } from '../../../shared/crews/lines.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { countOf } from '../../../shared/util/words.ts'

const SHOWN_ARTIFACTS = 3
const CREW_INTERRUPTED_LINE =
  'Jarn was interrupted while it changed your project. Apply the changes again, or undo them.'

export type CrewTone = 'working' | 'waiting' | 'paused' | 'blocked' | 'done' | 'failed' | 'stopped'

/**
 * The record type demands an entry for each state, so a new state does not compile until it has a
 * label and a tone. The state `waiting` has the tone "working", since it waits for another worker;
 * the tone "waiting" is for what needs the user.
 */
const STATES: Record<CrewWorkerState, { label: string; tone: CrewTone }> = {
  waiting: { label: 'Waiting to start', tone: 'working' },
  queued: { label: 'Starting', tone: 'working' },
  running: { label: 'Working', tone: 'working' },
  waiting_for_input: { label: 'Needs you', tone: 'waiting' },
  paused: { label: 'Paused', tone: 'paused' },
  blocked: { label: 'Blocked', tone: 'blocked' },
  completed: { label: 'Finished', tone: 'done' },
  failed: { label: 'Failed', tone: 'failed' },
  canceled: { label: 'Stopped', tone: 'stopped' },
}

/**
 * Each line ends the sentence that `notesOf` begins with "Uses a headless browser: ", hence the
 * small first letters.
 */
const FALLBACK_LINES: Record<BrowserFallback, string> = {
  'no-browser': 'no browser is open',
  'unsupported-browser': 'your browser cannot be used from outside',
  'automation-denied': 'Jarn may not control your browser',
  'js-off': 'your browser does not allow JavaScript from Apple Events',
  'window-failed': 'your browser opened no window for it',
}

/**
 * What one worker's row shows. The `can…` flags are settled in `workerRow`, so that the view
 * offers a control without looking at the state.
 */
export interface CrewWorkerRow {
  id: string
  label: string
  state: CrewWorkerState
  stateLabel: string
  tone: CrewTone
  /** Its open question, or else what it does now. */
  progress: string
  notes: string[]
  taskId?: string
  canStop: boolean
  canPause: boolean
  canResume: boolean
  canAnswer: boolean
  canTell: boolean
}

/** A crew that is at work. */
export interface CrewRow {
  id: string
  title: string
  goal: string
  tone: CrewTone
  workers: CrewWorkerRow[]
  unshownLine: string
  canContinue: boolean
  canResume: boolean
}

/** An ended crew that left something to look at. */
export interface CrewDoneCardModel {
  id: string
  title: string
  goal: string
  tone: CrewTone
  outcome: string
  changesLine: string
  changesNote: string
  notes: string[]
  /**
   * Apart from `canApply` and `canUndo`, because changes can be looked at even when neither is
   * possible, as in a crew without a writer.
   */
  hasChanges: boolean
  canApply: boolean
  canUndo: boolean
}

const jarns = (count: number) => countOf(count, 'Jarn')

/**
 * The status picks the words and the workers give the number: two workers of a paused crew read "2
 * Jarns are paused". A status without a case of its own ends at the last line.
 */
export function crewTitle({ status, workers }: CrewRun): string {
  const count = workers.length
  if (count === 0) return status === 'failed' ? 'The Jarns could not start' : 'Planning the Jarns'
  const are = count === 1 ? 'is' : 'are'
  const asking = workers.filter(({ state }) => state === 'waiting_for_input')
  switch (status) {
    case 'completed':
      return `${jarns(count)} finished`
    case 'partial':
      return `${jarns(count)} finished part of it`
    case 'failed':
      return `${jarns(count)} could not finish`
    case 'canceled':
      return `${jarns(count)} stopped`
    case 'paused':
      return `${jarns(count)} ${are} paused`
    case 'waiting_for_input':
      // One asking worker is named, several are counted. If the crew waits but no worker asks, the
      // switch is left without a return and the title says that the crew is on it.
      if (asking.length === 1) return `${asking[0]!.label} has a question for you`
      if (asking.length > 1) return `${asking.length} Jarns have questions for you`
  }
  return `${jarns(count)} ${are} on it`
}

/**
 * The rows matter only in the default case. An ended crew has its tone from the status alone,
 * which is why `crewDoneCard` can pass an empty list.
 */
export function crewTone(crew: CrewRun, rows: readonly CrewWorkerRow[]): CrewTone {
  const asks = asksForBudget(crew)
  switch (crew.status) {
    case 'failed':
      return 'failed'
    case 'canceled':
      return 'stopped'
    case 'completed':
    case 'partial':
      return 'done'
    case 'waiting_for_input':
      return 'waiting'
    case 'paused':
      // A pause with an open question about the budget needs the user, a plain pause does not.
      return asks ? 'waiting' : 'paused'
    default:
      return asks || rows.some(({ tone }) => tone === 'waiting') ? 'waiting' : 'working'
  }
}

/**
 * Collects the small lines below a worker in a fixed order: hidden browser, skipped steps, what
 * was not shown, and why it is blocked. A headless browser without a known reason gets the general
 * words.
 */
function notesOf(worker: CrewWorker, isUnshown: boolean): string[] {
  const { browserMode, fallbackReason, skipped, notShown = [], state, blockedReason } = worker
  const fallback = fallbackReason ? FALLBACK_LINES[fallbackReason] : 'your browser could not be used'
  return [
    ...(browserMode === 'headless' && !isUnshown ? [`Uses a headless browser: ${fallback}`] : []),
    ...skipped.map((step) => `Skipped, needs your mouse: ${step}`),
    ...notShown,
    ...(state === 'blocked' && blockedReason ? [`Blocked: ${blockedReason}`] : []),
  ]
}

/** `isUnshown`: none of the crew's windows is shown, so the reason for a hidden browser says nothing. */
export function workerRow(worker: CrewWorker, task?: BackgroundTask, isUnshown = false): CrewWorkerRow {
  const { id, label, state, taskId, progress } = worker
  // Live means that there is a task to send a control to and that the worker has not settled. All
  // controls but the stop of a waiting worker need this.
  const isLive = taskId !== undefined && !isSettled(worker)
  const isAtWork = isLive && (state === 'running' || state === 'queued')
  // The question of the task counts only while the worker waits for input, so one that is still in
  // the task later is not shown. An empty question falls through to the progress below.
  const question = state === 'waiting_for_input' ? task?.question : ''
  return {
    id,
    label,
    state,
    taskId,
    stateLabel: STATES[state].label,
    tone: STATES[state].tone,
    progress: question || progress || task?.activity || task?.summary || '',
    notes: notesOf(worker, isUnshown),
    // A worker that waits for another one's files has no task yet.
    canStop: isLive || state === 'waiting',
    canPause: isAtWork,
    canTell: isAtWork,
    canResume: isLive && state === 'paused',
    canAnswer: isLive && state === 'waiting_for_input',
  }
}

/**
 * Empty without changes and also for zero files. One file that was undone reads "1 file taken out
 * of shop again. Apply puts it back."; from two on it is "them".
 */
export function crewChangesLine({ changes, projectName }: CrewRun): string {
  if (!changes?.files) return ''
  const files = countOf(changes.files, 'file')
  switch (changes.state) {
    case 'applied':
      return `${files} applied to ${projectName}.`
    case 'undone':
      return `${files} taken out of ${projectName} again. Apply puts ${changes.files === 1 ? 'it' : 'them'} back.`
    case 'unapplied':
      return `${files} changed in the Jarns' copy of ${projectName}. Nothing is in your project until you apply.`
  }
}

/**
 * Gives up to two lines for a worker of an ended crew: that it failed, and what files it left. A
 * worker with neither adds nothing to the card.
 */
function leftBehind({ label, state, progress, artifacts }: CrewWorker): string[] {
  // Zero or negative for up to three files, and then the "and … more" is left out. Two files give
  // 2 - 3 = -1.
  const more = artifacts.length - SHOWN_ARTIFACTS
  const names = artifacts.slice(0, SHOWN_ARTIFACTS).join(', ')
  return [
    ...(state === 'failed' ? [progress ? `${label} failed: ${progress}` : `${label} failed.`] : []),
    ...(names ? [`${label} left ${names}${more > 0 ? ` and ${more} more` : ''}`] : []),
  ]
}

/** Null for a crew that is at work, left nothing, was dismissed or ended too long ago to apply its changes. */
export function crewDoneCard(crew: CrewRun, now = Date.now()): CrewDoneCardModel | null {
  const { id, goal, workers, outcome, error, changes, writerId } = crew
  if (isCrewActive(crew) || !crew.doneCard || crew.dismissedAt) return null
  // A time that cannot be read parses to NaN, which is not greater than the limit, so the card
  // stays instead of vanishing with its changes.
  if (now - Date.parse(crew.updatedAt) > CREW_UNAPPLIED_KEEP_MS) return null
  // An apply or undo that is still pending in an ended crew was cut off halfway. What state the
  // project is in is then unclear, so the usual line gives way to the interrupted one, and both
  // buttons are offered whatever `state` says.
  const isInterrupted = changes?.pending !== undefined
  const hasChanges = (changes?.files ?? 0) > 0
  // Without a writer the changes can still be checked, but neither applied nor undone.
  const canChange = hasChanges && writerId !== undefined
  return {
    id,
    goal,
    hasChanges,
    title: crewTitle(crew),
    tone: crewTone(crew, []),
    outcome: outcome ?? error ?? '',
    changesLine: isInterrupted ? '' : crewChangesLine(crew),
    changesNote: isInterrupted ? CREW_INTERRUPTED_LINE : (changes?.note ?? ''),
    notes: workers.flatMap(leftBehind),
    canApply: canChange && (changes?.state !== 'applied' || isInterrupted),
    canUndo: canChange && (changes?.state === 'applied' || isInterrupted),
  }
}

function crewRow(crew: CrewRun, tasks: readonly BackgroundTask[]): CrewRow {
  // A worker without a task finds none in the list and gets its row from its own fields. Any
  // `unshown` reason drops the notes about hidden browsers, as the crew's own line tells it once
  // for all.
  const workers = crew.workers.map((worker) =>
    workerRow(
      worker,
      tasks.find(({ id }) => id === worker.taskId),
      crew.unshown !== undefined,
    ),
  )
  return {
    id: crew.id,
    title: crewTitle(crew),
    goal: crew.goal,
    tone: crewTone(crew, workers),
    workers,
    unshownLine: crew.unshown ? crewUnshownLine(crew.unshown) : '',
    canContinue: asksForBudget(crew),
    canResume: workers.some(({ canResume }) => canResume),
  }
}

export interface CrewRowsModel {
  rows: CrewRow[]
  cards: CrewDoneCardModel[]
  /** The tasks that stand in no crew of the list. */
  standalone: BackgroundTask[]
}

export function crewRowsModel(
  crews: readonly CrewRun[],
  tasks: readonly BackgroundTask[],
  now = Date.now(),
): CrewRowsModel {
  // Holds every crew that was passed in, also one without a row or card, so the tasks of a
  // dismissed crew do not turn up as loose ones.
  const ids = new Set(crews.map(({ id }) => id))
  return {
    // The goal that did not split is one ordinary task.
    rows: crews.filter((crew) => isCrewActive(crew) && !crew.taskId).map((crew) => crewRow(crew, tasks)),
    cards: crews.flatMap((crew) => crewDoneCard(crew, now) ?? []),
    standalone: tasks.filter(({ crew }) => !crew || !ids.has(crew.crewId)),
  }
}
