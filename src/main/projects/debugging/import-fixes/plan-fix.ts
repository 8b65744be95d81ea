import { isUtf8 } from 'node:buffer'
import { readFileSync, realpathSync, statSync } from 'node:fs'
import { dirname, extname, relative, resolve, sep } from 'node:path'
import { attempt } from '../../../../shared/util/attempt.ts'
import { isBelow } from '../../files/read-inside.ts'
import { unresolvedImport } from '../build-errors/unresolved-import.ts'
import { importCandidates } from '../import-candidates.ts'
import { findImport, isImportUsed, withoutStatement } from './import-statement.ts'
import { stripWholeLineComments } from './line-comments.ts'
import { stubModule } from './placeholder.ts'
import { isTaken, safeInsidePath } from './safe-path.ts'

const SOURCE_MAX_BYTES = 1_000_000

export interface MissingImport {
  /** The importing file, relative to the project. */
  importer: string
  /** The relative path that it imports. */
  specifier: string
}

export interface FixChange {
  file: string
  action: 'created' | 'edited'
  detail: string
}

export interface FixWrite {
  /** Relative to the project, with "/". */
  file: string
  content: string
  /** What the file held when the fix was planned; absent for a new file. */
  replaces?: string
  change: FixChange
}

const relativeTo = (root: string, path: string): string => relative(root, path).split(sep).join('/')

/** The imports of missing files that a failed build reports, each once. */
export function missingImportsFrom(root: string, output: string): MissingImport[] {
  const lines = output.split(/\r?\n/)
  const found = new Map<string, MissingImport>()
  for (const index of lines.keys()) {
    const { kind, file, specifier = '' } = unresolvedImport(lines, index) ?? {}
    if (kind !== 'missing-file' || !file || !/^\.{1,2}\//.test(specifier)) continue
    const importer = relativeTo(root, resolve(root, file))
    found.set(`${importer}\n${specifier}`, { importer, specifier })
  }
  return [...found.values()]
}

/** TypeScript names the compiled file, so the source is the one that is missing. */
function targetOf(folder: string, specifier: string, importer: string): string {
  const path = resolve(folder, specifier)
  const extension = extname(importer)
  if (!extname(path)) return path + (extension || '.js')
  return /^\.tsx?$/.test(extension) ? path.replace(/\.js$/, '.ts').replace(/\.jsx$/, '.tsx') : path
}

/**
 * The sets of writes that may repair the imports, to be tried in turn: first unused imports are removed and only files
 * that are used get a placeholder, then every missing file gets one. Null when an import can't be repaired.
 */
export function planAttempts(root: string, missing: readonly MissingImport[]): FixWrite[][] | null {
  const sources = new Map<string, string>()
  const preferred = new Map<string, FixWrite>()
  const created = new Map<string, FixWrite>()
  let canCreateAll = true

  for (const { importer, specifier } of missing) {
    const path = resolve(root, importer)
    const real = attempt(() => realpathSync(path))
    const status = real ? statSync(real) : undefined
    if (!real || !isBelow(root, real) || !status?.isFile() || status.size > SOURCE_MAX_BYTES) return null
    const bytes = readFileSync(real)
    // Text in another encoding would be written back damaged.
    if (!isUtf8(bytes)) return null
    const original = bytes.toString()
    const source = sources.get(importer) ?? original
    const target = targetOf(dirname(path), specifier, importer)
    const exists = importCandidates(resolve(dirname(path), specifier)).some(isTaken) || isTaken(target)
    // Code that is commented out neither imports a file nor needs one.
    const code = stripWholeLineComments(source)
    const statement = findImport(code, specifier)
    if (exists || !safeInsidePath(root, target) || !statement) return null

    const file = relativeTo(root, target)
    const content = stubModule(file, importer, statement)
    const create: FixWrite | null = content
      ? { file, content, change: { file, action: 'created', detail: `added the missing file ${file}` } }
      : null
    if (!create) canCreateAll = false
    else if (!created.has(file)) created.set(file, create)

    if (!isImportUsed(code, statement)) {
      const next = withoutStatement(source, statement)
      sources.set(importer, next)
      const detail = preferred.has(importer)
        ? `removed the unused imports of missing files from ${importer}`
        : `removed the unused import of ${specifier} from ${importer}`
      preferred.set(importer, {
        file: importer,
        content: next,
        replaces: original,
        change: { file: importer, action: 'edited', detail },
      })
    } else if (!create) return null
    else if (!preferred.has(file)) preferred.set(file, create)
  }

  const attempts = [[...preferred.values()]]
  const isOther = [...created.keys()].join('\n') !== [...preferred.keys()].join('\n')
  if (canCreateAll && isOther) attempts.push([...created.values()])
  return attempts[0]!.length > 0 ? attempts : null
}
