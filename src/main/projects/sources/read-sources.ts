import { lstat, realpath } from 'node:fs/promises'
import type { SourceFile, SourceFiles } from '../../../shared/ipc/project-knowledge.ts'
import { expandHome } from '../../../shared/util/expand-home.ts'
import { asObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { GuardedFolders } from '../../safety/blocked-folders/guarded-folders.ts'
import { errorCode } from '../../storage/disk-full.ts'
import { isProtectedName } from '../files/protected-names.ts'
import { isBelow, readInside } from '../files/read-inside.ts'
import { type PathRules, projectRootOf } from '../signals/project-folder.ts'

const PATHS_MAX = 8
const PATH_CHARS = 2048
const MAX_FILE_BYTES = 100_000
const MAX_TOTAL_BYTES = 250_000
const TEXT_MAX_CHARS = 110_000

interface SourcesDeps {
  os: PathRules
  isBlockedPath(path: string): boolean
  guarded: Pick<GuardedFolders, 'folderOf' | 'isGranted' | 'requestLine'>
}

/** Where the named files are looked for. */
interface Scope {
  project: string
  /** The folder of the first file that was named by an absolute path. */
  beside?: string
}

const hasProtectedName = (path: string) => path.split(/[\\/]/).some(isProtectedName)

const refusal = (path: string, error: string) => ({ files: [], errors: [{ path, error }] })

function problemOf(error: unknown): string {
  const code = errorCode(error)
  if (code === 'ENOENT' || code === 'ENOTDIR') return 'File not found.'
  if (code === 'EACCES' || code === 'EPERM') return 'macOS denied access to this file.'
  return messageOf(error) || 'This file could not be read.'
}

/** Reads a few named source files of one project. A file with keys, a link and a path outside the project are refused. */
export function createReadSources({ os, isBlockedPath, guarded }: SourcesDeps) {
  const { path, homeFolder } = os
  const projectOf = (file: string) => projectRootOf(os, file) || path.dirname(file)

  function scopeOf(paths: readonly string[], projectPath: unknown): Scope | SourceFiles {
    const absolute = paths.filter(path.isAbsolute)
    const relative = paths.filter((each) => !path.isAbsolute(each))
    const [folders, projects] = [path.dirname, projectOf].map(
      (folderOf) => new Set(absolute.map(folderOf)).size,
    )
    const hasBareName = relative.some((each) => path.basename(each) === each)
    if (relative.length > 0 && (projects! > 1 || (folders! > 1 && hasBareName)))
      return refusal(
        relative.join(', '),
        'These relative files could belong to more than one named folder. Give their absolute paths.',
      )
    const [first] = absolute
    if (first) return { project: projectOf(first), beside: path.dirname(first) }
    return typeof projectPath === 'string' && path.isAbsolute(projectPath)
      ? { project: projectPath }
      : refusal(
          paths.join(', '),
          'Which project folder contains these files? Give the folder or an absolute file path.',
        )
  }

  /** The real path of a file that may be read. */
  async function resolve(named: string, { project, beside }: Scope): Promise<{ root: string; file: string }> {
    const isAbsolute = path.isAbsolute(named)
    const folder = beside && path.basename(named) === named ? beside : project
    const target = path.resolve(folder, named)
    const root = isAbsolute ? projectOf(target) : project
    const isPrivate = 'This path contains private credentials or excluded project files.'
    if (hasProtectedName(named) || hasProtectedName(target)) throw new Error(isPrivate)
    if (!isBelow(root, target)) throw new Error('The file is outside the named project.')
    const realRoot = await realpath(root)
    const file = path.join(realRoot, path.relative(root, target))
    // The project's folder may be a link to one with keys.
    if (hasProtectedName(file)) throw new Error(isPrivate)
    if (isBlockedPath(target) || isBlockedPath(file)) throw new Error('That folder is blocked for Jarn.')
    if ((await realpath(file)) !== file) throw new Error('Files behind a symbolic link are not read.')
    return { root: realRoot, file }
  }

  async function read(named: string, scope: Scope, bytesBefore: number): Promise<SourceFile> {
    const { root, file } = await resolve(named, scope)
    const status = await lstat(file)
    if (!status.isFile()) throw new Error('The named path is not a regular text file.')
    if (status.size > MAX_FILE_BYTES || bytesBefore + status.size > MAX_TOTAL_BYTES)
      throw new Error('These files exceed the read limit. Request fewer files or a smaller source file.')
    const bytes = await readInside(root, file, MAX_FILE_BYTES)
    if (!bytes) throw new Error('This file could not be read.')
    if (bytes.includes(0)) throw new Error('The named file contains binary data.')
    const lines = new TextDecoder('utf-8', { fatal: true }).decode(bytes).split('\n')
    const text = lines.map((line, at) => `${at + 1}: ${line}`).join('\n')
    return { path: file, text, bytes: bytes.length, lineCount: lines.length }
  }

  /** The paths of a request with the folder that they belong to, or the refusal. */
  async function readRequest(request: unknown): Promise<{ paths: string[]; scope: Scope } | SourceFiles> {
    const { paths, projectPath } = asObject(request) ?? {}
    const isPath = (each: unknown): each is string =>
      typeof each === 'string' && each !== '' && each.length <= PATH_CHARS && !each.includes('\0')
    if (!Array.isArray(paths) || paths.length === 0 || paths.length > PATHS_MAX || !paths.every(isPath))
      return refusal('', 'Name between one and eight source files to read.')
    const expanded = paths.map((each) => expandHome(each, homeFolder))
    const closed = new Set<string>()
    const project = typeof projectPath === 'string' ? projectPath : ''
    // The project may be a folder that holds a guarded one.
    const named = expanded.map((each) => (project ? path.resolve(project, each) : each))
    for (const each of [...named, project]) {
      const guard = path.isAbsolute(each) && guarded.folderOf(each)
      if (guard && !(await guarded.isGranted(guard))) closed.add(guard)
    }
    if (closed.size > 0) return refusal(paths.join(', '), guarded.requestLine([...closed]))
    const scope = scopeOf(expanded, projectPath)
    return 'errors' in scope ? scope : { paths, scope }
  }

  async function readLocalSources(request: unknown): Promise<SourceFiles> {
    const named = await readRequest(request)
    if ('errors' in named) return named
    const { paths, scope } = named
    const found: SourceFiles = { files: [], errors: [] }
    let [bytes, chars] = [0, 0]
    for (const path of paths) {
      try {
        const file = await read(expandHome(path, homeFolder), scope, bytes)
        if (chars + file.text.length > TEXT_MAX_CHARS)
          throw new Error('The numbered source exceeds the answer context limit. Request fewer files.')
        bytes += file.bytes
        chars += file.text.length
        found.files.push(file)
      } catch (error) {
        found.errors.push({ path, error: problemOf(error) })
      }
    }
    return found
  }

  return {
    readLocalSources,

    /** Whether each of the paths names a file that `readLocalSources` may read. Empty for a request that it refuses. */
    async localSourcesExist(request: unknown): Promise<boolean[]> {
      const named = await readRequest(request)
      if ('errors' in named) return []
      return Promise.all(
        named.paths.map((path) =>
          resolve(expandHome(path, homeFolder), named.scope)
            .then(({ file }) => lstat(file))
            .then(
              (status) => status.isFile(),
              () => false,
            ),
        ),
      )
    },
  }
}
