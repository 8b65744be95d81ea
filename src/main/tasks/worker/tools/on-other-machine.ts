/*
 * Wraps a worker tool so that one call can run over ssh instead of locally. The wrapper asks
 * argumentsOf for ssh arguments: if it gets some, remoteCall hands them to the task's command
 * runner, and otherwise the tool's own run handles the input. Failures of ssh come back with the
 * notes from failureNotes appended.
 */
import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { isCommandPolicyError } from '../../../safety/commands/approval.ts'
import type { SshArguments } from '../../contract/remote-machines.ts'
import type { RunTaskCommand } from '../../contract/worker-setting.ts'
import type { ToolCall, WorkerTool } from '../../contract/worker-tool.ts'
import type { FailureNotes } from './failure-notes.ts'

interface OtherMachinesDeps {
  run: RunTaskCommand
  failureNotes: FailureNotes
}

/**
 * Returns a function that lets a tool for files do the same on the machine that its input names. The command policy asks
 * the user about it.
 */
export function createRemoteCalls({ run, failureNotes }: OtherMachinesDeps) {
  async function remoteCall(host: string, args: SshArguments, { signal }: ToolCall): Promise<string> {
    try {
      return (await run('ssh', args, { signal })) || `(nothing printed by ${host})`
    } catch (error) {
      // An abort and a policy decision pass through as the same error object, because wrapping
      // them in a new Error would hide their kind from callers that test for it.
      if (signal.aborted || isCommandPolicyError(error)) throw error
      const message = messageOf(error)
      throw new Error([message.trimEnd(), ...(await failureNotes(message, 'ssh', args))].join('\n'))
    }
  }

  return (tool: WorkerTool, argumentsOf?: (input: JsonObject) => SshArguments | undefined): WorkerTool => ({
    ...tool,
    masksSecrets: (input) => !input.host && tool.masksSecrets?.(input) === true,
    async run(input, call) {
      const args = argumentsOf?.(input)
      return args ? remoteCall(textOr(input.host, ''), args, call) : tool.run(input, call)
    },
  })
}
