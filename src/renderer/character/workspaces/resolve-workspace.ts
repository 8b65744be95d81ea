import { wordSet } from '../../../shared/util/words.ts'
import type { SavedWorkspace } from '../../../shared/workspaces/workspaces.ts'
import { cleanWorkspaceName } from './workspace-name.ts'

/** Enough when the ask called it a workspace: half of a name of two words. */
const STRICT_MIN = 0.5
/** Otherwise nearly the whole name has to be there. */
const LOOSE_MIN = 0.8
const PLAUSIBLE_MIN = 0.5
/** Shorter matches occur in too many names. */
const HIT_CHARACTERS_MIN = 4
export const MAX_WORKSPACE_CHOICES = 4

type Named = Pick<SavedWorkspace, 'name'>

export type WorkspaceResolution<Workspace extends Named = SavedWorkspace> =
  | { kind: 'hit'; workspace: Workspace }
  | { kind: 'miss' }
  /** The best come first. */
  | { kind: 'ambiguous'; candidates: Workspace[] }

const tokensOf = (text: string): string[] =>
  text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[\p{M}'’]/gu, '')
    .match(/[\p{L}\p{N}]+/gu) ?? []

/** A query is stripped of "my" and "setup", so "My dev setup" must match without them. */
const nameTokensOf = (name: string): string[] => tokensOf(cleanWorkspaceName(name) || name)

/** Speech has no apostrophes, and drops a plural's "s" easily. */
const tokenMatch = (one: string, other: string): boolean =>
  one === other || (one.length > 3 && other.length > 3 && (`${one}s` === other || one === `${other}s`))

/** How well a query matches a name, from 0 to 1. */
export function nameScore(query: string, name: string): number {
  const [said, named] = [tokensOf(query), nameTokensOf(name)]
  const hit = named.filter((token) => said.some((word) => tokenMatch(word, token)))
  if (hit.join('').length < HIT_CHARACTERS_MIN) return 0
  return 0.9 * (hit.length / named.length) + 0.1 * Math.min(1, named.length / said.length)
}

/** Whether the query is a name or a part of it, and nothing else. */
export function isNameOnly(query: string, name: string): boolean {
  const [said, named] = [tokensOf(query), nameTokensOf(name)]
  return said.length > 0 && said.every((word) => named.some((token) => tokenMatch(word, token)))
}

/** Returns the good matches, best first. On a tie the longer name wins. */
function rank<Workspace extends Named>(query: string, workspaces: readonly Workspace[], least: number) {
  return workspaces
    .map((workspace) => ({ workspace, score: nameScore(query, workspace.name) }))
    .filter(({ score }) => score >= least)
    .toSorted(
      (one, other) => other.score - one.score || other.workspace.name.length - one.workspace.name.length,
    )
}

const only = <Item>(items: readonly Item[]): Item | undefined => (items.length === 1 ? items[0] : undefined)

/** In "the streaks app" the last word is the most significant. */
function endingLike<Workspace extends Named>(query: string, workspaces: readonly Workspace[]): Workspace[] {
  const head = tokensOf(query).at(-1) ?? ''
  return workspaces.filter(({ name }) => tokenMatch(nameTokensOf(name).at(-1) ?? '', head))
}

const ambiguous = <Workspace extends Named>(candidates: Workspace[]): WorkspaceResolution<Workspace> => ({
  kind: 'ambiguous',
  candidates: candidates.slice(0, MAX_WORKSPACE_CHOICES),
})

/** Returns the best match, however close the second is. */
export function pickWorkspace<Workspace extends Named>(
  query: string,
  workspaces: readonly Workspace[],
  strict = true,
): Workspace | undefined {
  return rank(query, workspaces, strict ? STRICT_MIN : LOOSE_MIN)[0]?.workspace
}

/** For an answer, which is a name or a part of one and nothing else. */
export function resolveBareName<Workspace extends Named>(
  answer: string,
  workspaces: readonly Workspace[],
): WorkspaceResolution<Workspace> {
  // A pressed choice is the exact name, which distinguishes "Work setup" from "Work".
  const pressed = only(workspaces.filter(({ name }) => tokensOf(name).join() === tokensOf(answer).join()))
  if (pressed && answer) return { kind: 'hit', workspace: pressed }
  const said = cleanWorkspaceName(answer)
  // "Phase one" may be a name; in "the blue one" only "blue" belongs to it.
  for (const name of [said, said.replace(/ one$/i, '')]) {
    const fitting = workspaces.filter((workspace) => isNameOnly(name, workspace.name))
    const workspace = only(fitting)
    if (workspace) return { kind: 'hit', workspace }
    const found = resolveStrictWorkspace(name, fitting)
    if (fitting.length > 0) return found.kind === 'miss' ? ambiguous(fitting) : found
  }
  return { kind: 'miss' }
}

/** "My work email" is not the workspace "Work". */
const OTHER_THINGS = wordSet(
  'account calendar chat doc document email emails file files folder inbox laptop mail mails notes page pdf phone photos playlist presentation repo slides spreadsheet tab website window',
)

/** For an ask that only named something to open. */
export function resolveLooseWorkspace<Workspace extends Named>(
  query: string,
  workspaces: readonly Workspace[],
): WorkspaceResolution<Workspace> {
  const isOther = OTHER_THINGS.has(tokensOf(query).at(-1) ?? '')
  const ranked = rank(query, isOther ? endingLike(query, workspaces) : workspaces, PLAUSIBLE_MIN)
  const [best, second] = ranked
  if (best && best.score >= LOOSE_MIN && !(second && second.score >= LOOSE_MIN))
    return { kind: 'hit', workspace: best.workspace }
  if (!second) return { kind: 'miss' }
  const plausible = ranked.map(({ workspace }) => workspace)
  const workspace = only(endingLike(query, plausible))
  return workspace ? { kind: 'hit', workspace } : ambiguous(plausible)
}

export function resolveExactName<Workspace extends Named>(
  query: string,
  workspaces: readonly Workspace[],
): Workspace | undefined {
  const said = tokensOf(query).join(' ')
  return only(workspaces.filter(({ name }) => said !== '' && nameTokensOf(name).join(' ') === said))
}

/** For an ask that spoke of a workspace. */
export function resolveStrictWorkspace<Workspace extends Named>(
  query: string,
  workspaces: readonly Workspace[],
): WorkspaceResolution<Workspace> {
  // Also finds a name that is too short for a score.
  const exact = resolveExactName(query, workspaces)
  if (exact) return { kind: 'hit', workspace: exact }
  const ranked = rank(query, workspaces, STRICT_MIN)
  const tied = ranked.filter(({ score }) => ranked[0]!.score - score < 1e-9).map(({ workspace }) => workspace)
  if (tied.length === 0) return { kind: 'miss' }
  const alike = endingLike(query, tied)
  const workspace = only(tied) ?? only(alike)
  return workspace ? { kind: 'hit', workspace } : ambiguous(alike.length > 1 ? alike : tied)
}
