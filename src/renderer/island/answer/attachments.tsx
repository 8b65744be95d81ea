/*
 * Draws the extras that come with one answer, in a fixed order from stock figure to timeline, all
 * read from the mirrored island state. One `useOpenUrl` serves both the embeds and the result
 * cards, so a link that fails in either reports through the same `failure` element, placed after
 * the connector's result.
 */
import type { IslandState } from '../../../shared/island/state.ts'
import { copyAgentText } from '../controls/copy.ts'
import { ResultCards } from '../results/cards/result-cards.tsx'
import { ConnectorResultView } from '../results/connectors/result-view.tsx'
import { ConnectorSourceChip } from '../results/connectors/source-chip.tsx'
import { FileHits } from '../results/file-hits.tsx'
import { Boundary } from '../visuals/boundary.tsx'
import { useOpenUrl } from '../visuals/evidence-link.tsx'
import { AnswerTimeline } from '../visuals/lists/answer-timeline.tsx'
import { onDemand } from '../visuals/on-demand.tsx'
import { stockOf } from './answer-facts.ts'

/**
 * The import sits inside the callback, so this module has no static dependency on the embeds. The
 * promise must resolve to the component itself, not to its module.
 */
const NotchEmbeds = onDemand(async () => (await import('../mini-apps/notch-embeds.tsx')).NotchEmbeds)
const StockToday = onDemand(async () => (await import('../visuals/figures/stock-today.tsx')).StockToday)

/** What an answer shows below its sections. */
export function Attachments({
  mirror,
  onAsk,
}: {
  mirror: IslandState
  onAsk(ask: string, own: string): void
}) {
  // The default covers an undefined timeline only; null would pass through to `AnswerTimeline`.
  const { answerEmbeds, answerCards, answerFiles, answerTimeline = [] } = mirror
  const { openUrl, failure } = useOpenUrl()
  const quote = stockOf(mirror)
  return (
    <Boundary name="answer-attachments" input={mirror}>
      {quote && <StockToday quote={quote} />}
      {Boolean(answerEmbeds?.length) && (
        <NotchEmbeds embeds={answerEmbeds} onOpenUrl={openUrl} onCopy={copyAgentText} onAsk={onAsk} />
      )}
      <ResultCards cards={answerCards} onOpenUrl={openUrl} />
      <ConnectorResultView card={mirror.answerServiceCard} />
      {failure}
      <FileHits files={answerFiles ?? []} />
      <ConnectorSourceChip source={mirror.answerServiceSource} />
      <AnswerTimeline entries={answerTimeline} />
    </Boundary>
  )
}
