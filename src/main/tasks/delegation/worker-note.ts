/*
 * Writes the part of a worker's instructions that lists the copied sources, names those it did not
 * get, and says how to deliver the result. Each part appears only when there is something to say,
 * so a task without sources or destination gets an empty text.
 */
import type { TaskDeliverTarget } from '../../../shared/tasks/task.ts'
import { DELEGATE_DRAFT_FILE, SOURCES_FOLDER } from '../contract/project-copies.ts'
import type { TaskSourceCopy } from '../inputs/copy-sources.ts'

const rowOf = ({ name, from, section }: TaskSourceCopy): string =>
  `- ${SOURCES_FOLDER}/${name} (from ${from}${section ? `; the user had section "${section}" open` : ''})`

/**
 * A service is written to by the worker itself. For an application the worker leaves a draft file,
 * which is pasted later, so the file name must be the one that the pasting step looks for.
 */
function deliveryNote({ kind, display }: TaskDeliverTarget): string {
  if (kind === 'service')
    return `Write the result with the connected ${display} tools, read it back, and end with its link.`
  const flavor = /notion/i.test(display) ? 'Notion-flavored ' : ''
  return `Do not try to write to ${display}: Jarn pastes your result into the ${display} app when you finish. Write the finished document to ${DELEGATE_DRAFT_FILE} in your folder as paste-ready ${flavor}Markdown: a title line, one heading per section of the source, short summaries, bullet lists, callouts (> lines) and tables where they help, in one write_file when it is under 60 KB, else in parts (write_file the first part, then append: true for each next one). End with one line naming ${DELEGATE_DRAFT_FILE}.`
}

interface Given {
  copies: readonly TaskSourceCopy[]
  /** Sources that could not be copied. */
  left?: readonly string[]
  deliver?: TaskDeliverTarget
}

/** Tells the worker what it may read and where its result goes. */
export function delegateNote({ copies, left = [], deliver }: Given): string {
  const lines = [
    copies.length > 0 &&
      [
        'Sources (read-only copies in your folder; read them directly, do not list or search the disk):',
        ...copies.map(rowOf),
      ].join('\n'),
    left.length > 0 &&
      `Not given, because Jarn may not or could not copy them: ${left.join(', ')}. Say so in your report.`,
    deliver && deliveryNote(deliver),
  ]
  // Parts that do not apply are false or undefined here and would otherwise leave blank lines.
  return lines.filter(Boolean).join('\n')
}
