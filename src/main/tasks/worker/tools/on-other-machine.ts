import type { JsonObject } from '../../../../shared/util/json.ts'
import type { SshArguments } from '../../contract/remote-machines.ts'
import type { RunTaskCommand } from '../../contract/worker-setting.ts'
import type { WorkerTool } from '../../contract/worker-tool.ts'

/** Lets a tool for files do the same on the machine that its input names. The command policy asks the user about it. */
export const alsoOnOtherMachines = (
  tool: WorkerTool,
  run: RunTaskCommand,
  argumentsOf?: (input: JsonObject) => SshArguments | undefined,
): WorkerTool => ({
  ...tool,
  masksSecrets: (input) => !input.host && tool.masksSecrets?.(input) === true,
  async run(input, call) {
    const args = argumentsOf?.(input)
    return args ? run('ssh', args, { signal: call.signal }) : tool.run(input, call)
  },
})
