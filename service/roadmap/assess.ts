import type { ProjectSurvey } from '../../src/shared/backend/protocol/roadmap.ts'
import { PHASE_GRAPH, type PhaseId } from '../../src/shared/roadmap/phase-graph.ts'
import { projectName } from '../../src/shared/roadmap/project-name.ts'
import type { ProjectRoadmap, RoadmapPhase, RoadmapStep } from '../../src/shared/roadmap/roadmap.ts'
import type { StepRule } from './phases/context.ts'
import { stepsOf } from './phases/phases.ts'
import { stackOf } from './stack.ts'
import { subjectOf } from './subject.ts'
import { summaryOf } from './summary.ts'

const EVIDENCE_MAX = 6
/** The phases that can be judged without a known framework. */
const ANY_PROJECT: readonly PhaseId[] = ['plan', 'version_control', 'testing']

export interface Assessment {
  survey: ProjectSurvey
  /** The address of the live site, and whether it was reached. */
  site: { address: string; isReached: boolean } | null
  at: string
}

/** A phase is done when every step is, and missing when nothing of it was found. */
export function phaseOf(id: PhaseId, rules: readonly StepRule[], at: string): RoadmapPhase {
  const steps = rules.map(({ title, detail, ask, found, isVerified }, index): RoadmapStep => {
    const isDone = found.length > 0
    return {
      id: `${id}-${index + 1}`,
      title,
      detail,
      ask,
      status: isDone ? 'done' : 'pending',
      done_at: isDone ? at : null,
      confidence: isDone ? (isVerified ? 'verified' : 'present') : 'open',
    }
  })
  const done = steps.filter(({ status }) => status === 'done').length
  return {
    id,
    title: PHASE_GRAPH.find((node) => node.id === id)!.title,
    status: done === steps.length ? 'done' : done > 0 ? 'partial' : 'missing',
    evidence: [...new Set(rules.flatMap(({ found }) => found))].slice(0, EVIDENCE_MAX),
    steps,
  }
}

export const phasesOf = (steps: Record<PhaseId, readonly StepRule[]>, at: string): RoadmapPhase[] =>
  PHASE_GRAPH.map(({ id }) => phaseOf(id, steps[id], at))

/** Leaves out the phases that this kind of project does not have. */
export function keepApplicable(roadmap: ProjectRoadmap): ProjectRoadmap {
  const foreign = PHASE_GRAPH.filter(({ na_for }) => (na_for as readonly string[]).includes(roadmap.nature))
  return { ...roadmap, phases: roadmap.phases.filter(({ id }) => !foreign.some((node) => node.id === id)) }
}

/** Judges a folder by plain rules, from the names of its files and packages. */
export function assessFolder(key: string, { survey, site, at }: Assessment): ProjectRoadmap {
  const subject = subjectOf(projectName(key), survey)
  const stack = stackOf(subject)
  const steps = stepsOf(subject, stack, site?.isReached ? site.address : null)
  const phases = phasesOf(steps, at)
  const isEmpty = survey.files.length === 0
  const isUnknown = stack.surface === 'unknown' && !isEmpty
  return {
    version: 1,
    generated_at: at,
    repo: {
      full_name: key,
      default_branch: survey.branch,
      commit_sha: survey.commit,
      installation_id: 0,
      project_url: survey.repository ?? null,
      project_path: survey.folder,
    },
    project_summary: summaryOf(subject, stack),
    stack: stack.assessed,
    stage: isEmpty ? 'idea' : site?.isReached ? 'live' : 'building',
    nature: stack.nature,
    live_url: site?.address ?? null,
    live_url_ok: site?.isReached ?? false,
    phases: isUnknown ? phases.filter(({ id }) => ANY_PROJECT.includes(id)) : phases,
  }
}

/** Keeps when a step was first found to be done. */
export function keepDates(next: ProjectRoadmap, earlier: ProjectRoadmap | undefined): ProjectRoadmap {
  const dates = new Map(
    earlier?.phases.flatMap(({ steps }) => steps.map(({ id, title, done_at }) => [id + title, done_at])),
  )
  const phases = next.phases.map((phase) => ({
    ...phase,
    steps: phase.steps.map((step) =>
      step.status === 'done' ? { ...step, done_at: dates.get(step.id + step.title) ?? step.done_at } : step,
    ),
  }))
  return { ...next, phases }
}
