import type { WorkerTools } from '../../contract/worker-tool.ts'

const NOTE = 'This task has no connected-service tools. The user can connect services in Connections.'

/** For a user who has connected no service. The worker can tell them how, instead of looking for another way. */
export const toolsWithoutServices = (taskId: string): WorkerTools => ({
  find_tools: {
    isReadOnly: () => true,
    async run() {
      console.log(`[jarn-tools] find_tools task=${taskId} matches=0 (no connected services)`)
      return JSON.stringify({ tools: [], note: NOTE })
    },
  },
})
