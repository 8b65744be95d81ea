/*
 * Mounting starts a first pass once the memory is ready, and a timer then repeats only the refresh
 * of the coding projects. It also sets the controller's advisor, whose notes pass through a plan
 * recorder and go out as updates over the bridge. The returned function stops the timer and ends
 * the task and account subscriptions.
 */
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { PageStorage } from '../../../../shared/memory/store/backing.ts'
import type { ProjectBridge } from '../../../../shared/projects/bridge.ts'
import { migrateProjectScopes } from '../../../../shared/projects/migration.ts'
import { lessonNote } from '../../../advisor/lesson-note.ts'
import { createPlanRecorder } from '../../../advisor/plan-update.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import type { CharacterMemory } from './character-memory.ts'

const CODING_PROJECTS_INTERVAL_MS = 6 * 3_600_000

interface ProjectUpkeepDeps {
  controller: GuideController
  memory: CharacterMemory
  storage: PageStorage
  bridge: ProjectBridge
}

/** Keeps the project facts in memory up to date, and lists the advisor's notes in the projects' plans. */
export function mountProjectUpkeep({ controller, memory, storage, bridge }: ProjectUpkeepDeps): () => void {
  const { projects, roadmaps } = memory
  // The order counts: the scopes are migrated only when the memory is ready, and the refresh
  // starts only when the migration has ended.
  withoutWaiting(async () => {
    await memory.memoryReady()
    await migrateProjectScopes(memory, storage, projects.learnDashboard)
    await projects.refreshCodingProjects()
  })
  const timer = setInterval(
    () => withoutWaiting(() => projects.refreshCodingProjects()),
    CODING_PROJECTS_INTERVAL_MS,
  )

  // Where the bridge has no projectPlansUpdate, the optional call makes an update do nothing.
  const plans = createPlanRecorder((updates) => withoutWaiting(() => bridge.projectPlansUpdate?.(updates)))
  controller.advisor = {
    noteFor(lesson) {
      const note = lessonNote(lesson)
      const { sessionProject } = controller.sessions
      // A prepared note is about the subject, and not about the project.
      if (note && !note.id)
        plans.recordNote({ ...lesson, note, sessionProject, roadmapList: roadmaps.roadmapProjects() })
      return note
    },
  }

  // resetForAccount is taken off its object here, so in projects, roadmaps and plans it has to
  // work without "this".
  return releaseAll(
    () => clearInterval(timer),
    controller.task.onBegin(plans.noteAskStarted),
    ...[projects, roadmaps, plans].map(({ resetForAccount }) => controller.onAccountReset(resetForAccount)),
  )
}
