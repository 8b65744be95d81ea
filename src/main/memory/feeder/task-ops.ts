/*
 * Mirrors background tasks and scheduled or triggered jobs as task entries of the user model. Each
 * function compares the current list with the entries, paired by a prefixed reference, and returns
 * the operations for the difference without applying them. The time is passed in, and it decides
 * when a sighting is due and when a task has gone stale. Sightings refresh an entry, while the
 * stale check catches those that have had none for long enough.
 */
import {
  cleanUserModelText,
  isLive,
  type UserModelEntry,
  type UserTask,
} from '../../../shared/user-model/entry.ts'
import type { UserModel } from '../../../shared/user-model/fold.ts'
import type { UserModelOp } from '../../../shared/user-model/ops.ts'
import { presentFields } from '../../../shared/util/present.ts'

const DAY_MS = 86_400_000
const TASK_STALE_DAYS = 14
/**
 * This text is also a marker: isOver and backgroundTaskOps recognise a failed task by comparing
 * the stored evidence with it. Entries saved with another wording would no longer match.
 */
const FAILED_EVIDENCE = 'the background task failed'

export interface Owned {
  /** The memory scope that it was made in. */
  ownerScope?: string
  /** Milliseconds or an ISO time. */
  createdAt: number | string
}

export interface MirroredTask extends Pick<Owned, 'createdAt'> {
  id: string
  /** The memory scope that it was started in. */
  memoryScope?: string
  kind: string
  goal: string
  status: 'queued' | 'running' | 'paused' | 'waiting_for_input' | 'completed' | 'failed' | 'canceled'
  projectName?: string
  projectPath?: string
  surface?: unknown
}

export interface MirroredJob extends Owned {
  id: string
  ask: string
  name?: string
  confirmed: boolean
  paused?: boolean
  trigger: { kind: string }
}

/**
 * Whether an entry only records what is over. Those of project plans and of the backend are needed: without them, these
 * goals would return as open ones.
 */
export const isOver = (entry: UserModelEntry): boolean =>
  (!isLive(entry) || entry.mergedInto !== undefined || entry.evidence === FAILED_EVIDENCE) &&
  !/^(?:plan|server):/.test(entry.sourceRef ?? '')

const backgroundTaskRef = (id: string) => `background:${id}`
export const jobRef = (id: string): string => `job:${id}`

/**
 * The later of two entries with the same reference wins. Entries without one end up under
 * undefined, which the prefixed lookups don't reach.
 */
const tasksByRef = ({ tasks }: UserModel) => new Map(tasks.map((entry) => [entry.sourceRef, entry]))

/** At most one sighting a day, because each one is synced. */
const sighting = ({ id, status, lastSeen }: UserTask, now: number): UserModelOp[] =>
  status === 'stale' || now - lastSeen >= DAY_MS ? [{ op: 'update', id, seen: true }] : []

function addTask(task: MirroredTask, text: string): UserModelOp {
  const project = cleanUserModelText(task.projectName, 60)
  return {
    op: 'add',
    kind: 'task',
    text,
    source: 'background',
    sourceRef: backgroundTaskRef(task.id),
    evidence: project ? `delegated in ${project}` : 'delegated to Jarn',
    ...presentFields({ projectId: !task.surface && task.projectPath && `path:${task.projectPath}` }),
  }
}

export function backgroundTaskOps(
  tasks: readonly MirroredTask[],
  model: UserModel,
  now: number,
): UserModelOp[] {
  const entries = tasksByRef(model)
  return tasks.flatMap((task): UserModelOp[] => {
    // Tasks of any other kind get an empty text here and are skipped below together with those
    // that have no usable goal.
    const text = task.kind === 'agent-task' ? cleanUserModelText(task.goal) : ''
    const entry = entries.get(backgroundTaskRef(task.id))
    // An entry that is no longer live stays as it is, even if its task still runs.
    if (!text || (entry && !isLive(entry))) return []
    // A task that had already ended when it was first seen is not added.
    if (!entry) return ['completed', 'failed', 'canceled'].includes(task.status) ? [] : [addTask(task, text)]
    const { id } = entry
    switch (task.status) {
      case 'completed':
        return [{ op: 'complete', id, evidence: 'the background task finished' }]
      case 'failed':
        // Without this check, a failed task would get the same update on each run for as long as
        // it is listed.
        return entry.evidence === FAILED_EVIDENCE
          ? []
          : [{ op: 'update', id, seen: true, evidence: FAILED_EVIDENCE }]
      case 'canceled':
        return [{ op: 'drop', id }]
      default:
        return sighting(entry, now)
    }
  })
}

/** Only a job in `listedBefore` is dropped when it is gone: the others may belong to another machine. */
export function jobOps(
  jobs: readonly MirroredJob[],
  model: UserModel,
  now: number,
  listedBefore: ReadonlySet<string>,
): UserModelOp[] {
  const entries = tasksByRef(model)
  const changes = jobs.flatMap((job): UserModelOp[] => {
    const sourceRef = jobRef(job.id)
    const entry = entries.get(sourceRef)
    // The name stands in when the ask is empty after cleaning. With neither, the job gets no
    // operation here, but it still counts as listed below.
    const text = cleanUserModelText(job.ask) || cleanUserModelText(job.name)
    if (!text) return []
    // An unconfirmed or paused job makes its active entry stale instead of dropping it. Once the
    // job runs again, sighting refreshes a stale entry without waiting for the day to pass.
    if (!job.confirmed || job.paused) return entry?.status === 'active' ? [{ op: 'stale', id: entry.id }] : []
    if (entry) {
      if (!isLive(entry)) return []
      // A job can get another task.
      return entry.text === text ? sighting(entry, now) : [{ op: 'update', id: entry.id, text, seen: true }]
    }
    const evidence = job.trigger.kind === 'folder' ? 'runs when a file lands' : 'runs on a schedule'
    return [{ op: 'add', kind: 'task', text, source: 'job', sourceRef, evidence }]
  })
  // Built from all jobs, including paused ones and those without text, so that none of them is
  // taken for a deleted job.
  const listed = new Set(jobs.map(({ id }) => jobRef(id)))
  // With job:a and job:b in listedBefore and just job a listed now, the entry of job:b is dropped.
  // An entry of job:c, which is in neither set, stays.
  const gone = model.tasks.filter(
    (entry) =>
      isLive(entry) && entry.sourceRef && listedBefore.has(entry.sourceRef) && !listed.has(entry.sourceRef),
  )
  return [...changes, ...gone.map(({ id }): UserModelOp => ({ op: 'drop', id }))]
}

/**
 * The limit is inclusive: 14 days are 1,209,600,000 ms, and an active task last seen exactly that
 * long ago goes stale. Entries with another status are passed over, so a stale one isn't reported
 * twice.
 */
export const staleTaskOps = ({ tasks }: UserModel, now: number): UserModelOp[] =>
  tasks
    .filter(({ status, lastSeen }) => status === 'active' && now - lastSeen >= TASK_STALE_DAYS * DAY_MS)
    .map(({ id }) => ({ op: 'stale', id }))
