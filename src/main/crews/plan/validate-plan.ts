/*
 * Decides whether a plan can run on this computer, and returns either a tidied copy or the list of
 * problems. Names are tidied first, so that all later comparisons see one spelling. Then each
 * worker is checked, and after that the order in which they wait for each other. Only a plan
 * without problems goes on to the last step, which adds needed files to their producers and may
 * name a writer.
 */
import { type CrewPlan, type CrewWorkerSpec, needOf } from '../../../shared/crews/plan.ts'
import { CREW_LIMITS } from '../../../shared/tasks/concurrency.ts'
import { CREW_LABEL_MAX, CREW_WORKER_ID_RE } from '../../../shared/tasks/crew-link.ts'
import { CREW_SURFACES } from '../../../shared/tasks/task.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { artifactsFor, isPattern } from './artifact-names.ts'
import { type CrewCapabilities, offeredSurfaces } from './capabilities.ts'

interface CrewPlanProblem {
  problem: string
  workerId?: string
  detail: string
}

/** An accepted plan has tidy labels and file names, and its producers know of every file that others need. */
export type CrewPlanVerdict = { ok: true; plan: CrewPlan } | { ok: false; problems: CrewPlanProblem[] }

const tidyName = (name: string): string =>
  name
    .trim()
    .replace(/^(?:@crew\/[^/]+\/|\.\/)+/, '')
    .replace(/\/+$/, '')

const isFileName = (name: string): boolean =>
  name !== '' &&
  !/^\/|[\\\0]|\.tmp$/.test(name) &&
  name.split('/').every((part) => part !== '' && part !== '.' && part !== '..')

function tidyWorker(worker: CrewWorkerSpec): CrewWorkerSpec {
  const id = worker.id.trim()
  // The lists are new arrays, so adding to `produces` later does not change the lead's own plan.
  // Places also count as produced files, which puts them through the file name check as well.
  return {
    ...worker,
    id,
    label: ellipsize(oneLine(worker.label) || id, CREW_LABEL_MAX),
    surfaces: [...new Set(worker.surfaces)],
    produces: [...new Set([...worker.produces, ...(worker.places ?? [])].map(tidyName))],
    ...(worker.places && { places: [...new Set(worker.places.map(tidyName))] }),
    needs: [
      ...new Set(
        worker.needs.map((entry) => {
          const { producer, name } = needOf(entry)
          return `${producer}:${tidyName(name)}`
        }),
      ),
    ],
  }
}

const isReady = ({ needs }: CrewWorkerSpec, started: ReadonlySet<string>): boolean =>
  needs.every((entry) => started.has(needOf(entry).producer))

/** The workers that could never start, because they wait for each other. */
function waitingInCircle(workers: readonly CrewWorkerSpec[]): CrewWorkerSpec[] {
  // Each round starts the workers whose producers have all started, until a round starts none. If
  // `a` needs `c`, `b` needs `a` and `c` needs `b`, the first round finds nobody and all three are
  // returned. A worker outside the circle that needs one of them is returned too.
  const started = new Set<string>()
  let rest = workers
  for (;;) {
    const next = rest.filter((worker) => isReady(worker, started))
    if (next.length === 0) return [...rest]
    for (const { id } of next) started.add(id)
    rest = rest.filter((worker) => !next.includes(worker))
  }
}

/** Checks whether the lead's plan can run on this computer. */
export function validateCrewPlan(plan: CrewPlan, capabilities: CrewCapabilities): CrewPlanVerdict {
  // A single plan passes as it is, with its workers neither tidied nor checked.
  if (plan.single) return { ok: true, plan }
  const workers = plan.workers.map(tidyWorker)
  const problems: CrewPlanProblem[] = []
  // Collects a problem and goes on, so that the lead hears of several at once.
  const refuse = (problem: string, detail: string, workerId?: string) =>
    problems.push({ problem, detail, ...(workerId && { workerId }) })

  if (workers.length === 0) refuse('No workers', 'the plan has none, and `single` is not true.')
  if (workers.length > CREW_LIMITS.workers)
    refuse('Too many workers', `there can be ${CREW_LIMITS.workers} at most.`)
  const writers = workers.filter(({ writer }) => writer)
  if (writers.length > 1)
    refuse('Several writers', `only one worker can change the project, not ${writers.map(({ id }) => id)}.`)

  const offered = offeredSurfaces(capabilities)
  const ids = workers.map(({ id }) => id)
  const placed = workers.flatMap(({ places = [] }) => places)
  for (const [index, { id, goal, doneWhen, surfaces, produces, places = [], needs }] of workers.entries()) {
    if (!CREW_WORKER_ID_RE.test(id)) refuse('Invalid id', 'use letters, digits and "-".', id)
    // `indexOf` finds the first use of an id, so only the repeats are reported.
    if (ids.indexOf(id) !== index) refuse('Id used twice', 'each worker needs its own.', id)
    if (!goal.trim() || !doneWhen.trim()) refuse('Empty task', 'write `goal` and `doneWhen`.', id)
    for (const surface of surfaces) {
      if (!(CREW_SURFACES as readonly string[]).includes(surface))
        refuse('Unknown surface', `there is no "${surface}".`, id)
      else if (!(offered as readonly string[]).includes(surface))
        refuse('Missing surface', `this computer offers no ${surface} to workers.`, id)
    }
    for (const name of produces)
      if (!isFileName(name)) refuse('Invalid file name', `"${name}" is no plain relative path.`, id)
    // Each worker's places are already free of duplicates, so a second match in `placed` comes
    // from another worker. `.git` and what lies in it are refused in any case of letters, while
    // `.gitignore` passes.
    for (const name of places)
      if (
        isPattern(name) ||
        /^\.git(?:\/|$)/i.test(name) ||
        placed.filter((each) => each === name).length > 1
      )
        refuse('Invalid place', `"${name}" must be one file of the project, from one worker.`, id)
    for (const entry of needs) {
      const { producer, name } = needOf(entry)
      if (!isFileName(name)) refuse('Invalid need', `write "${entry}" as "ID:FILE".`, id)
      else if (!ids.includes(producer)) refuse('Unknown producer', `no worker is called "${producer}".`, id)
    }
  }
  // Runs only on a plan that is fine so far, because a worker with an unknown producer could never
  // start either and would be reported as part of a circle.
  if (problems.length === 0)
    for (const { id, needs } of waitingInCircle(workers))
      refuse('Workers that wait for each other', `it could never start, because it needs ${needs}.`, id)
  if (problems.length > 0) return { ok: false, problems }

  for (const entry of workers.flatMap(({ needs }) => needs)) {
    const { producer, name } = needOf(entry)
    const { produces } = workers.find(({ id }) => id === producer)!
    const isListed =
      artifactsFor(name, produces).length > 0 ||
      produces.some((made) => artifactsFor(made, [name]).length > 0)
    if (!isListed) produces.push(name)
  }
  // Only a crew with a writer can apply its changes.
  const placing = workers.find(({ places }) => places?.length)
  // Just the first worker with places gets the role, which keeps the plan to one writer.
  if (placing && writers.length === 0) placing.writer = true
  return { ok: true, plan: { single: false, workers } }
}
