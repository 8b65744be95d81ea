import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import type { ToolUse } from '../turns/messages.ts'

const LABEL_MAX = 160

/** Names a call in one line, such as "run_command npm test". */
export function describeCall({ name, input }: Pick<ToolUse, 'name' | 'input'>): string {
  const { command, args, action, path, url } = input
  const words = [command, ...(Array.isArray(args) ? args : []), action, path, url]
  return cutCharsSafe([name, ...words.filter((word) => typeof word === 'string')].join(' '), LABEL_MAX)
}
