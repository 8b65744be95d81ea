import type { CodingAgent } from '../../../shared/coding/live-work.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { listWords } from '../../../shared/util/words.ts'
import type { TermTabRow } from '../../desktop/terminals/tabs/tab-row.ts'
import { projectInAsk } from './project-in-ask.ts'

const CANDIDATES_MAX = 8

type TabPick =
  | { kind: 'none'; reason: string }
  | { kind: 'clarify'; name: string; candidates: string[]; question: string }
  | { kind: 'picked'; name: string; row: TermTabRow; reason: string }

const nameKey = (name: string) => normText(name).replaceAll(' ', '')
const lastFolder = (path: string) =>
  path
    .replace(/[\\/]+$/, '')
    .split(/[\\/]/)
    .at(-1)!

/** The name by which the user knows a tab: its folder, or what its title begins with. */
export function tabFolderName({ cwd, title, app }: TermTabRow): string {
  if (lastFolder(cwd)) return lastFolder(cwd)
  const [first = '', second, ...rest] = title.split(' — ')
  return second && rest.length > 0 && nameKey(first) === nameKey(app) ? second : first
}

/**
 * How well a tab fits a project's name, from 0 (not at all) to 3 (its folder has this name). The name of a known project
 * fits no tab whose name is only similar.
 */
export function tabMatchScore({ cwd, title }: TermTabRow, name: string, isKnown = false): number {
  const [wanted, folder] = [nameKey(name), nameKey(lastFolder(cwd))]
  if (wanted.length < 3) return 0
  if (folder === wanted) return 3
  if (isKnown) {
    if (cwd) return cwd.split(/[\\/]/).some((part) => nameKey(part) === wanted) ? 2 : 0
    return title.split(/[\s/\\:]+/).some((word) => nameKey(word) === wanted) ? 1 : 0
  }
  const isLong = Math.min(wanted.length, folder.length) >= 4
  if (isLong && (folder.includes(wanted) || wanted.includes(folder))) return 2
  return wanted.length >= 4 && nameKey(title).includes(wanted) ? 1 : 0
}

function agentInAsk(ask: string): CodingAgent | undefined {
  if (/\bcodex\b/i.test(ask)) return 'codex'
  return /\bclaude\b/i.test(ask) ? 'claude-code' : undefined
}

const REASONS = ['', 'its title names', 'its folder matches', 'its folder is']

/** Chooses the tab of the project that an ask names, or the question which one is meant. */
export function pickAgentTab(ask: string, rows: readonly TermTabRow[], known: readonly string[]): TabPick {
  const name = projectInAsk(ask)
  if (!name) return { kind: 'none', reason: 'the ask names no project for the session' }
  if (rows.length === 0) return { kind: 'none', reason: 'no terminal tabs could be read' }
  const isKnown = known.some((project) => nameKey(project) === nameKey(name))
  const scored = rows.map((row) => ({ row, score: tabMatchScore(row, name, isKnown) }))
  const best = Math.max(...scored.map(({ score }) => score))
  if (best === 0) {
    if (!isKnown) return { kind: 'none', reason: `"${name}" is not a known project or an open tab folder` }
    const agentsFirst = rows.toSorted((a, b) => Number(!!b.agent) - Number(!!a.agent))
    const candidates = [...new Set(agentsFirst.map(tabFolderName))].slice(0, CANDIDATES_MAX)
    const question = `I couldn't find a terminal tab for ${name}. Which one is it: ${listWords(candidates, 'or')}?`
    return { kind: 'clarify', name, candidates, question }
  }
  const wanted = agentInAsk(ask)
  const rank = ({ agent, selected }: TermTabRow) =>
    (agent ? (wanted && agent !== wanted ? 2 : 4) : 0) + Number(selected)
  const fitting = scored.filter(({ score }) => score === best).map(({ row }) => row)
  const [row] = fitting.toSorted((a, b) => rank(b) - rank(a))
  return { kind: 'picked', name, row: row!, reason: `${REASONS[best]} "${name}"` }
}
