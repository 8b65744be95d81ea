/*
 * Starts the two feeds of work memory and stops them together. A timer runs the git history check
 * over the folders known from agent sessions, terminals and roadmaps, and the report feed listens
 * to background tasks. Both save through the same character memory.
 */
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { PageStorage } from '../../../../shared/memory/store/backing.ts'
import type { CharacterMemory } from '../memory/character-memory.ts'
import { createGitHistoryCheck } from './git-history/check.ts'
import { feedReportMemory } from './report-memory.ts'

/** The start of the application has other work for the disk. */
const FIRST_CHECK_MS = 2 * 60_000
const CHECK_INTERVAL_MS = 10 * 60_000

interface WorkMemoryDeps {
  jarn: Pick<Window['jarn'], 'getGitSince' | 'getBackgroundTasks' | 'onBackgroundTasksUpdate'>
  memory: CharacterMemory
  storage: PageStorage
}

/** Remembers what the user has committed in their projects, and the reports of background tasks. */
export function mountWorkMemory({ jarn, memory, storage }: WorkMemoryDeps): () => void {
  const { work, roadmaps } = memory
  const checkHistory = createGitHistoryCheck({
    storage,
    account: memory.memoryBridgeScope,
    memoryEnabled: memory.memoryEnabled,
    // The check wants a yes or no, and null from the memory means that nothing was saved.
    remember: async (draft) => (await memory.rememberDurably(draft)) !== null,
    getGitSince: jarn.getGitSince,
    // Built anew at each call, so a check sees the current mirrors. A folder can occur more than
    // once, for instance as a session and as a terminal, and terminals bring no name.
    candidates() {
      // Without a work mirror both lists are empty, and the roadmap projects remain.
      const { sessions = [], terminals = [] } = work.workMirror() ?? {}
      return [
        ...sessions.map(({ projectPath, projectName }) => ({ path: projectPath, name: projectName })),
        ...terminals.map(({ cwd }) => ({ path: cwd })),
        ...roadmaps.roadmapProjects().map(({ projectPath, name }) => ({ path: projectPath, name })),
      ]
    },
    refreshMirrors() {
      work.refreshWorkMirror(true)
      roadmaps.refreshRoadmapMirror(true)
    },
  })
  const check = () => withoutWaiting(() => checkHistory('timer'))
  const first = setTimeout(check, FIRST_CHECK_MS)
  // The interval counts from mounting and not from the first check, so checks come after about 2,
  // 10 and 20 minutes.
  const timer = setInterval(check, CHECK_INTERVAL_MS)
  return releaseAll(
    () => clearTimeout(first),
    () => clearInterval(timer),
    feedReportMemory({ memory, ...jarn }),
  )
}
