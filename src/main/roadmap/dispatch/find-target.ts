import type {
  ProjectRoadmap,
  RoadmapPhase,
  RoadmapStep,
  RoadmapStore,
} from '../../../shared/roadmap/roadmap.ts'

export interface DispatchTarget {
  project?: ProjectRoadmap
  phase?: RoadmapPhase
  step?: RoadmapStep
}

/** Finds the step, or the phase when no step is named. The project that the user works on is searched first. */
export function resolveDispatchTarget(
  store: RoadmapStore | null,
  { node, step: stepId, repo }: { node: string; step: string; repo: string },
): DispatchTarget {
  const projects = store?.projects ?? {}
  const active = projects[store?.active_repo ?? '']
  const searched = repo ? [projects[repo]] : [active, ...Object.values(projects)]
  for (const project of searched) {
    for (const phase of project?.phases ?? []) {
      if (node && phase.id !== node) continue
      const step = phase.steps.find(({ id }) => id === stepId)
      if (step || !stepId) return { project, phase, ...(step && { step }) }
    }
  }
  return { project: repo ? projects[repo] : active }
}
