/*
 * Builds the window's memory together with what depends on it, and returns them as one object with
 * one `dispose`. The work and roadmap mirrors come first, because the page memory reads projects
 * through them; the user model and reflection then take the memory's learning switch. Changes
 * reported by the bridge drive the sync of the user's name.
 */
import { StyleInForce, styleMemoryOn } from '../../../../shared/answer-style/style-in-force.ts'
import { loopMemoryWrite } from '../../../../shared/memory/loop-memory-write.ts'
import { createPageMemory, type PageMemory } from '../../../../shared/memory/page-memory.ts'
import type { ProjectBridge } from '../../../../shared/projects/bridge.ts'
import { resolveProjectName } from '../../../../shared/projects/names.ts'
import { createProjectLearning } from '../../../../shared/projects/project-learning.ts'
import { createRoadmapMirror } from '../../../../shared/projects/roadmap/mirror.ts'
import { matchRoadmapProject } from '../../../../shared/projects/roadmap/project-status.ts'
import { PageUserModel } from '../../../../shared/user-model/page-user-model.ts'
import { Reflection } from '../../../../shared/user-model/reflection/reflection.ts'
import { userModelLines } from '../../../../shared/user-model/wording.ts'
import { createWorkMirror } from '../../../../shared/work-sessions/work-mirror.ts'

export type CharacterMemory = ReturnType<typeof createCharacterMemory>

/** All that the character window knows about its user. It keeps the user's name in step with the signed-in account. */
export function createCharacterMemory(page: Window, projectBridge: ProjectBridge) {
  const { jarn, jarnMemory: bridge, localStorage: storage } = page
  const work = createWorkMirror(jarn.getWorkContext)
  const roadmaps = createRoadmapMirror(projectBridge, work.workMirror)
  const memory: PageMemory = createPageMemory({
    bridge,
    storage,
    sources: {
      // `userModel` is declared further down and itself needs `memory`. The arrow function breaks
      // that circle, as long as nothing calls it before `userModel` has been assigned.
      userModelLines: () => userModelLines(userModel.currentUserModel()),
      roadmapProjects: roadmaps.roadmapProjects,
      matchRoadmapProject: (name) => matchRoadmapProject(roadmaps.roadmapProjects(), name),
      resolveProjectName: ({ path }) => resolveProjectName(work.workMirror(), path),
    },
  })
  const learning = {
    bridge,
    currentAccount: async () => (await jarn.getSession())?.userId ?? null,
    learningEnabled: memory.memoryEnabled,
  }
  const userModel = new PageUserModel(learning)
  const reflection = new Reflection({
    ...learning,
    userModel,
    storage,
    isOnline: () => page.navigator.onLine,
  })

  const syncName = () => void memory.syncUserNameFact(jarn.userName)
  let scope: string | undefined
  const unsubscribe = bridge.onChanged((snapshot) => {
    // `scope` starts undefined, so the first snapshot that names a scope syncs the name again.
    // After that, only a change of scope does, not every write.
    if (snapshot.scope !== scope) syncName()
    scope = snapshot.scope
  })
  syncName()
  return {
    ...memory,
    work,
    roadmaps,
    userModel,
    reflection,
    projects: createProjectLearning(memory, projectBridge),
    style: new StyleInForce(memory, styleMemoryOn(storage)),
    loopMemoryWrite: loopMemoryWrite.bind(null, memory),
    // Names may repeat: a project with an open session and a roadmap is listed from both. Before
    // the work mirror has a value, only roadmap names and their aliases are returned.
    liveProjectNames: (): string[] => [
      ...(work.workMirror()?.sessions.map(({ projectName }) => projectName) ?? []),
      ...roadmaps.roadmapProjects().flatMap(({ name, aliases }) => [name, ...aliases]),
    ],
    // Goes against the order of creation: `reflection` holds `userModel`, and `userModel` holds a
    // function of `memory`.
    dispose(): void {
      unsubscribe()
      reflection.dispose()
      userModel.dispose()
      memory.dispose()
    },
  }
}
