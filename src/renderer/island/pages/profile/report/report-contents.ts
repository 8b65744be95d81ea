/*
 * Prepares what the report page shows: the items in groups by ask, and the line for a report that
 * failed.
 */
import type { DiagReportItem, DiagReportResult } from '../../../../../shared/ipc/diagnostics.ts'

/** The item that stands for the correction that the user types. */
export const USER_SAID_ID = 'report:user-said'

interface ContentGroup {
  askId: string
  /** The time of its first item. */
  at: string
  items: DiagReportItem[]
}

/** Puts neighbouring items of the same ask together. */
export function groupContents(items: readonly DiagReportItem[]): ContentGroup[] {
  const groups: ContentGroup[] = []
  for (const item of items) {
    // The page offers a text field for this item, so it gets no place among the ticks.
    if (item.id === USER_SAID_ID) continue
    // Looks at the last group only, which keeps the order of the items: the asks a, a, b, a give
    // three groups and not two.
    const last = groups.at(-1)
    if (last?.askId === item.askId) last.items.push(item)
    else groups.push({ askId: item.askId, at: item.at, items: [item] })
  }
  return groups
}

const FAILURE_LINES: Partial<Record<NonNullable<DiagReportResult['error']>, string>> = {
  network: 'Not sent. Jarn could not reach the server.',
  'too-large': 'Too big to send. Untick the picture of your screen.',
  'not-configured': 'Not sent. This build has nowhere to send it.',
  'not-saved': 'Not saved. Jarn could not write the file.',
  'no-identity': 'Not sent. Jarn could not tell the server who you are.',
}

export function reportFailureLine({ error, status }: DiagReportResult): string {
  // This case needs the status, which the table does not know. Any other http failure has no entry
  // there and gets the general line, as does a result without an error.
  if (error === 'http' && status === 404) return 'Not sent. Problem reporting is not switched on yet.'
  return (error && FAILURE_LINES[error]) ?? 'Not sent. Try again in a minute.'
}
