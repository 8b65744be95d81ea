import { basename, dirname, isAbsolute, join, normalize } from 'node:path'

/** A text that an expression may have. It can hold `UNKNOWN`. */
export interface PathText {
  text: string
  /** A `Path` of Python, whose methods act on its file. */
  isPath?: boolean
}

/** Stands for what can't be followed. */
export const UNKNOWN = '\0'

const CHOICES_MAX = 16

const isAbsolutePath = (text: string) => isAbsolute(text) || /^[a-z]:[\\/]/i.test(text)

/** Whether the text tells at least a folder. */
export const isFollowed = ({ text }: PathText) => text !== '' && !text.startsWith(UNKNOWN)

/** As `os.path.join` does it: an absolute part begins anew. */
export const joined = (parts: readonly PathText[]) =>
  parts.reduce((path, { text }) => (isAbsolutePath(text) ? text : path ? join(path, text) : text), '')

/** Every choice of one value for each part. */
export const combined = <T = PathText>(parts: readonly (readonly T[])[]): T[][] =>
  parts.reduce<T[][]>(
    (rows, values) => rows.flatMap((row) => values.map((value) => [...row, value])).slice(0, CHOICES_MAX),
    [[]],
  )

/** The texts of a template whose expressions have these values. */
export const filledTemplate = <T extends object>(
  parts: readonly (T | string)[],
  valuesOf: (expression: T) => readonly PathText[],
): PathText[] =>
  combined(parts.map((part) => (typeof part === 'string' ? [{ text: part }] : valuesOf(part)))).map(
    (values) => ({ text: values.map(({ text }) => text).join('') }),
  )

export const nameIn = ({ text }: PathText): PathText => ({ text: `./${basename(text)}` })
export const parentOf = (path: PathText): PathText =>
  isFollowed(path) ? { ...path, text: dirname(path.text) } : path
export const anyIn = ({ text }: PathText): PathText => ({ text: join(text, UNKNOWN), isPath: true })

/** Where a path leads from each of the folders; the folder of the part that is known, when the end isn't. */
export function placesOf(path: PathText, folders: readonly string[]): string[] {
  if (!isFollowed(path)) return []
  const [known = '', ...more] = path.text.split(UNKNOWN)
  const folder = more.length === 0 || /[\\/]$/.test(known) ? known : dirname(known)
  const absolute = isAbsolutePath(folder)
    ? [folder]
    : folders.filter((each) => !each.includes(UNKNOWN)).map((each) => join(each, folder))
  return absolute.map((each) => normalize(each).replace(/(?<=.)[\\/]$/, ''))
}
