import { clamp } from '../../../../shared/util/clamp.ts'

export const MAX_PATHS = 20
const MAX_CONTEXT = 10
export const MAX_COUNT = 200
const COUNT_DEFAULT = 20
const FILE_MAX_BYTES = 4 * 1024 * 1024

const PATTERN_MAX = 1000
const GLOB_MAX = 200
const GLOBS_MAX = 8
const TYPE_MAX = 20
const PATH_MAX = 1024
const FIELDS =
  'Fields: pattern (required), path, glob, type, ignoreCase, fixed, word, filesOnly, context, max.'

/** One search, for ripgrep and for the search without it. */
export interface SearchSpec {
  /** A line matches when any of them does. */
  patterns: string[]
  /** Relative to the project's folder. */
  paths: string[]
  ignoreCase: boolean
  /** Ignores case unless a pattern has a capital letter. */
  smartCase: boolean
  /** The patterns are plain text. */
  fixed: boolean
  word: boolean
  /** A match must be a whole line. */
  line: boolean
  invert: boolean
  onlyMatching: boolean
  pcre: boolean
  hidden: boolean
  filesOnly: boolean
  count: boolean
  before: number
  after: number
  /** For each file. Without one, every match counts. */
  maxCount?: number
  /** Larger files are left out, unless they are named outright. */
  maxFileBytes?: number
  globs: string[]
  types: string[]
  typesNot: string[]
}

export const emptySpec = (): SearchSpec => ({
  patterns: [],
  paths: [],
  ignoreCase: false,
  smartCase: false,
  fixed: false,
  word: false,
  line: false,
  invert: false,
  onlyMatching: false,
  pcre: false,
  hidden: false,
  filesOnly: false,
  count: false,
  before: 0,
  after: 0,
  globs: [],
  types: [],
  typesNot: [],
})

export class SearchArgumentError extends Error {
  override readonly name = 'SearchArgumentError'
}

const fail = (reason: string) => new SearchArgumentError(`${reason} ${FIELDS}`)

function textOf(value: unknown, name: string, max: number): string {
  if (value === undefined || value === null) return ''
  if (typeof value !== 'string' || value.length > max || /[\0\r\n]/.test(value))
    throw fail(`${name} must be one line of text under ${max} characters.`)
  return value
}

const textsOf = (value: unknown, name: string, max: number): string[] =>
  (Array.isArray(value) ? value : [value]).map((each) => textOf(each, name, max)).filter(Boolean)

function numberOf(value: unknown, name: string, least: number, most: number, usual: number): number {
  if (value === undefined || value === null || value === '') return usual
  const number = typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN
  if (!Number.isFinite(number)) throw fail(`${name} must be a number.`)
  return clamp(Math.floor(number), least, most)
}

const isOn = (value: unknown): boolean => value === true || value === 'true'

/** Checks what a model sent to the search tool. Throws a `SearchArgumentError`. */
export function typedSearchSpec(input: Readonly<Record<string, unknown>>): SearchSpec {
  const pattern = textOf(input.pattern ?? input.query, 'pattern', PATTERN_MAX)
  if (!pattern) throw fail('Give a pattern to search for.')
  const types = textsOf(input.type, 'type', TYPE_MAX)
  if (!types.every((type) => /^[\w+-]+$/.test(type))) throw fail('type must be a file type such as ts or py.')
  const paths = textsOf(input.path, 'path', PATH_MAX).slice(0, MAX_PATHS)
  const context = numberOf(input.context, 'context', 0, MAX_CONTEXT, 0)
  return {
    ...emptySpec(),
    patterns: [pattern],
    paths: paths.length > 0 ? paths : ['.'],
    ignoreCase: isOn(input.ignoreCase) || input.case === 'insensitive',
    smartCase: input.case === 'smart',
    fixed: isOn(input.fixed),
    word: isOn(input.word),
    filesOnly: isOn(input.filesOnly),
    before: context,
    after: context,
    maxFileBytes: FILE_MAX_BYTES,
    maxCount: numberOf(input.max, 'max', 1, MAX_COUNT, COUNT_DEFAULT),
    globs: textsOf(input.glob, 'glob', GLOB_MAX).slice(0, GLOBS_MAX),
    types,
  }
}
