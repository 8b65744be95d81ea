import { normText } from '../../../shared/util/norm-text.ts'
import { nameKeys } from '../records/names.ts'
import type { ProjectRecord } from '../records/project-record.ts'
import type { HistoryProject } from './result.ts'

/** "ada/shop", on its own or in an address of GitHub. */
const REPOSITORY = /(?:github\.com\/|(?<![\w./~-]))([a-z\d][a-z\d-]{0,38}\/[\w.-]*[\w-])(?![\w/])/gi
/** A date, a choice of words, a branch or a file, such as "12/24", "opened/merged", "fix/cart" and "src/main.ts". */
const NO_REPOSITORY =
  /^(?:\d+\/\d+$|(?:and|opened|merged|closed|commits?|committed|prs?|changes?|changed|releases?|released|feature|feat|fix|bugfix|hotfix|chore|origin|upstream|src|app|lib|docs|tests?|packages)\/)/i
const PLACE = /\b(?:in|of|for|on|from|at) (?!in |at |for |from )(?:the |my |our |this )?([\w][\w.-]*\w)/gi
/** What may follow "in", "of" or "on" without naming a project. */
const NO_NAME =
  /^(?:(?:the )?(?:last|latest|recent|past|next|this|that|it|here|main|master|production|prod|github|gitlab|git|jarn|general|total|all|january|february|march|april|may|june|july|august|september|october|november|december|\w+days?|today|repo(?:sitory)?|project|codebase|branch|code|app|site|prs?|pull|commits?|changes?|\d[\w-]*))$/i

/** What an ask puts after "in", "for" or "at", such as the name of a project, an application or a company. */
export const namedPlaces = (ask: string): string[] =>
  [...ask.matchAll(PLACE)].map(([, name]) => name!).filter((name) => !NO_NAME.test(name))

interface IdentifyDeps {
  /** The record of the project that the ask names. */
  recordInAsk(ask: string): ProjectRecord | null
  /** The folder of the one project that has this name. */
  findFolder(name: string): Promise<string | null>
  /** The project that a folder belongs to; empty when it belongs to none. */
  projectRootOf(path: string): string
  openFolders(): Promise<readonly string[]>
  baseName(path: string): string
  /** "owner/name" of the folder's repository on GitHub. */
  githubRepo(folder: string): Promise<string | undefined>
  /** Whether the folder may be read. */
  isReadable(folder: string): Promise<boolean>
}

export type Identified = { project: HistoryProject; isNamed: boolean }

/** Finds the project that a question is about: the one it names, or the only one that the user works in. */
export function createIdentifyProject(deps: IdentifyDeps) {
  async function projectAt(path: string, name = deps.baseName(path)): Promise<HistoryProject> {
    if (!(await deps.isReadable(path))) return { id: `folder:${path}`, name }
    const repo = await deps.githubRepo(path).catch(() => undefined)
    return { id: `folder:${path}`, name, path, ...(repo && { repo }) }
  }

  /** `isAboutCode` says that a name in the ask is worth a search for a project that Jarn doesn't know yet. */
  return async (ask: string, isAboutCode: boolean): Promise<Identified | 'ambiguous' | null> => {
    const repo = [...ask.matchAll(REPOSITORY)]
      .map(([, found]) => found!)
      .find((found) => !NO_REPOSITORY.test(found))
    if (repo) return { project: { id: `github:${repo.toLowerCase()}`, name: repo, repo }, isNamed: true }
    const record = deps.recordInAsk(ask)
    if (record?.folder) {
      // The record may also have the names of other folders.
      const words = ` ${normText(ask)} `
      const [said] = nameKeys(record)
        .filter((key) => words.includes(` ${key} `))
        .sort((a, b) => b.length - a.length)
      const folder = said && (await deps.findFolder(said))
      const project =
        folder && folder !== record.folder
          ? await projectAt(folder)
          : await projectAt(record.folder, record.brand || record.names[0])
      return { project, isNamed: true }
    }
    const names = namedPlaces(ask)
    for (const name of isAboutCode ? names : []) {
      const folder = await deps.findFolder(name)
      if (folder) return { project: await projectAt(folder), isNamed: true }
    }
    // It is about something else, such as the last release of another company.
    if (names.length > 0 || !isAboutCode) return null
    const open = new Set((await deps.openFolders()).flatMap((folder) => deps.projectRootOf(folder) || []))
    const [only] = open
    if (!only) return null
    return open.size > 1 ? 'ambiguous' : { project: await projectAt(only), isNamed: false }
  }
}
