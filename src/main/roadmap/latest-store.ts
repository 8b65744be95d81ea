import type { RoadmapOffer } from '../../shared/roadmap/dispatch.ts'
import { nextStepOf } from '../../shared/roadmap/next-step.ts'
import type { RoadmapStore } from '../../shared/roadmap/roadmap.ts'

/** Keeps the roadmaps that the pages saw last, and offers the next step of the project that the user works on. */
export function createLatestStore(offer: (next: RoadmapOffer | null) => void) {
  let latest: RoadmapStore | null = null
  return {
    get: () => latest,
    set(store: RoadmapStore): void {
      latest = store
      offer(nextStepOf(store.projects[store.active_repo ?? '']))
    },
    /** Call it when the account changes: the next one must not see these projects. */
    clear(): void {
      latest = null
      offer(null)
    },
  }
}
