/*
 * Searches the disk for project folders whose folder, package or repository name fits a query,
 * under one deadline. `findProjects` checks the input, lets a `ProjectSearch` consider the
 * registered projects, then has it walk the roots and sorts what was found. Each read goes through
 * `#step`, which enforces the time limits, and a folder is opened or examined only after
 * `#mayRead` agrees. The maps and sets of the search live for one query, so nothing is remembered
 * between calls.
 */
import type { Dirent } from 'node:fs'
import { access, readdir, readFile, realpath, stat } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import type { FolderAccess } from '../../safety/blocked-folders/folder-access.ts'
import { isLibraryPath, protectedFolderOf } from '../../safety/blocked-folders/guarded-folders.ts'
import { type FoundProject, matchScore, plainName } from './project-names.ts'

export interface RegisteredProject extends FoundProject {
  /** Those that its "package.json" lists, of the ones that asks name. */
  frameworks?: string[]
}

const QUERY_CHARS = 200
const BUDGET_MS = 750
const STEP_MS = 150
const FILE_BYTES = 64_000
const ROOTS_MAX = 40
const WORKSPACES_MAX = 20
const FOUND_MAX = 20
const ENTRIES_MAX = 10_000
const FOLDERS_MAX = 1500
const GOOD_SCORE = 60
const AT_ONCE = 16
const FRAMEWORKS = ['expo', 'react-native', 'electron', 'next', 'vite']
const MARKERS = ['.git', 'Cargo.toml', 'pyproject.toml', 'go.mod', 'pubspec.yaml']
export const SKIP_DIRS = new Set([
  ...['node_modules', 'bower_components', 'vendor', 'Pods', 'dist', 'build', 'out', 'target', 'coverage'],
  ...['__pycache__', 'venv', 'env', 'site-packages', 'DerivedData', 'Library', 'AppData', 'Applications'],
])

/** Returns the repositories' names in the remote addresses of a git config file. */
export function remoteRepoNames(config: string): string[] {
  // Slashes at the end go before `.git`, so that `host:team/shop.git/` still gives `shop`.
  // Splitting at colons as well as slashes covers the short form, in which no slash need come
  // before the name.
  const names = new Set<string>()
  for (const [, address = ''] of config.matchAll(/^\s*url\s*=\s*(\S+)\s*$/gm)) {
    const name = address
      .replace(/\/+$/, '')
      .replace(/\.git$/i, '')
      .split(/[/:]/)
      .at(-1)!
    if (name) names.add(name.slice(0, 200))
  }
  return [...names].slice(0, 5)
}

/**
 * A name counts only if its version is a string, and the result has the order of `FRAMEWORKS`, not
 * that of the manifest.
 */
function frameworksOf({ dependencies, devDependencies }: JsonObject): string[] {
  const listed = { ...asObject(devDependencies), ...asObject(dependencies) }
  return FRAMEWORKS.filter((name) => typeof listed[name] === 'string')
}

export interface FindOptions {
  /** Searched first. */
  workspaceRoots?: readonly string[]
  /** Searched last. */
  extraRoots?: readonly string[]
  budgetMs?: number
  folderAccess?: FolderAccess
}

interface FindDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  documentsPath: string
  folderAccess: FolderAccess
  isBlockedPath(path: string): boolean
  registered: readonly FoundProject[]
}

/** One search by name, within its budget of time. Whatever can't be read in time is passed over. */
class ProjectSearch {
  readonly #query: string
  readonly #deps: FindDeps
  readonly #deadline: number
  readonly #registered: Set<string>
  /**
   * Holds promises rather than answers, by guarded folder, so that folders considered at the same
   * time share one question.
   */
  readonly #access = new Map<string, Promise<boolean>>()
  readonly #considered = new Set<string>()
  readonly #found = new Map<string, RegisteredProject & { score: number }>()

  constructor(query: string, budgetMs: number, deps: FindDeps) {
    this.#query = query
    this.#deps = deps
    this.#deadline = Date.now() + budgetMs
    this.#registered = new Set(deps.registered.map(({ projectPath }) => projectPath))
  }

