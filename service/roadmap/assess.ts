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

export interface Assessment {
  survey: ProjectSurvey
  /** The address of the live site, and whether it was reached. */
  site: { address: string; isReached: boolean } | null
  at: string
}

/** A phase is done when every step is, and missing when nothing of it was found. */
export function phaseOf(id: PhaseId, rules: readonly StepRule[], at: string): RoadmapPhase {
  const steps = rules.map(({ title, detail, ask, found }, index): RoadmapStep => {
    const isDone = found.length > 0
    return {
      id: `${id}-${index + 1}`,
      ...{ title, detail, ask },
      status: isDone ? 'done' : 'pending',
      done_at: isDone ? at : null,
      confidence: isDone ? 'present' : 'open',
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

/** The phases that apply to this kind of project, in the graph's order. */
export const phasesOf = (
  nature: string,
  steps: Record<PhaseId, readonly StepRule[]>,
  at: string,
): RoadmapPhase[] =>
  PHASE_GRAPH.filter(({ na_for }) => !(na_for as readonly string[]).includes(nature)).map(({ id }) =>
    phaseOf(id, steps[id], at),
  )

/** Judges a folder by plain rules, from the names of its files and packages. */
export function assessFolder(key: string, { survey, site, at }: Assessment): ProjectRoadmap {
  const subject = subjectOf(projectName(key), survey)
  const stack = stackOf(subject)
  const steps = stepsOf(subject, stack, site?.isReached ? site.address : null)
  const isEmpty = stack.surface === 'unknown'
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
    phases: phasesOf(stack.nature, steps, at),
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
