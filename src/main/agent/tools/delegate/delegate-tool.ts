import { join } from 'node:path'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import type { BackgroundTaskStartInput, StartedTask } from '../../../../shared/tasks/start-input.ts'
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { LoopTool, ToolReceipt } from '../../loop/tool-contract.ts'
import { type NamedProjects, projectByName } from '../project-by-name.ts'

const KNOWN_MAX = 8000

interface DelegateDeps extends NamedProjects {
  home: string
  startTask(input: BackgroundTaskStartInput): Promise<StartedTask>
}

const failure = (error: string, out: string): ToolReceipt => ({
  ok: false,
  error,
  out,
  data: { task_state: 'none' },
})

/** Hands work to a background task. The worker asks the user itself before it does anything that needs a yes. */
export function delegateTool({ home, startTask, ...named }: DelegateDeps): LoopTool {
  /** Returns null for a name that is no project's. */
  async function folderOf(cwd: string): Promise<string | null> {
    const path = trimEndChars(cwd.startsWith('~') ? join(home, cwd.slice(1)) : cwd, '/\\')
    // The home folder is no project, and far too large to copy.
    if (!cwd || path === trimEndChars(home, '/\\')) return ''
    if (/^(?:\/|[a-z]:[\\/])/i.test(path)) return path
    return projectByName(named, cwd)
  }

  return {
    gate: 'none',
    async run({ ask_id: askId, step, signal }) {
      const brief = trimmedText(step.text)
      if (!brief) return failure('no_text', 'delegate needs the whole brief in text')
      const cwd = trimmedText(step.input.cwd)
      const projectPath = await folderOf(cwd)
      if (projectPath === null)
        return failure(
          'unknown_project',
          `no project is called ${cwd}; pass its folder as cwd, find it with world_search, or ask the user`,
        )
      if (signal.aborted) return { ok: false, error: 'cancelled' }

      const known = cutCharsSafe(trimmedText(step.input.known), KNOWN_MAX)
      const goal = known
        ? `${brief}\n\nWhat was read before this task began:\n${wrapUntrusted('earlier reads', known)}`
        : brief
      try {
        const task = await startTask({ kind: 'agent-task', projectPath, goal, askId, trigger: 'delegate' })
        return {
          ok: true,
          out: task.joinedFollowUp
            ? 'A task with this goal runs already; it was told what is new.'
            : 'Started. The user can follow it on its card and is told when it ends.',
          data: { task_state: 'started', task_id: task.id },
        }
      } catch (error) {
        return failure('declined', `Nothing was started: ${messageOf(error)}`)
      }
    },
  }
}