  #left(): number {
    return this.#deadline - Date.now()
  }

  /**
   * Runs one read for at most `limitMs` or the rest of the budget, whichever is shorter, and
   * throws without starting it once the budget is spent. A late read isn't cancelled; only its
   * result is ignored. Callers therefore need a fallback for a rejection.
   */
  async #step<T>(work: () => Promise<T>, limitMs = STEP_MS): Promise<T> {
    const left = Math.min(limitMs, this.#left())
    if (left <= 0) throw new Error('The search is over.')
    const late = Promise.withResolvers<never>()
    const timer = setTimeout(() => late.reject(new Error('The read took too long.')), left)
    unrefTimer(timer)
    try {
      return await Promise.race([work(), late.promise])
    } finally {
      clearTimeout(timer)
    }
  }

  /**
   * Blocked paths are refused even when registered, while registration lifts the library and
   * guarded-folder checks. The path is judged as written before `realpath` touches the disk, then
   * again as resolved, because a link elsewhere may lead into a library, blocked or guarded
   * folder.
   */
  async #mayRead(folder: string): Promise<boolean> {
    const { os, documentsPath, isBlockedPath } = this.#deps
    if (isBlockedPath(folder)) return false
    if (this.#registered.has(folder)) return true
    if (isLibraryPath(os, folder)) return false
    const real = await this.#step(() => realpath(folder)).catch(() => folder)
    if (isLibraryPath(os, real) || isBlockedPath(real)) return false
    const guarded =
      protectedFolderOf(os, folder, [documentsPath]) || protectedFolderOf(os, real, [documentsPath])
    if (!guarded) return true
    // The infinite limit leaves just the search's remaining budget, as an answer about access may
    // take longer than a normal read. A failure or timeout counts as no access for the rest of
    // this search.
    const known =
      this.#access.get(guarded) ??
      this.#step(() => this.#deps.folderAccess(guarded), Number.POSITIVE_INFINITY).then(
        (state) => state === 'granted',
        () => false,
      )
    this.#access.set(guarded, known)
    return known
  }

  /**
   * A file of `FILE_BYTES` or more reads as empty text. For a manifest, parsing that text fails
   * and `consider` falls back to an empty object.
   */
  async #smallFile(path: string): Promise<string> {
    return this.#step(async () => ((await stat(path)).size < FILE_BYTES ? readFile(path, 'utf8') : ''))
  }

  /** Records the folder if it is a project of the asked name. */
  async consider(folder: string): Promise<void> {
    // Marked before the first await, so parallel calls can't examine a folder twice; one that
    // failed isn't tried again either. This goes by the path as given, whereas `#found` uses the
    // real path and so merges links to one project.
    if (this.#considered.has(folder)) return
    this.#considered.add(folder)
    if (!(await this.#mayRead(folder))) return
    const { path } = this.#deps.os
    const projectName = path.basename(folder) || folder
    const manifest = await this.#smallFile(path.join(folder, 'package.json'))
      .then((text) => asObject(JSON.parse(text)) ?? {})
      .catch((): JsonObject => ({}))
    const packageName = textOr(manifest.name, '').slice(0, 200)
    const frameworks = frameworksOf(manifest)
    const config = await this.#smallFile(path.join(folder, '.git', 'config')).catch(() => '')
    // A remote name counts only if all its words that aren't generic were said, which is what a
    // score from 60 means. Weaker matches must not make a folder look like a repository that was
    // asked for.
    const remoteName =
      remoteRepoNames(config).find((name) => matchScore(this.#query, [name]) >= GOOD_SCORE) ?? ''
    const score = matchScore(this.#query, [projectName, packageName, remoteName].filter(Boolean))
    if (score === 0 || (/expo/i.test(this.#query) && !frameworks.includes('expo'))) return
    // An exact name needs no proof that the folder is a project. For "shop", a folder `shop
    // photos` scores 30, so without a package name, a fitting remote or a marker file it is
    // dropped.
    if (score < 100 && !packageName && !remoteName && !(await this.#hasMarker(folder))) return
    const projectPath = await this.#step(() => realpath(folder)).catch(() => '')
    if (!projectPath || !(await this.#step(() => stat(projectPath))).isDirectory()) return
    this.#found.set(projectPath, {
      projectPath,
      projectName: path.basename(projectPath) || projectPath,
      score,
      ...(packageName && { packageName }),
      ...(frameworks.length > 0 && { frameworks }),
      ...(remoteName && plainName(remoteName) !== plainName(projectName) && { remoteName }),
    })
  }

  /**
   * The markers are checked in parallel, so together they take about one step's time instead of
   * five.
   */
  async #hasMarker(folder: string): Promise<boolean> {
    const { path } = this.#deps.os
    const found = await Promise.all(
      MARKERS.map((name) =>
        this.#step(() => access(path.join(folder, name))).then(
          () => true,
          () => false,
        ),
      ),
    )
    return found.includes(true)
  }

  /**
   * Goes through the folders breadth first. Below the second level it opens only what has the asked name. Without
   * a project of exactly this name, the files of the other folders can still tell that they are meant.
   */
  async walk(roots: readonly string[]): Promise<void> {
    const { path } = this.#deps.os
    const queue = roots.map((folder) => ({ folder, depth: 0 }))
    // Folders whose own name doesn't fit wait here for the second pass, since reading their files
    // costs more than comparing names.
    const others: string[] = []
    const isNamed = (folder: string) => matchScore(this.#query, [path.basename(folder)]) > 0
    const meet = async (folder: string) => {
      if (isNamed(folder)) await this.consider(folder).catch(() => {})
      else others.push(folder)
    }
    let entries = 0
    for (let taken = 0; taken < queue.length && taken < FOLDERS_MAX && entries < ENTRIES_MAX; taken++) {
      if (this.#left() <= 0) return
      const { folder, depth } = queue[taken]!
      // Only roots are met here; deeper folders were already met when their parent was listed.
      if (depth === 0) await meet(folder)
      // With root `code` at depth 0, `code/web` is opened whatever its name, `code/web/shop` only
      // if its name fits, and `code/web/shop/apps` is considered but never opened.
      const isOpened = depth < 2 || (depth === 2 && isNamed(folder))
      if (!isOpened || !(await this.#mayRead(folder))) continue
      const rows = await this.#step(() => readdir(folder, { withFileTypes: true })).catch((): Dirent[] => [])
      for (const row of rows) {
        // Files count towards the limit too, so one huge folder can't use up the search.
        if (++entries > ENTRIES_MAX) break
        // A symbolic link isn't a directory to `Dirent`, so the walk doesn't follow links and
        // can't run in circles through them.
        if (!row.isDirectory() || row.name.startsWith('.') || SKIP_DIRS.has(row.name)) continue
        const inner = path.join(folder, row.name)
        await meet(inner)
        // A full queue stops only the descent: `inner` has been met above and can still be found.
        if (queue.length < FOLDERS_MAX) queue.push({ folder: inner, depth: depth + 1 })
      }
    }
    if ([...this.#found.values()].some(({ score }) => score === 100)) return
    // The budget is checked before each batch, and `allSettled` keeps one unreadable folder from
    // ending the others.
    for (let at = 0; at < others.length && this.#left() > 0; at += AT_ONCE)
      await Promise.allSettled(others.slice(at, at + AT_ONCE).map((folder) => this.consider(folder)))
  }

  result(): RegisteredProject[] {
    const { path } = this.#deps.os
    // If `shop/shop` has a package name and the outer `shop` has none, the outer one is left out.
    // Equal scores are ordered by path, which keeps the result stable.
    const all = [...this.#found.values()]
    // A folder around the project itself often has the same name.
    const inner = new Set(
      all.filter(({ packageName }) => packageName).map(({ projectPath }) => path.dirname(projectPath)),
    )
    return all
      .filter(({ packageName, projectPath }) => packageName || !inner.has(projectPath))
      .sort((a, b) => b.score - a.score || a.projectPath.localeCompare(b.projectPath))
      .slice(0, FOUND_MAX)
      .map(({ score: _score, ...project }) => project)
  }
}

/** Finds project folders by a spoken or typed name, the best first. Never rejects. */
export async function findProjects(
  asked: unknown,
  { workspaceRoots = [], extraRoots = [], budgetMs = BUDGET_MS, folderAccess }: FindOptions,
  deps: FindDeps,
): Promise<RegisteredProject[]> {
  if (typeof asked !== 'string' || asked.length > QUERY_CHARS || plainName(asked).length < 2) return []
  const { os, documentsPath, registered } = deps
  // The deadline starts here, so considering the registered projects also uses up the budget,
  // which is held between 100 and 3000 ms.
  const search = new ProjectSearch(asked.trim(), Math.min(Math.max(budgetMs, 100), 3000), {
    ...deps,
    folderAccess: folderAccess ?? deps.folderAccess,
  })
  for (const { projectPath } of registered) await search.consider(projectPath).catch(() => {})
  // The order decides who survives: duplicates keep their first place, and whatever lies beyond
  // `ROOTS_MAX` is cut from the end. Relative paths are dropped, as they would depend on the
  // process's current folder.
  const roots = [
    ...workspaceRoots.filter((folder) => os.path.isAbsolute(folder)).slice(0, WORKSPACES_MAX),
    documentsPath,
    ...registered.map(({ projectPath }) => os.path.dirname(projectPath)),
    ...extraRoots.filter((folder) => os.path.isAbsolute(folder)),
  ]
  await search.walk([...new Set(roots)].slice(0, ROOTS_MAX))
  return search.result()
}
