import { preciseNowMs } from '../../../shared/util/precise-clock.ts'
import { record } from '../../telemetry/trace/spans.ts'

/** What the verdicts client reports at the end of a run. */
export interface VerdictSpanSummary {
  /** The span name of the tier that answered. */
  child?: string
  memo: boolean
  ms: number
  askId?: string
  battery: string
  status: string
  observationSeq: number
  traceArgs: { band?: string; answer?: string; ms?: number; count?: number }
}

export const verdictTraceHooks = {
  onSpan({
    child,
    memo,
    ms,
    askId,
    battery,
    status,
    observationSeq: seq,
    traceArgs,
  }: VerdictSpanSummary): void {
    const measure = { ms, endMs: preciseNowMs(), askId, args: { ...traceArgs, battery, status, memo, seq } }
    const step = record('decision.step', measure)
    const tier = memo ? 'decision.memo' : child
    if (tier) record(tier, { ...measure, ...(step && { parent: step }) })
  },
}
