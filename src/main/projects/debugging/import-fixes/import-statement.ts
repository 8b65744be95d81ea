import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'

export interface ImportStatement {
  /** Where the statement's lines begin and end in the source, with the last line break. */
  start: number
  end: number
  /** The names that it defines in the file. */
  locals: string[]
  wantsDefault: boolean
  /** The other names that it takes from the imported file. */
  named: string[]
}

const IDENTIFIER = /^[\p{ID_Start}$_][\p{ID_Continue}$]*$/u
const LINE_END = String.raw`[ \t]*;?[ \t]*(?:\r?\n|$(?![\s\S]))`

/** Reads what stands between "import" and "from". Null for a form that is not understood. */
function readClause(clause: string): Pick<ImportStatement, 'locals' | 'wantsDefault' | 'named'> | null {
  const text = clause.trim().replace(/^type\s+(?=[^,\s])/, '')
  const braces = /\{([^}]*)\}/.exec(text)
  const parts = (list = '') =>
    list
      .split(',')
      .map((part) => part.trim().replace(/^type\s+/, ''))
      .filter(Boolean)
  const named = parts(braces?.[1]).map((part) => part.split(/\s+as\s+/))
  const others = parts(text.replace(braces?.[0] ?? '', ''))
  const locals = [
    ...named.map(([name, local]) => local ?? name!),
    ...others.map((part) => part.replace(/^\*\s*as\s+/, '')),
  ]
  const names = [...locals, ...named.map(([name]) => name!)]
  if (!names.every((name) => IDENTIFIER.test(name))) return null
  return {
    locals,
    wantsDefault: named.some(([name]) => name === 'default') || others.some((part) => !part.startsWith('*')),
    named: named.flatMap(([name]) => (name === 'default' ? [] : name!)),
  }
}

/** The statement that imports the file, when it has lines of its own. */
export function findImport(source: string, specifier: string): ImportStatement | null {
  const file = `(["'])${escapeRegExp(specifier)}\\1${LINE_END}`
  const bare = new RegExp(`^[ \\t]*import\\s*${file}`, 'm').exec(source)
  const full = new RegExp(`^[ \\t]*import\\b([^;"']*?)\\bfrom\\s*${file.replace('\\1', '\\2')}`, 'm').exec(
    source,
  )
  const found = full ?? bare
  const clause = full ? readClause(full[1]!) : { locals: [], wantsDefault: false, named: [] }
  return found && clause && { start: found.index, end: found.index + found[0].length, ...clause }
}

export const withoutStatement = (source: string, { start, end }: ImportStatement): string =>
  source.slice(0, start) + source.slice(end)

/** Whether the rest of the file mentions a name of the import. A mention in a comment counts too. */
export const isImportUsed = (source: string, statement: ImportStatement): boolean =>
  statement.locals.some((name) =>
    new RegExp(`(?<![\\p{ID_Continue}$])${escapeRegExp(name)}(?![\\p{ID_Continue}$])`, 'u').test(
      withoutStatement(source, statement),
    ),
  )
