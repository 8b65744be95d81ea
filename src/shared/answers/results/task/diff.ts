/*
 * Turns the text of a unified diff into one view per file, with its lines, their numbers and the
 * counts of additions and deletions. Lines are read in order, and the shared `hunk` holds the next
 * line numbers and how many old and new lines are still due. While some are due, a line that looks
 * like a file header is read as a change. The current file is the last in `files`, and one is
 * started when a line needs it.
 */
import type { DiffLine, DiffView } from '../../visuals/code.ts'

const TASK_DIFF_CHAR_LIMIT = 24_000
const TASK_DIFF_LINE_LIMIT = 600
const UNNAMED = 'Changes'
const GIT_NAME = / (b\/.*|"b\/(?:\\.|[^"\\])*")$/
const HUNK_HEADER = /^@@ -(\d+)(?:,(\d+))? \+(\d+)(?:,(\d+))? @@/
const SKIPPED = /^(?:index|new file mode|deleted file mode|similarity index|rename from|rename to) /

/** Git writes the bytes of a name's non-ASCII characters as octal escapes. */
function unquoted(path: string): string {
  // A run of escapes is decoded as a whole, since one character may take several bytes: `\303\251`
  // gives the bytes 195 and 169, which are "é".
  const decode = (escapes: string) =>
    new TextDecoder().decode(
      Uint8Array.from(escapes.split('\\').slice(1), (octal) => Number.parseInt(octal, 8)),
    )
  return path
    .slice(1, -1)
    .replace(/((?:\\[0-7]{3})+)|\\(.)/g, (_, bytes: string | undefined, character: string) =>
      bytes ? decode(bytes) : character,
    )
}

/** The shown name of a path as a diff writes it. Other tools than git put a time after a tab. */
function filename(written: string): string {
  const path = written.split('\t')[0]!.trim()
  return (/^".*"$/.test(path) ? unquoted(path) : path).replace(/^[ab]\//, '')
}

/** Reads a unified diff, up to a fixed number of characters and lines. Never throws. */
export function parseTaskDiff(text: string): { files: DiffView[]; truncated: boolean } {
  const lines = text.slice(0, TASK_DIFF_CHAR_LIMIT).split('\n')
  const files: DiffView[] = []
  let hunk = { oldLine: 0, newLine: 0, oldLeft: 0, newLeft: 0 }

  function startFile(name = ''): DiffView {
    files.push({ filename: name || UNNAMED, additions: 0, deletions: 0, lines: [] })
    // Clears what the last hunk still expected, so that the new file's headers are not read as its
    // changes.
    hunk.oldLeft = hunk.newLeft = 0
    return files.at(-1)!
  }
  const file = () => files.at(-1) ?? startFile()

  function readHeader(line: string): void {
    // Without a `diff --git` line, `---` after a file's lines marks the next file. Right after
    // such a line the file is still empty and is reused.
    const named = line.startsWith('--- ') && file().lines.length > 0 ? startFile() : file()
    const name = filename(line.slice(4))
    // An added or deleted file has `/dev/null` on one side and keeps the name from the other.
    if (name && name !== '/dev/null') named.filename = name
  }

  function hunkLine(line: string): DiffLine {
    const kind = ({ '+': 'added', '-': 'removed', ' ': 'context' } as const)[line[0] as '+' | '-' | ' ']
    // A line such as `\ No newline at end of file` belongs to neither side and uses up no count.
    if (!kind) return { kind: 'context', text: line }
    const read: DiffLine = { kind, text: line.slice(1) }
    // A context line passes both this test and the next, so it advances both sides.
    if (kind !== 'added') {
      read.oldLine = hunk.oldLine++
      hunk.oldLeft--
    }
    if (kind !== 'removed') {
      read.newLine = hunk.newLine++
      hunk.newLeft--
    }
    if (kind !== 'context') file()[kind === 'added' ? 'additions' : 'deletions']++
    return read
  }

  for (const line of lines.slice(0, TASK_DIFF_LINE_LIMIT).filter(Boolean)) {
    const [header, oldStart, oldCount = 1, newStart, newCount = 1] = HUNK_HEADER.exec(line) ?? []
    if (line.startsWith('diff --git ')) {
      startFile(filename(GIT_NAME.exec(line.trimEnd())?.[1] ?? ''))
    } else if (header) {
      file().lines.push({ kind: 'context', text: line, hunk: true })
      hunk = {
        oldLine: Number(oldStart),
        newLine: Number(newStart),
        oldLeft: Number(oldCount),
        newLeft: Number(newCount),
      }
    } else if (hunk.oldLeft > 0 || hunk.newLeft > 0) file().lines.push(hunkLine(line))
    else if (/^(?:---|\+\+\+) /.test(line)) readHeader(line)
    else if (!SKIPPED.test(line)) file().lines.push({ kind: 'context', text: line })
  }
  // Either limit counts: the characters are cut first, then the lines of what is left.
  return { files, truncated: text.length > TASK_DIFF_CHAR_LIMIT || lines.length > TASK_DIFF_LINE_LIMIT }
}
