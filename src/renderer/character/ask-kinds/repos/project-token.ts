import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

/** The shape of a project's name. */
export const NAME = /[a-z\d][\w.-]*/

const COMMON_WORDS = new Set(
  `a an the my our your his her their its this that these those it me i we you there here any all some every each no
  anything something everything nothing both what whats which who how many much is are was were do does did has have had be been get got show list tell give check
  see find look make made in on of for from at inside to with about by and or git github repo repos repository project
  codebase code branch branches commit commits worktree worktrees status changes files uncommitted unpushed unstaged untracked pr prs pull request
  review merge open closed merged active recent latest last newest local remote origin main master current other new
  old stale today yesterday now week month progress sync one two three five ten few`.split(/\s+/),
)

/** Returns a word as the name of a project, or "" when it is a common word or a number. */
export function projectToken(word = ''): string {
  const name = trimEndChars(word, '.')
  return COMMON_WORDS.has(name.toLowerCase()) || /^\d+$/.test(name) ? '' : name
}

/** Returns the first project that group 1 of a match names. */
export function firstProject(text: string, pattern: RegExp): string {
  return (
    [...text.matchAll(new RegExp(pattern, 'gi'))].map(([, name]) => projectToken(name)).find(Boolean) ?? ''
  )
}

const SLUG_RE =
  /(?<=^|[\s("'`])(?!(?:and|or)\/)([a-z\d][\w-]{0,38}\/[a-z\d][\w.-]{0,99})(?=$|[\s)"'`?!,])(?! branch\b)/i

/** Returns the "owner/name" of a repository that a text holds. "Release/2.1 branch" names a branch. */
export function slugIn(text: string): string | undefined {
  return SLUG_RE.exec(text)?.[1]?.replace(/(?:\.git)?\.?$/, '')
}
