import type { RoadmapOffer } from '../../shared/roadmap/dispatch.ts'
import { projectName } from '../../shared/roadmap/project-name.ts'
import type { ProjectRoadmap, RoadmapStore } from '../../shared/roadmap/roadmap.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'

const LABEL_CHARS = 90
const ASK_CHARS = 900

function offerOf(store: RoadmapStore): RoadmapOffer | null {
  const active: ProjectRoadmap | undefined = store.projects[store.active_repo ?? '']
  const steps = active?.phases.flatMap((phase) => phase.steps) ?? []
  const step = steps.find(({ status }) => status === 'pending')
  if (!active || !step) return null
  const name = projectName(active.repo.full_name) || 'your project'
  return {
    label: cutCharsSafe(`${name}: ${step.title}`, LABEL_CHARS),
    ask: cutCharsSafe(step.ask ?? '', ASK_CHARS),
  }
}

export type LatestStore = ReturnType<typeof createLatestStore>

/** Keeps the roadmaps that the pages saw last, and offers the next step of the project that the user works on. */
export function createLatestStore(offer: (next: RoadmapOffer | null) => void) {
  let latest: RoadmapStore | null = null
  return {
    get: () => latest,
    set(store: RoadmapStore): void {
      latest = store
      offer(offerOf(store))
    },
    /** Call it when the account changes: the next one must not see these projects. */
    clear(): void {
      latest = null
      offer(null)
    },
  }
}
