/** Lines are kept as bytes, one character for each, because a file can have any encoding. */
interface Hunk {
  /** Where the old lines begin, from 1; 0 in an empty file. */
  start: number
  count: number
  added: string[]
}

export interface FilePatch {
  /** The name after the change; for a deleted file, the name that it had. */
  path: string
  /** The name before the change, when it was another. */
  previousPath?: string
  isBinary: boolean
  hunks: Hunk[]
}

const ESCAPES: Record<string, string> = { a: '\x07', b: '\b', t: '\t', n: '\n', v: '\v', f: '\f', r: '\r' }
const HUNK = /^@@ -(\d+)(?:,(\d+))? \+\d+(?:,(\d+))? @@/

const utf8 = (bytes: string): string => Buffer.from(bytes, 'latin1').toString()

/** Git puts a name with special characters between quotes, with escapes as in C. */
function nameOf(text: string): string {
  if (!text.startsWith('"')) return utf8(text)
  return utf8(
    text
      .slice(1, text.lastIndexOf('"'))
      .replace(/\\([0-7]{3}|.)/g, (_escape, code: string) =>
        code.length === 3 ? String.fromCharCode(Number.parseInt(code, 8)) : (ESCAPES[code] ?? code),
      ),
  )
}

/** Without a rename, both names of the header are the same, so either half has it. */
const headerName = (names: string): string =>
  nameOf(names.slice(0, (names.length - 1) / 2)).slice('a/'.length)

/** Reads a patch that git wrote with the prefixes "a/" and "b/". */
export function readPatch(patch: Buffer): FilePatch[] {
  const files: FilePatch[] = []
  let file: FilePatch | undefined
  let hunk: Hunk | undefined
  /** The lines of the open hunk that are still to come. Inside a hunk, a line can look like a header. */
  let [oldLeft, newLeft] = [0, 0]
  for (const line of patch.toString('latin1').split('\n')) {
    if (hunk && oldLeft + newLeft > 0) {
      if (line.startsWith('\\')) continue
      if (!line.startsWith('+')) oldLeft--
      if (!line.startsWith('-')) newLeft--
      if (line.startsWith('+')) hunk.added.push(line.slice(1))
      continue
    }
    if (line.startsWith('diff --git ')) {
      file = { path: headerName(line.slice('diff --git '.length)), isBinary: false, hunks: [] }
      files.push(file)
    }
    if (!file) continue
    const [, start, oldCount = '1', newCount = '1'] = HUNK.exec(line) ?? []
    if (start) {
      hunk = { start: Number(start), count: Number(oldCount), added: [] }
      file.hunks.push(hunk)
      oldLeft = Number(oldCount)
      newLeft = Number(newCount)
    } else if (line.startsWith('rename from ')) file.previousPath = nameOf(line.slice('rename from '.length))
    else if (/^(?:rename|copy) to /.test(line)) file.path = nameOf(line.slice(line.indexOf(' to ') + 4))
    else if (line === 'GIT binary patch') file.isBinary = true
  }
  return files
}

/** Every name that the patch changes, adds or removes. */
export const changedPaths = (files: readonly FilePatch[]): string[] => [
  ...new Set(files.flatMap(({ path, previousPath }) => (previousPath ? [previousPath, path] : [path]))),
]
