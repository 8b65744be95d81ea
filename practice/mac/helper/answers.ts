import { join } from 'node:path'
import type { HelperModule } from './deps.ts'
import { systemTools } from './system-tools.ts'

export const createHelperAnswers: HelperModule['createHelperAnswers'] = (mac) => ({
  permissionStates: () => mac.state().permissions,
  requestPermission: ({ permission }) => mac.askPermission(permission),
  async runTool({ tool, args, input }) {
    const run = Object.hasOwn(systemTools, tool) ? systemTools[tool] : undefined
    if (!run) return { code: 127, stdout: '', stderr: `${tool}: the practice Mac has no such tool\n` }
    return run(mac, args, input)
  },
})

export const tools: HelperModule['tools'] = Object.keys(systemTools)

export const toolCommand: HelperModule['toolCommand'] = [
  process.execPath,
  join(import.meta.dirname, 'tool.ts'),
]
