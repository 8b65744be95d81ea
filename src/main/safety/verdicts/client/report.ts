/*
 * Reports a finished run in a fixed order: a log line for the run, one for each verdict, the
 * latency check, the diagnostic, and last the trace span. The dataset row and the span's answer
 * both come from the diagnostic rather than from the envelope. Nothing is caught here, so a hook
 * that throws stops the ones after it, and the caller must guard the call.
 */
import type { VerdictEnvelope, VerdictStatus } from '../../../../shared/safety/run-verdict.ts'
import {
  type RunContext,
  type VerdictDiagnostic,
  verdictDiagnostic,
  verdictPlatformFields,
} from '../dataset/diagnostic.ts'
import type { VerdictSpanSummary } from '../trace-hooks.ts'
import type { Run } from './run.ts'
import type { SloCheck } from './slo.ts'

/**
 * Runs of other batteries, such as `script`, still reach the log and the trace but add no row.
 */
const VERDICT_DATASET_BATTERIES = ['dispatch', 'lane', 'control', 'ax-step']
/** These say nothing about the judge. Skipping them also means that a build without terms writes no file. */
const DATASET_SKIPPED_STATUS: readonly VerdictStatus[] = [
  'disabled',
  'not_configured',
  'privacy_gate',
  'invalid_input',
  'aborted',
]

export interface ReportHooks {
  log(line: string): void
  sloCheck: SloCheck
  onSpan(summary: VerdictSpanSummary): void
  dataset: { append(row: VerdictDiagnostic): void }
}

function runLine(envelope: VerdictEnvelope, { stages, degraded = [] }: Run, context: RunContext): string {
  const { battery, ms, inputTokens = 0, status, modelPin, memoHit, mode, transportDetail } = envelope
  // Fields without a value are left out entirely. Each remaining one brings its own leading space,
  // which is why they are joined without a separator.
  const optional = Object.entries({
    ...verdictPlatformFields(status, context),
    degraded: degraded.join(','),
    detail: transportDetail,
  }).flatMap(([name, value]) => (value ? ` ${name}=${value}` : []))
  return `[jarn-verdict-rt] battery=${battery} ms=${ms.toFixed(1)} tokens=${inputTokens} status=${status} model=${modelPin} memo=${memoHit} stages=${stages} mode=${mode}${optional.join('')}`
}

/** Writes a finished run to the log, the dataset and the trace. */
export function reportRun(
  envelope: VerdictEnvelope,
  run: Run,
  context: RunContext,
  hooks: ReportHooks,
): void {
  const { battery, status, ms, observationSeq } = envelope
  const { askId } = run.options
  hooks.log(runLine(envelope, run, context))
  // This `ms` is the verdict's own time and hides the run's. The latency check and the span below
  // use the run's, which covers all stages. A `noul` verdict has no confidence and logs `-`.
  for (const { id, version, tier, band, confidence, ms } of Object.values(envelope.answers)) {
    hooks.log(
      `[jarn-verdict] battery=${battery} q=${id}@${version} tier=${tier} band=${band} conf=${confidence ?? '-'} ms=${ms.toFixed(1)} obs=${observationSeq ?? '-'}`,
    )
  }
  hooks.sloCheck(battery, status, ms)

  const diagnostic = verdictDiagnostic(envelope, run.questions, askId, context)
  hooks.log(`[jarn-judge-decision] ${JSON.stringify(diagnostic)}`)
  if (VERDICT_DATASET_BATTERIES.includes(battery) && !DATASET_SKIPPED_STATUS.includes(status))
    hooks.dataset.append(diagnostic)

  // Taken from the diagnostic, whose labels do not quote the screen.
  const [first] = diagnostic.questions
  // A `noul` has no selected option, so its number stands in, rounded to two places: 0.974 becomes
  // `0.97`. Without any question the answer stays undefined.
  const answer = first?.selected ?? first?.noul?.toFixed(2)
  // `child` is set only when a stage went to the wire, so a run served from memory claims no judge
  // call. An observation without a number is traced as -1.
  hooks.onSpan({
    child: run.wireStages > 0 ? 'decision.judge' : undefined,
    memo: envelope.memoHit,
    ms,
    askId,
    battery,
    status,
    observationSeq: observationSeq ?? -1,
    traceArgs: { band: first?.band, answer, ms, count: run.questions.length },
  })
}
