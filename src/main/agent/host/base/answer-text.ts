import { type ActionLogEntry, entriesOf } from '../../loop/action-log/entries.ts'
import { writtenAnswer } from '../../loop/history/ask-record.ts'

/** The ask's last written answer, or else the last thing that it said. */
export function turnAnswer(entries: readonly ActionLogEntry[]): string {
  const said = entriesOf(entries, 'spoken').map(({ line }) =>
    line.kind === 'ack' ? '' : (line.shown || line.text).trim(),
  )
  return writtenAnswer(entries) || said.findLast(Boolean) || ''
}
