import {
  isMeetingNotice,
  type OperationRecord,
  type OperationReport,
  operationId,
} from '../../../shared/daily/operations.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'

const TITLE_CHARS = 80

export type CardBridge = Pick<Window['jarn'], 'getOperations' | 'publishOperation' | 'deliverOutcomes'>

/** A line that was never spoken and that no outcome of the hub holds. */
export interface UnsaidLine {
  id: string
  text: string
}

type CardKind = 'web-answer' | 'notification'

function reportsOf(
  { id, text }: UnsaidLine,
  kind: CardKind,
  operations: readonly OperationRecord[],
): [running: OperationReport, completed: OperationReport] {
  const result = text.trim()
  const notice = operations.find((held) => held.kind === 'notification' && held.result === result)
  const title =
    kind === 'notification' ? (notice?.title ?? 'Notification') : cutCharsSafe(result, TITLE_CHARS)
  const card = { id: operationId('restored', id), kind, title }
  // The hub files an outcome only for a change that it saw.
  return [
    { ...card, status: 'running' },
    { ...card, status: 'completed', result, spoken: result, voice: 'list' },
  ]
}

/** Puts the lines into the island's away list, each once however often it is called. Rejects when the hub fails. */
export async function fileAsCards(
  jarn: CardBridge,
  lines: readonly UnsaidLine[],
  kind: CardKind,
): Promise<void> {
  const { operations } = await jarn.getOperations()
  const meetings = operations.filter(({ id }) => isMeetingNotice(id)).map(({ result }) => result)
  const cards = lines
    .filter(({ text }) => !meetings.includes(text.trim()))
    .map((line) => reportsOf(line, kind, operations))
  for (const reports of cards) {
    const held = operations.find(({ id }) => id === reports[0].id)?.status
    if (held === 'completed') continue
    for (const report of reports) if (report.status !== held) await jarn.publishOperation(report)
  }
  const { outcomes } = await jarn.getOperations()
  const pending = outcomes.filter(
    (outcome) => outcome.state === 'pending' && cards.some(([{ id }]) => id === outcome.operationId),
  )
  if (pending.length > 0)
    await jarn.deliverOutcomes(
      pending.map(({ id }) => id),
      'away',
    )
}
