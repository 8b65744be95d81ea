import type { TaskProvider } from './task.ts'

const NAMES: Record<TaskProvider, string> = { jarn: 'Jarn', claude: 'Claude Code', codex: 'Codex' }

export const providerName = ({ provider }: { provider: TaskProvider }): string =>
  NAMES[provider] ?? NAMES.jarn
