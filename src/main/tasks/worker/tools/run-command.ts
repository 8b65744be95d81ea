import { statfs } from 'node:fs/promises'
import type { SystemName } from '../../../../platform/operating-system.ts'
import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import {
  explainCommandFailure,
  isKnownFailure,
  lowDiskLine,
} from '../../../desktop/toolchain/output/explain-failure.ts'
import { lifecycleScripts, stripInstallNoise } from '../../../desktop/toolchain/output/install-notices.ts'
import { isInstallCommand } from '../../../desktop/toolchain/tasks/package-manager.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import { isSearchCommand, parseSearchArgs } from '../../../projects/files/search/search-arguments.ts'
import { SearchArgumentError, type SearchSpec } from '../../../projects/files/search/search-spec.ts'
import { isCommandPolicyError } from '../../../safety/commands/approval.ts'
import type { CommandPolicy } from '../../../safety/commands/policy.ts'
import { sshFailureHint, sshWithDefaults } from '../../../safety/commands/remote/connection.ts'
import type { WorkerSetting } from '../../contract/worker-setting.ts'
import type { WorkerTool } from '../../contract/worker-tool.ts'
import { withProjectManager } from './project-manager.ts'
import type { SearchProject } from './search-project.ts'

/** A line of plain words, which needs no shell to be taken apart. */
const PLAIN_LINE = /^[\w@%+=:,./-]+(?: +[\w@%+=:,./-]+)+$/
const SHELL_SYNTAX = /[|&;<>$`]/

interface CommandDeps {
  setting: WorkerSetting
  search: SearchProject
  system: SystemName
  toolchain: Pick<Toolchain, 'probeToolchain'>
  policy: Pick<CommandPolicy, 'classifyCommand'>
  guardInstall(root: string, args: readonly string[]): Promise<void>
  isInstalled(program: string): boolean
}

/** Models also send the whole line as the command. */
function commandOf(input: JsonObject): { command: string; args: string[] } {
  const command = textOr(input.command, '').trim()
  const args = Array.isArray(input.args) ? input.args.map(String) : []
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
    if (error instanceof SearchArgumentError) return undefined
    throw error
  }
}

export function createRunCommand(deps: CommandDeps): WorkerTool {
  const { setting, search, system, toolchain, policy, guardInstall, isInstalled } = deps
  const { root } = setting

  const freeBytes = async (): Promise<number | undefined> => {
    const disk = await statfs(root).catch(() => undefined)
    return disk && disk.bavail * disk.bsize
  }

  /** What the worker should know about a failure beside the program's own output. */
  async function notesOn(message: string, command: string, args: readonly string[]): Promise<string[]> {
    const notes: string[] = []
    if (isKnownFailure(message)) {
      const { managed, tools } = await toolchain.probeToolchain()
      const versions = Object.fromEntries(Object.entries(tools).map(([name, { version }]) => [name, version]))
      notes.push(
        explainCommandFailure(message, { command, root, managed, versions, freeBytes: await freeBytes() }),
      )
    }
    if (command === 'ssh') {
      const destination = args.find((arg, index) => !arg.startsWith('-') && args[index - 1] !== '-o')
      notes.push(sshFailureHint(message, destination ?? 'the machine', system))
    }
    const scripts = isInstallCommand(command, args) ? lifecycleScripts(root) : []
    if (scripts.length > 0)
      notes.push(`The install also runs these scripts of the project:\n${scripts.join('\n')}`)
    return notes
  }

  return {
    isReadOnly(input) {
      const { command, args } = commandOf(input)
      if (!command) return false
      return (
        searchOf(command, args) !== undefined ||
        policy.classifyCommand(command, args, { ...setting.policy, readOnly: true }).verdict === 'allow'
      )
    },

    async run(input, call) {
      const asked = commandOf(input)
      if (!asked.command) throw new Error('run_command needs command: the program, such as "npm".')
      if (/\s/.test(asked.command) && SHELL_SYNTAX.test(asked.command))
        throw new Error(
          'run_command starts one program without a shell. Pass the program as command and each argument in args, and make a call for each program.',
        )
      const spec = searchOf(asked.command, asked.args)
      if (spec) return search(spec, call)

      const planned = withProjectManager(root, asked.command, asked.args, isInstalled)
      const { command, note } = planned
      const args = command === 'ssh' ? sshWithDefaults(planned.args) : planned.args
      const isInstall = isInstallCommand(command, args)
      if (isInstall) await guardInstall(root, args)
      try {
        const output = await setting.run(command, args, { signal: call.signal })
        const notes = [note, isInstall && lowDiskLine(await freeBytes())]
        return [isInstall ? stripInstallNoise(output) : output, ...notes].filter(Boolean).join('\n')
      } catch (error) {
        const message = messageOf(error)
        // A message in JSON says itself what to do.
        if (call.signal.aborted || isCommandPolicyError(error) || message.startsWith('{')) throw error
        const notes = [note, ...(await notesOn(message, command, args))]
        throw new Error([message.trimEnd(), ...notes].filter(Boolean).join('\n'))
      }
    },
  }
}
