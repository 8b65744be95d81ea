/*
 * Walks the project's folders and searches the files in this process, with output in the style of
 * ripgrep. `visitFiles` decides which files count and hands each to a callback, whose result says
 * whether to go on. `nodeSearch` reads and matches the files there, while `leftOutLine` uses the
 * same walk only to collect those that are too large. File access is synchronous, so both pass in
 * a `breather` that regularly yields to the event loop and notices an abort.
 */
import { lstatSync, readdirSync, readFileSync } from 'node:fs'
import { join, relative, resolve, sep } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { attempt } from '../../../../shared/util/attempt.ts'
import { searchGlobMatcher } from '../glob.ts'
import { isProtectedName } from '../protected-names.ts'
import { fileTypeMatcher } from './file-types.ts'
import { ignoredPaths } from './ignored-paths.ts'
import { lineMatcher } from './line-matcher.ts'
import type { SearchSpec } from './search-spec.ts'

/** A larger text does not fit into a string. */
const READABLE_BYTES = 256 * 1024 * 1024
const NAMED_FILES = 5
const LINE_MAX = 400
/**
 * `files` counts the files that the walk meets, also those it doesn't search. `lines` limits the
 * output of the whole search.
 */
const LIMITS = { files: 20_000, lines: 400 }
/** The main thread does its other work after so long. */
const SLICE_MS = 10
const LINES_PER_CHECK = 200

/** Dependencies and caches. */
const NODE_SKIP_DIRS = new Set(
  'node_modules bower_components jspm_packages .git .hg .svn .venv venv __pycache__ .tox .next .nuxt .turbo .cache .expo .gradle Pods DerivedData'.split(
    ' ',
  ),
)
const STOPPED_EARLY = '[Search stopped early; narrow it with a path, -g GLOB or -t TYPE.]'

interface SearchDeps {
  signal?: AbortSignal
  /** Leaves out a path, which is relative to the root. */
  isHidden?(path: string): boolean
  limits?: typeof LIMITS
}

/**
 * A file has to fit one of the types and one of the globs, where any are given, and no exclusion.
 * `isExcluded` is returned separately so that the walk can skip a whole folder; the slash at the
 * end of "!dist/" is removed for that, as paths here have none.
 */
function wantedFiles({ globs, types, typesNot }: SearchSpec) {
  const included = globs.filter((glob) => !glob.startsWith('!')).map(searchGlobMatcher)
  const excluded = globs
    .filter((glob) => glob.startsWith('!'))
    .map((glob) => searchGlobMatcher(glob.slice(1).replace(/\/$/, '')))
  const isType = types.length > 0 ? fileTypeMatcher(types) : () => true
  const isOtherType = fileTypeMatcher(typesNot)
  const isExcluded = (path: string) => excluded.some((matches) => matches(path))
  const isWanted = (path: string, name: string) =>
    isType(name) &&
    !isOtherType(name) &&
    !isExcluded(path) &&
    (included.length === 0 || included.some((matches) => matches(path)))
  return { isExcluded, isWanted }
}

interface FoundFile {
  path: string
  size: number
  /** The search names it outright. */
  isNamed: boolean
}

/**
 * Calls `onFile` with the files that a search wants, until it returns false. The caller has checked that the paths lie in
 * the root. It reads synchronously, in short slices: thousands of small files take several times as long with promises.
 */
async function visitFiles(
  root: string,
  spec: SearchSpec,
  { isHidden = () => false, limits = LIMITS }: SearchDeps,
  breathe: () => Promise<void>,
  onFile: (file: FoundFile) => boolean | Promise<boolean>,
): Promise<{ isComplete: boolean }> {
  const { isExcluded, isWanted } = wantedFiles(spec)
  const isIgnored = ignoredPaths(root)
  let visited = 0
  let goesOn = true

  async function visit(path: string, isNamed: boolean): Promise<void> {
    if (!goesOn) return
    const stats = attempt(() => lstatSync(join(root, path)))
    // `lstatSync` does not follow links, and a link is neither a file nor a directory below. Links
    // met in the walk are therefore passed over, and it can't go round in circles.
    if (!stats || isHidden(path)) return
    const name = path.split('/').at(-1)!
    if (stats.isFile()) {
      visited++
      // Naming a file outright overrides globs and types, but not the protected names.
      const isSearched = !isProtectedName(name) && (isNamed || isWanted(path, name))
      goesOn = (!isSearched || (await onFile({ path, size: stats.size, isNamed }))) && visited < limits.files
      await breathe()
    } else if (stats.isDirectory() && !(path && isExcluded(path))) {
      // Sorting gives the output a steady order, so a search that hits a limit stops at the same
      // place while the files are unchanged.
      const names = readdirSync(join(root, path)).sort((a, b) => a.localeCompare(b))
      for (const entry of names) {
        const entryPath = path ? `${path}/${entry}` : entry
        const isSkipped = NODE_SKIP_DIRS.has(entry) || (!spec.hidden && entry.startsWith('.'))
        // The skipped folders, hidden names and ignore rules apply only to entries found in a
        // folder. A path in the spec, such as "node_modules/foo", goes straight to `visit` and is
        // searched.
        if (!isSkipped && !isProtectedName(entry) && !isIgnored(entryPath)) await visit(entryPath, false)
      }
    }
  }

  for (const path of spec.paths) {
    // Paths become relative, with "/" on every system: "./src/" gives "src", and "." gives an
    // empty string, which stands for the root and does not count as named.
    const inRoot = relative(root, resolve(root, path)).split(sep).join('/')
    await visit(inRoot, inRoot !== '')
  }
  return { isComplete: goesOn }
}

