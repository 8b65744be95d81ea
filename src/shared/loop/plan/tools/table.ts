import type { LoopToolName } from '../vocabulary.ts'
import { answer } from './answer.ts'
import { computer } from './computer.ts'
import { delegate } from './delegate.ts'
import { docsFetch } from './docs-fetch.ts'
import { files } from './files.ts'
import { guide } from './guide.ts'
import { look } from './look.ts'
import { memoryWrite } from './memory-write.ts'
import { open } from './open.ts'
import type { PlannerTool } from './planner-tool.ts'
import { projects } from './projects.ts'
import { run } from './run.ts'
import { historySearch, memorySearch, screenHistory, toolsSearch, worldSearch } from './searches.ts'
import { service } from './service.ts'
import { session } from './session.ts'

/** Every tool that a plan can name. The planner is told only about those that the Situation offers. */
export const PLANNER_TOOLS = {
  answer,
  open,
  computer,
  files,
  service,
  session,
  run,
  delegate,
  projects,
  look,
  memory_write: memoryWrite,
  history_search: historySearch,
  screen_history: screenHistory,
  memory_search: memorySearch,
  docs_fetch: docsFetch,
  world_search: worldSearch,
  tools_search: toolsSearch,
  guide,
} satisfies Record<LoopToolName, PlannerTool>
