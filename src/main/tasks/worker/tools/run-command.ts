/*
 * Runs one program for a worker, or answers the call with the built-in search when the command is
 * a search it can parse. Any other command passes a fixed sequence: refusal of protected files in
 * git revisions, translation to the project's package manager, the pipe check, ssh defaults, and
 * the registry check for installs. Only then does setting.run start it. Output and errors are both
 * extended with notes, so the worker learns what was changed or what may have gone wrong.
 */
import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { lowDiskLine } from '../../../desktop/toolchain/output/explain-failure.ts'
import { stripInstallNoise } from '../../../desktop/toolchain/output/install-notices.ts'
import { isInstallCommand } from '../../../desktop/toolchain/tasks/package-manager.ts'
import { isProtectedName } from '../../../projects/files/protected-names.ts'
import { isSearchCommand, parseSearchArgs } from '../../../projects/files/search/search-arguments.ts'
import { SearchArgumentError, type SearchSpec } from '../../../projects/files/search/search-spec.ts'
import { isCommandPolicyError } from '../../../safety/commands/approval.ts'
import type { CommandPolicy } from '../../../safety/commands/policy.ts'
import { sshWithDefaults } from '../../../safety/commands/remote/connection.ts'
import type { WorkerSetting } from '../../contract/worker-setting.ts'
import type { WorkerTool } from '../../contract/worker-tool.ts'
import { withPipeChecked } from '../calls/check-commands.ts'
import { type FailureNotes, freeBytesAt } from './failure-notes.ts'
import { withJsonSummary } from './json-output.ts'
import { withProjectManager } from './project-manager.ts'
import type { SearchProject } from './search-project.ts'

/** A line of plain words, which needs no shell to be taken apart. */
const PLAIN_LINE = /^[\w@%+=:,./-]+(?: +[\w@%+=:,./-]+)+$/
const SHOWS_REVISION = /^(?:show|diff|log|grep|cat-file)$/
const SHELL_SYNTAX = /[|&;<>$`]/

interface CommandDeps {
  setting: WorkerSetting
  search: SearchProject
  failureNotes: FailureNotes
  policy: Pick<CommandPolicy, 'classifyCommand'>
  guardInstall(root: string, args: readonly string[]): Promise<void>
  isInstalled(program: string): boolean
}

/** Models also send the whole line as the command. */
function commandOf(input: JsonObject): { command: string; args: string[] } {
  const command = textOr(input.command, '').trim()
  const args = Array.isArray(input.args) ? input.args.map(String) : []
  // The pattern needs at least two words, so a bare "npm" keeps its args untouched. For "npm test"
  // with args ["--", "x"], the result is npm with ["test", "--", "x"]. A line with quotes or shell
  // signs doesn't match and stays whole in command.
  if (!PLAIN_LINE.test(command)) return { command, args }
  const [program = '', ...words] = command.split(/ +/)
  return { command: program, args: [...words, ...args] }
}

/** The search that the command asks for. Undefined for any other command, and for a search with special options. */
function searchOf(command: string, args: readonly string[]): SearchSpec | undefined {
  if (!isSearchCommand(command)) return undefined
  try {
    return parseSearchArgs(command, args)
  } catch (error) {
    // Arguments that the built-in search can't express make this an ordinary command, which then
    // goes through the command policy.
    if (error instanceof SearchArgumentError) return undefined
    throw error
  }
}

/** A revision may still hold a file that the tools for files do not open, as in "git show HEAD:.env". */
function refuseProtectedRevisions(command: string, [verb = '', ...args]: readonly string[]): void {
  if (command !== 'git' || !SHOWS_REVISION.test(verb)) return
  for (const arg of args) {
    // Takes what follows the first colon: "HEAD~2:config/.env" gives "config/.env", and its part
    // ".env" is then found to be protected. Both kinds of slash separate parts.
    const path = /^[^:]*:(.+)$/s.exec(arg)?.[1]
    if (path?.split(/[\\/]/).some(isProtectedName))
      throw new Error(`git ${verb} cannot read ${path}: it is a protected file.`)
  }
}

export function createRunCommand(deps: CommandDeps): WorkerTool {
  const { setting, search, failureNotes, policy, guardInstall, isInstalled } = deps
  const { root } = setting

  return {
    isReadOnly(input) {
      const { command, args } = commandOf(input)
      if (!command) return false
      // A search counts as reading because run answers it through search and never starts the
      // named program. Everything else is judged by the policy with readOnly set, and only a plain
      // "allow" counts.
      return (
        searchOf(command, args) !== undefined ||
        policy.classifyCommand(command, args, { ...setting.policy, readOnly: true }).verdict === 'allow'
      )
    },

    async run(input, call) {
      const asked = commandOf(input)
      if (!asked.command) throw new Error('run_command needs command: the program, such as "npm".')
      // Looks at command alone, so "echo a && echo b" is refused while sh with ["-c", "a | b"]
      // goes on. Both tests must hold: a program path with a space but no shell sign is accepted.
      if (/\s/.test(asked.command) && SHELL_SYNTAX.test(asked.command))
        throw new Error(
          'run_command starts one program without a shell. Pass the program as command and each argument in args, and make a call for each program.',
        )
      const spec = searchOf(asked.command, asked.args)
      if (spec) return search(spec, call)

      refuseProtectedRevisions(asked.command, asked.args)
      // Must come before the install check below, which has to see the command that will really
      // run: "npm ci" may have become an install by pnpm.
      const { note, ...manager } = withProjectManager(root, asked.command, asked.args, isInstalled)
      const planned = withPipeChecked(manager.command, manager.args)
      const { command } = planned
      const args = command === 'ssh' ? sshWithDefaults(planned.args) : planned.args
      const isInstall = isInstallCommand(command, args)
      if (isInstall) await guardInstall(root, args)
      try {
        const output = await setting.run(command, args, {
          signal: call.signal,
          describeRun: call.describeRun,
        })
        // Free space is measured after the install, when its packages are already on the disk.
        const notes = [note, isInstall && lowDiskLine(await freeBytesAt(root))]
        return [isInstall ? stripInstallNoise(output) : withJsonSummary(output, setting.folder), ...notes]
          .filter(Boolean)
          .join('\n')
      } catch (error) {
        const message = messageOf(error)
        // A message in JSON says itself what to do.
        if (call.signal.aborted || isCommandPolicyError(error) || message.startsWith('{')) throw error
        // The package manager note is repeated on failure, since the error may come from another
        // program than the worker asked for. The args are the final ones, with the ssh defaults
        // included.
        const notes = [note, ...(await failureNotes(message, command, args))]
        throw new Error([message.trimEnd(), ...notes].filter(Boolean).join('\n'))
      }
    },
  }
}
