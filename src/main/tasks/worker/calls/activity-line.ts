/*
 * Builds a short progress line from a call's name and input alone, before there is any result. The
 * executor shows the line just before the tool runs and skips an empty one.
 */
import { textOr } from '../../../../shared/util/json.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import type { ToolUse } from '../turns/messages.ts'

/** Says what a call does, for the task's card. Empty for a call that is over at once. */
export function activityLine({ name, input }: ToolUse): string {
  const args = Array.isArray(input.args) ? input.args : []
  // Words that are not strings are dropped: `npm` with the arguments `test` and the number 3 gives
  // "npm test".
  const line = [input.command, ...args].filter((word) => typeof word === 'string').join(' ')
  const path = textOr(input.path, '')
  switch (name) {
    case 'run_command':
      return line && `Running ${line}`
    case 'terminal':
      // Only a start that names a command gets a line; reading from a session gives none.
      return input.action === 'start' && line ? `Starting ${line}` : ''
    case 'read_file':
      return path && `Reading ${path}`
    case 'write_file':
      return path && `Writing ${path}`
    case 'search':
      return `Searching the project for ${textOr(input.pattern, 'a text')}`
    case 'web_search':
      return `Looking up ${textOr(input.query, 'something')}`
    case 'delegate_research':
      return 'Waiting for the answer of a researcher'
    case 'browser':
      // An address without a recognisable host gives "Opening a page".
      return input.action === 'open' ? `Opening ${siteHost(textOr(input.url, '')) || 'a page'}` : ''
    case 'window':
      return 'Working in your window'
    case 'simulator':
      return 'Using a simulated iPhone'
    default:
      return ''
  }
}
