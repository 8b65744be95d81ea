import { cutCharsSafe } from '../util/cut-text.ts'
import type { RoadmapOffer } from './dispatch.ts'
import { projectName } from './project-name.ts'
import type { ProjectRoadmap } from './roadmap.ts'

const LABEL_CHARS = 90
const ASK_CHARS = 900

/** The first step of a project that is not done yet. Null when there is none. */
export function nextStepOf(project: ProjectRoadmap | undefined): RoadmapOffer | null {
  const steps = project?.phases.flatMap((phase) => phase.steps) ?? []
  const step = steps.find(({ status }) => status === 'pending')
  if (!project || !step) return null
  const name = projectName(project.repo.full_name) || 'your project'
  return {
    label: cutCharsSafe(`${name}: ${step.title}`, LABEL_CHARS),
    ask: cutCharsSafe(step.ask ?? '', ASK_CHARS),
  }
}
