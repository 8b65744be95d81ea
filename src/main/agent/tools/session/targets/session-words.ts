import type { SessionRow } from '../../../../../shared/loop/situation.ts'
import { projectsNamedIn } from '../../../../../shared/projects/named-in-text.ts'
import { nameWords } from '../../../../../shared/ranking/words.ts'
import { projectInAsk } from '../../../../coding/tab-choice/project-in-ask.ts'
import { withoutWindowSize } from '../../../../desktop/terminals/tabs/tab-row.ts'
import { lastSegment } from '../../../names/path-key.ts'

const wordSet = (words: string) => new Set(words.split(/\s+/))

/** Words that say nothing about which session is meant. */
const GENERIC_WORDS = wordSet(
  `the and for with from this that these those one ones other another both all each agent agents assistant session
  sessions terminal terminals tab tabs window shell zsh bash fish node npm run running claude code codex project projects
  folder repo home users user work working test tests task build fix add make new open file files use using update change
  remove delete create write read check show tell ask let have get give put set start stop continue finish done what when
  where how why who please can you your its his her him them they not any some more also just only now again`,
)
/** Too short to name a session, except as a project's name. */
const SHORT_WORDS = wordSet('a an it me my we us our is to of in on at do')
/** They name a project's part. They tell sessions apart only when some have one and others don't. */
const ROLE_PROJECT_WORDS = wordSet(
  'app apps web website site frontend front backend back server client api service mobile desktop ios android admin dashboard docs landing library core main',
)
const NAME_FILLER = wordSet('claude gpt gemini model models ai latest preview version the')

const projectWords = ({ project, cwd = '', title = '' }: SessionRow): string[] =>
  [project, lastSegment(cwd), withoutWindowSize(title)].flatMap(nameWords)

/** The role words that some but not all of the sessions carry. */
function distinguishingRoleWords(rows: readonly SessionRow[]): string[] {
  const carried = rows.map((row) => new Set(projectWords(row)))
  return [...ROLE_PROJECT_WORDS].filter((word) => {
    const count = carried.filter((words) => words.has(word)).length
    return count > 0 && count < rows.length
  })
}

/**
 * The sessions of the project whose whole name is said, as "shop" is not "shop-admin". Of several such projects, the one
 * that is named for a session counts.
 */
function inNamedProject(said: string, rows: readonly SessionRow[]): readonly SessionRow[] {
  const projects = rows.map((row) => ({
    row,
    projectName: row.project || lastSegment(row.cwd ?? ''),
    projectPath: row.cwd ?? '',
  }))
  const named = [projectInAsk(said), said]
    .map((text) => projectsNamedIn(text, projects))
    .find(({ length }) => length > 0)
  return new Set(named?.map(({ projectPath }) => projectPath)).size === 1
    ? named!.map(({ row }) => row)
    : rows
}

/** The ids of the sessions that the user's words name. */
export function sessionsSaidByWord(said: string, rows: readonly SessionRow[]): string[] {
  const saidWords = new Set(nameWords(said))
  const telling = new Set(distinguishingRoleWords(rows))
  const names = (word: string) =>
    word.length >= 3 &&
    (telling.has(word) || !(GENERIC_WORDS.has(word) || ROLE_PROJECT_WORDS.has(word))) &&
    saidWords.has(word)
  const saidRows = rows.filter((row) =>
    [...projectWords(row), ...nameWords(row.model), ...nameWords(row.cli)].some(names),
  )
  return (saidRows.length > 1 ? inNamedProject(said, saidRows) : saidRows).map(({ id }) => id)
}

/** Whether words such as "the agent" or "it" point at a session without naming one. */
export function namesNothing(named: string, rows: readonly SessionRow[]): boolean {
  const words = nameWords(named)
  const names = rows.flatMap(({ project, cwd = '' }) =>
    [project, lastSegment(cwd)].map((name) => nameWords(name).join(' ')),
  )
  return (
    words.every((word) => GENERIC_WORDS.has(word) || SHORT_WORDS.has(word)) &&
    !names.some((name) => name && ` ${words.join(' ')} `.includes(` ${name} `))
  )
}

/** Whether the user said the words that a plan quotes for a session, also when written together. */
export function saidCarries(said: string, named: string): boolean {
  const spaced = (text: string) =>
    text
      .normalize('NFKC')
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, ' ')
      .trim()
  const words = spaced(named)
    .split(' ')
    .filter((word) => word.length >= 2 || /[^\0-\x7f]/.test(word))
  const saidWords = spaced(said).split(' ')
  if (words.length === 0) return false
  return words.every((word) => saidWords.includes(word)) || saidWords.join('').includes(words.join(''))
}

function agentIdentityTokens({ kind, model, cli }: SessionRow): string[] {
  const ofModel = nameWords(model).filter(
    (word) => word.length >= 2 && !GENERIC_WORDS.has(word) && !NAME_FILLER.has(word),
  )
  const ofCli = nameWords(cli).filter((word) => word.length >= 2 && word !== 'claude' && word !== 'code')
  return [
    ...new Set([
      ...ofModel,
      ...ofCli,
      ...(cli === 'agy' ? ['antigravity'] : []),
      ...(kind === 'codex' ? ['codex'] : []),
    ]),
  ]
}

/** Whether the phrase names this session's agent and that of no other session. */
export function phraseUniquelyIdentifiesAgent(
  phrase: string,
  row: SessionRow,
  rows: readonly SessionRow[],
): boolean {
  const words = nameWords(phrase)
  const own = agentIdentityTokens(row).filter((token) => words.includes(token))
  if (own.length > 0) {
    const carriers = rows.filter((each) => agentIdentityTokens(each).some((token) => own.includes(token)))
    if (carriers.length === 1 && carriers[0]!.id === row.id) return true
  }
  const ofClaude = rows.filter(({ kind }) => kind === 'claude-code')
  return (
    row.kind === 'claude-code' &&
    words.includes('claude') &&
    ofClaude.length === 1 &&
    rows.length > ofClaude.length
  )
}
