import { type OperationReport, operationId } from '../../../shared/daily/operations.ts'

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
): [running: OperationReport, completed: OperationReport] {
  const result = text.trim()
  const title = kind === 'notification' ? 'Notification' : result.slice(0, TITLE_CHARS)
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
  const cards = lines.map((line) => reportsOf(line, kind))
  const { operations } = await jarn.getOperations()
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
