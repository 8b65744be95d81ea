import type { TaskCrewLink } from '../../../shared/tasks/task.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { CrewWorkerContext } from './worker-context.ts'

export interface CrewRules {
  /** Returns a sentence for the worker when it must not make this call. */
  crewToolRefusal(
    tool: string,
    input: JsonObject,
    link: TaskCrewLink,
    place: Pick<CrewWorkerContext, 'writer' | 'artifactDir' | 'workspacePath'> & {
      browserMode: 'user' | 'headless'
    },
  ): string | null
  /** Returns the absolute path behind an "@crew" path. Throws a sentence for the worker. */
  artifactTarget(path: string, artifactsRoot: string, ownWorkerId: string, mode: 'read' | 'write'): string
}
