import type { CodingAgent } from '../../../../shared/coding/live-work.ts'
import { isInteractiveShellComm, type PsRow } from '../processes.ts'

interface TtyForeground {
  leader: PsRow
  /** Every foreground process is a shell. */
  shell: boolean
}

const isInForegroundGroup = ({ pgid, tpgid = 0 }: PsRow) => tpgid > 0 && tpgid === pgid

/** What has the keyboard of a terminal, from the terminal's processes. */
export function foregroundOf(rows: readonly PsRow[]): TtyForeground | null {
  const inGroup = rows.filter(isInForegroundGroup)
  const foreground = inGroup.length > 0 ? inGroup : rows.filter(({ stat }) => stat?.includes('+'))
  const leader =
    foreground.find(({ pid, pgid }) => pid === pgid) ?? foreground.sort((a, b) => a.pid - b.pid)[0]
  return leader ? { leader, shell: foreground.every(({ comm }) => isInteractiveShellComm(comm)) } : null
}

/** The coding agent that has the keyboard of a terminal, from the terminal's processes. */
export function agentInForeground(rows: readonly PsRow[]): CodingAgent | 'agy' | null {
  const names = rows.filter(isInForegroundGroup).map(({ comm }) => comm.split('/').at(-1))
  // The npm package calls its program "claude.exe" on every system.
  if (names.includes('claude') || names.includes('claude.exe')) return 'claude-code'
  return (['codex', 'agy'] as const).find((name) => names.includes(name)) ?? null
}
