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
  /** Those of them that it takes only as types. */
  types: string[]
}

const IDENTIFIER = /^[\p{ID_Start}$_][\p{ID_Continue}$]*$/u
const LINE_END = String.raw`[ \t]*;?[ \t]*(?:\r?\n|$(?![\s\S]))`

/** Reads what stands between "import" and "from". Null for a form that is not understood. */
function readClause(clause: string): Omit<ImportStatement, 'start' | 'end'> | null {
  const text = clause.trim().replace(/^type\s+(?=[^,\s])/, '')
  const isTypeOnly = text !== clause.trim()
  const braces = /\{([^}]*)\}/.exec(text)
  const parts = (list = '') =>
    list
      .split(',')
      .map((part) => part.trim())
      .filter(Boolean)
  const named = parts(braces?.[1]).map((part) => {
    const [name = '', local = name] = part.replace(/^type\s+/, '').split(/\s+as\s+/)
    return { name, local, isType: isTypeOnly || /^type\s/.test(part) }
  })
  const others = parts(text.replace(braces?.[0] ?? '', ''))
  const locals = [
    ...named.map(({ local }) => local),
    ...others.map((part) => part.replace(/^\*\s*as\s+/, '')),
  ]
  const names = named.map(({ name }) => name)
  if (![...locals, ...names].every((name) => IDENTIFIER.test(name))) return null
  return {
    locals,
    wantsDefault: names.includes('default') || others.some((part) => !part.startsWith('*')),
    named: names.filter((name) => name !== 'default'),
    types: named.filter(({ isType }) => isType).map(({ name }) => name),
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
  const clause = full ? readClause(full[1]!) : { locals: [], wantsDefault: false, named: [], types: [] }
  return found && clause && { start: found.index, end: found.index + found[0].length, ...clause }
}

export const withoutStatement = (source: string, { start, end }: ImportStatement): string =>
  source.slice(0, start) + source.slice(end)

/** Whether the rest of the file mentions a name of the import. */
export const isImportUsed = (source: string, statement: ImportStatement): boolean =>
  statement.locals.some((name) =>
    new RegExp(`(?<![\\p{ID_Continue}$])${escapeRegExp(name)}(?![\\p{ID_Continue}$])`, 'u').test(
      withoutStatement(source, statement),
    ),
  )
