import { isUtf8 } from 'node:buffer'
import type { ConflictFile } from '../../../../shared/tasks/task.ts'
import type { FilePatch } from '../patch/read-patch.ts'
import type { Version, Versions } from './kept-versions.ts'
import { MARK_LENGTH } from './merge-versions.ts'

const TEXT_MAX = 4000
const LINES_AROUND = 3
const BINARY = '(not a text file)'
const REMOVED = '(lines removed)'
const FIRST_LINE = { start: 1, count: 1, added: [] }
const [BEGIN, MIDDLE, END] = ['<', '=', '>'].map((sign) => sign.repeat(MARK_LENGTH)) as [
  string,
  string,
  string,
]

const textOf = (lines: readonly string[]): string => {
  const bytes = Buffer.from(lines.join('\n'), 'latin1')
  return bytes.toString(isUtf8(bytes) ? 'utf8' : 'latin1')
}

const linesOf = (version: Version): string[] =>
  version?.bytes.toString('latin1').replace(/\n$/, '').split('\n') ?? []

/** Without carriage returns: between its marks, git adds one to a last line that has no line break. */
const blockOf = (lines: readonly string[]): string => `\n${lines.join('\n')}\n`.replaceAll('\r', '')

/** What stands between git's marks. Null when the file has none. */
function betweenMarks(merged: Version, mine: Version): Omit<ConflictFile, 'path'> | null {
  const lines = linesOf(merged)
  const userText = blockOf(linesOf(mine))
  const [yours, task]: [string[], string[]] = [[], []]
  const markAfter = (at: number, mark: string) =>
    lines.findIndex((line, index) => index > at && line.startsWith(mark))
  for (let begin = markAfter(-1, BEGIN); begin >= 0; ) {
    const middle = markAfter(begin, MIDDLE)
    const end = markAfter(middle, END)
    let shown = lines.slice(begin + 1, middle)
    // The lines around a clash may have other changes of the task.
    for (let away = 1; away <= LINES_AROUND; away++) {
      const [above, below] = [lines[begin - away], lines[end + away]]
      if (above !== undefined && userText.includes(blockOf([above, ...shown]))) shown = [above, ...shown]
      if (below !== undefined && userText.includes(blockOf([...shown, below]))) shown = [...shown, below]
    }
    yours.push(textOf(shown))
    task.push(textOf(lines.slice(middle + 1, end)) || REMOVED)
    begin = markAfter(end, BEGIN)
  }
  return yours.length > 0 ? { yours: yours.join('\n...\n'), task: task.join('\n...\n') } : null
}

/** The lines of the user's file where the patch has its own. */
function linesAt({ isBinary, hunks }: Pick<FilePatch, 'isBinary' | 'hunks'>, mine: Version): string {
  if (!mine) return '(the file is gone or renamed)'
  if (isBinary) return BINARY
  const lines = linesOf(mine)
  return hunks
    .map(({ start, count }) => {
      const from = Math.max(1, start) - 1
      return textOf(lines.slice(from, from + Math.max(1, count)))
    })
    .join('\n...\n')
}

const taskOf = ({ isBinary, hunks }: FilePatch): string =>
  isBinary ? BINARY : hunks.map(({ added }) => (added.length > 0 ? textOf(added) : REMOVED)).join('\n...\n')

interface Versioned {
  mine: Versions
  /** The files as the task found them, and with git's marks. Absent once the copy is gone. */
  found?: Versions
  merged?: Versions
}

/** Both versions of the lines that clash. */
export function conflictIn(file: FilePatch, { mine, found, merged }: Versioned): ConflictFile {
  const { path, previousPath = path, isBinary } = file
  // A file that is new on both sides may be a key, of which no task gets more than a line.
  const added = found && !found.get(path) && mine.get(path)
  const current = mine.get(previousPath) ?? null
  const { yours, task } = (!added && betweenMarks(merged?.get(path) ?? null, current)) || {
    yours: added ? linesAt({ isBinary, hunks: [FIRST_LINE] }, added) : linesAt(file, current),
    task: taskOf(file),
  }
  return { path, yours: yours.slice(0, TEXT_MAX), task: task.slice(0, TEXT_MAX) }
}
