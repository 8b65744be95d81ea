import type { WorkTerminal } from '../../../../shared/coding/work-context.ts'
import type { TerminalShell } from '../tabs/terminal-shells.ts'

const MAX_TERMINALS = 12

export const isWorkFolder = (cwd: string, home: string): boolean => cwd !== '' && cwd !== '/' && cwd !== home

/** The newest tabs first. */
export const workTerminals = (shells: readonly TerminalShell[]): WorkTerminal[] =>
  shells
    .toSorted((a, b) => b.shellPid - a.shellPid)
    .map(({ app, cwd, command }) => ({ app: app || 'shell', cwd, command }))

/** The folders in which the user works, each with what runs there once. */
export function uniqueWorkTerminals(rows: readonly WorkTerminal[], home: string): WorkTerminal[] {
  const terminals = rows.filter(({ cwd }) => isWorkFolder(cwd, home))
  return [...new Map(terminals.map((each) => [JSON.stringify(each), each])).values()].slice(0, MAX_TERMINALS)
}
