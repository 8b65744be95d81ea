import { codingAgentName } from '../../../shared/coding/live-work.ts'
import type { TermTabRow } from '../../desktop/terminals/tabs/tab-row.ts'
import { pickAgentTab, tabFolderName } from './pick-tab.ts'

interface SelectDeps {
  /** Null when the tabs can't be read. */
  termTabs(): Promise<readonly TermTabRow[] | null>
  focusTab(row: TermTabRow): Promise<{ ok: boolean; error?: string }>
  projectNames(): readonly string[]
}

/** What the hands are told of the selected tab, or what to ask the user first. Null when the ask names no tab. */
export type SelectedTab = { line: string } | { question: string; candidates: string[] } | null

export type SelectAgentTab = (ask: string) => Promise<SelectedTab>

function agentTabSeedLine(row: TermTabRow, name: string): string {
  const agent = row.agent ? ` (running ${codingAgentName({ agent: row.agent })})` : ''
  return `THE SESSION THEY MEANT: Jarn already selected the ${row.app} tab working in "${tabFolderName(row)}"${agent} for "${name}"; it is the front tab now. Do not click into the terminal and do not switch tabs: the front tab takes keystrokes as it is. Type the message into it directly.`
}

/** Brings the terminal tab that an ask means to the front, before anything is typed there. */
export function createSelectAgentTab({ termTabs, focusTab, projectNames }: SelectDeps): SelectAgentTab {
  const log = (line: string) => console.log(`[jarn-terminal-tabs] ${line}`)

  return async function selectAgentTab(ask) {
    const rows = (await termTabs().catch(() => null)) ?? []
    const pick = pickAgentTab(ask, rows, projectNames())
    if (pick.kind === 'none') {
      log(`no pick: ${pick.reason} (${rows.length} tab(s))`)
      return null
    }
    if (pick.kind === 'clarify') {
      const { name, candidates, question } = pick
      log(`no tab for "${name}" among ${rows.length} tab(s); asking (${candidates.join(', ')})`)
      return { question, candidates }
    }
    const { name, row, reason } = pick
    const { ok, error } = await focusTab(row).catch(() => ({ ok: false, error: 'focus-failed' }))
    log(
      `${name}: ${row.app} ${tabFolderName(row)}, ${reason}: ${ok ? 'selected' : `select FAILED (${error})`}`,
    )
    return ok ? { line: agentTabSeedLine(row, name) } : null
  }
}