/** Lets the main thread do its other work every few milliseconds. */
function breather(signal?: AbortSignal): () => Promise<void> {
  let sliceEnd = performance.now() + SLICE_MS
  return async () => {
    if (performance.now() < sliceEnd) return
    await nextTurn()
    // An abort can only arrive while other code runs, so it is checked right after the pause. The
    // next slice starts here as well, which keeps the pause from counting against it.
    signal?.throwIfAborted()
    sliceEnd = performance.now() + SLICE_MS
  }
}

/**
 * With a `maxFileBytes` of 4 MiB, a file of 5 MiB is left out when found in a folder but searched
 * when named.
 */
const isTooLarge = ({ size, isNamed }: FoundFile, { maxFileBytes = READABLE_BYTES }: SearchSpec): boolean =>
  size > (isNamed ? READABLE_BYTES : maxFileBytes)

/** A line that names the files which a search leaves out for their size; empty without any. */
export async function leftOutLine(root: string, spec: SearchSpec, deps: SearchDeps = {}): Promise<string> {
  const files: string[] = []
  await visitFiles(root, spec, deps, breather(deps.signal), (file) => {
    if (isTooLarge(file, spec)) files.push(file.path)
    return true
  })
  return notSearched(files)
}

function notSearched(files: readonly string[]): string {
  // Seven files give five names "and 2 more".
  const more = files.length > NAMED_FILES ? ` and ${files.length - NAMED_FILES} more` : ''
  const names = files.slice(0, NAMED_FILES).join(', ') + more
  return names && `[Not searched, because large: ${names}. Name such a file as the path to search it.]`
}

/** Searches without ripgrep, in the form of its output. */
export async function nodeSearch(root: string, spec: SearchSpec, deps: SearchDeps = {}): Promise<string> {
  const { limits = LIMITS } = deps
  const matcher = lineMatcher(spec)
  const output: string[] = []
  const tooLarge: string[] = []
  const breathe = breather(deps.signal)

  function show(path: string, lines: readonly string[], hits: ReadonlySet<number>): void {
    // The set merges contexts that overlap. Hits at 3 and 5 with two lines around them give 1 to 5
    // and 3 to 7, shown once each as 1 to 7. The hits ascend and a set keeps its order of
    // insertion, so the lines come out in order.
    const shown = new Set<number>()
    for (const hit of hits)
      for (let at = Math.max(0, hit - spec.before); at <= Math.min(lines.length - 1, hit + spec.after); at++)
        shown.add(at)
    for (const at of shown) {
      // A hit at index 11 of "a.ts" reads `a.ts:12:text`, and the context line after it
      // `a.ts-13-text`.
      const mark = hits.has(at) ? ':' : '-'
      const line = lines[at]!
      const text = spec.onlyMatching && !spec.invert && hits.has(at) ? matcher.matches(line).join(' ') : line
      output.push(`${path}${mark}${at + 1}${mark}${text.slice(0, LINE_MAX)}`)
    }
  }

  async function searchFile(path: string): Promise<void> {
    const text = readFileSync(join(root, path), 'utf8')
    // A NUL character marks the file as binary, and it is passed over without a note.
    if (text.includes('\0')) return
    const lines = text.split(/\r?\n/)
    // The end of the last line begins no further one.
    if (lines.at(-1) === '') lines.pop()
    const hits = new Set<number>()
    // `maxCount` counts matching lines, not the matches within them.
    for (let at = 0; at < lines.length && hits.size < (spec.maxCount ?? Number.POSITIVE_INFINITY); at++) {
      // With `invert`, the lines that don't match are the hits.
      if (matcher.test(lines[at]!) !== spec.invert) hits.add(at)
      if (at % LINES_PER_CHECK === 0) await breathe()
    }
    if (hits.size === 0) return
    if (spec.filesOnly) output.push(path)
    else if (spec.count) output.push(`${path}:${hits.size}`)
    else show(path, lines, hits)
  }

  const { isComplete } = await visitFiles(root, spec, deps, breathe, async (file) => {
    if (isTooLarge(file, spec)) tooLarge.push(file.path)
    else await searchFile(file.path)
    // This is tested between files, so one file can push the output past the limit; the `slice`
    // below cuts the rest.
    return output.length < limits.lines
  })
  const result = output.slice(0, limits.lines).join('\n') || 'No matches.'
  return [result, !isComplete && STOPPED_EARLY, notSearched(tooLarge)].filter(Boolean).join('\n')
}
