import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { BackgroundTaskStartInput } from '../../../shared/tasks/start-input.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { commandTimeoutMs, detectPackageManager } from '../../desktop/toolchain/tasks/package-manager.ts'
import type { TaskManagerDeps } from '../manager/deps.ts'

const INSTALL = 'install-dependencies'
const ASKS_TO_INSTALL = phrase`
  ^(?:re)?install (?:all )?(?:the |its |my )?(?:npm |node |project(?:'s)? )?(?:dependencies|packages|modules)
  (?: (?:of|in|for) (?:the |my |our )?\S+(?: project| repo(?:sitory)?)?)?[.!]?$`

/** The task as one of a fixed command, where its goal is no more than that. It works in the user's own project. */
export function asCommandTask(input: BackgroundTaskStartInput): BackgroundTaskStartInput {
  const { kind, goal, projectPath, provider = 'jarn', sources = [] } = input
  const isCommand =
    kind === 'agent-task' &&
    provider === 'jarn' &&
    sources.length === 0 &&
    ASKS_TO_INSTALL.test(goal) &&
    existsSync(join(projectPath, 'package.json'))
  return isCommand ? { ...input, kind: INSTALL } : input
}

/** What runs for each kind of task that needs no model. */
export const createCommandTasks = (
  assertNotBlocked: (path: string) => void,
): NonNullable<TaskManagerDeps['commandTasks']> => ({
  async [INSTALL]({ projectPath, projectName }, runStep) {
    assertNotBlocked(projectPath)
    const { manager } = detectPackageManager(projectPath)
    // "npm ci" deletes "node_modules" first, and fails when the lockfile is behind the manifest.
    const install = ['install']
    await runStep('Installing the dependencies', manager, install, commandTimeoutMs(manager, install))
    return `Installed the dependencies of ${projectName} with ${manager}.`
  },
})
