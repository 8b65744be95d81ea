/*
 * Writes the message that a worker gets after a restart, and recognises it by its opening. To a
 * fixed text it adds the setup commands that the checkpoint's messages show as done: tool results
 * that succeeded give the ids, and the assistant's calls with those ids give the command lines.
 * Only the check for node_modules looks at the copy itself.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { textOr } from '../../../shared/util/json.ts'
import { isInstallCommand } from '../../desktop/toolchain/tasks/package-manager.ts'
import type { WorkerCheckpoint } from '../contract/checkpoint.ts'
import { type ToolUse, textOfBlocks, toolUsesOf } from '../worker/turns/messages.ts'

const RESTORED =
  'Jarn restored this task from disk. Previous process/page/device handles are no longer valid. Inspect the workspace and create fresh task-owned resources; browser profile login state is retained. Do not assume previous side effects failed.'
const LINE_MAX = 120
const LINES_MAX = 8
const SETUP_SCRIPT = /^(?:build|typecheck|prebuild|codegen|generate|compile)(?::|$)/
const SETUP_WORDS = /\b(?:prebuild|pod install|migrate)\b/

export const isRestoreNote = (text: string): boolean => text.startsWith(RESTORED)

/**
 * A result without an exit code counts as success, and one with a code only when it is 0:
 * `{"exitCode": 1}` fails. The words Interrupted and Not run make it fail in either case.
 */
function succeeded(result: unknown): boolean {
  const text = textOfBlocks(result)
  const exitCode = /"exitCode"\s*:\s*(-?\d+)/.exec(text)?.[1]
  return (exitCode === undefined || exitCode === '0') && !/\b(?:Interrupted|Not run)\b/.test(text)
}

/** The command line of a call that set up the project. */
function setupLineOf({ name, input }: ToolUse): string | undefined {
  const command = textOr(input.command, '')
  if (!command || !(name === 'run_command' || (name === 'terminal' && input.action === 'start')))
    return undefined
  const args = (Array.isArray(input.args) ? input.args : []).filter((arg) => typeof arg === 'string')
  // `npm run build:web` gives `build:web`, and `yarn build` gives `build`. SETUP_SCRIPT wants the
  // whole name or a colon after it, so both match and `builder` does not.
  const script = (args[0] === 'run' ? args[1] : args[0]) ?? ''
  const isSetup =
    isInstallCommand(command, args) || SETUP_SCRIPT.test(script) || SETUP_WORDS.test(args.join(' '))
  return isSetup ? [command, ...args].join(' ').slice(0, LINE_MAX) : undefined
}

/** Names the setup that a restored worker need not repeat. */
function completedSetupNote(checkpoint: WorkerCheckpoint | undefined, workspacePath: string): string {
  const messages = checkpoint?.messages ?? []
  const passed = new Set(
    messages.flatMap(({ role, content }) =>
      role === 'user' && typeof content !== 'string'
        ? content
            .filter(
              (block) => block.type === 'tool_result' && block.is_error !== true && succeeded(block.content),
            )
            .map((block) => block.tool_use_id)
        : [],
    ),
  )
  const lines = messages
    .filter(({ role }) => role === 'assistant')
    .flatMap(toolUsesOf)
    .filter(({ id }) => passed.has(id))
    .flatMap((call) => setupLineOf(call) ?? [])
  if (existsSync(join(workspacePath, 'node_modules'))) lines.push('node_modules is present in the copy')
  // Repeats go before the cut, so running `npm ci` twice takes one of the eight places. The
  // node_modules line is added last, so eight different commands push it out.
  const listed = [...new Set(lines)].slice(0, LINES_MAX)
  return listed.length > 0
    ? ` Already done before the restart, so do not repeat it unless a check shows it is broken: ${listed.join('; ')}.`
    : ''
}

/** What a worker is told first after a restart. */
export const restoreNote = (checkpoint: WorkerCheckpoint | undefined, workspacePath: string): string =>
  RESTORED + completedSetupNote(checkpoint, workspacePath)
