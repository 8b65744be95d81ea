import { track } from '../../../telemetry/analytics/track.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { foldRecord } from '../../loop/history/ask-record.ts'
import { telemetryOf } from '../../loop/history/telemetry.ts'
import type { AskHook } from '../base/deps.ts'
import { createLoopMetrics } from './metrics.ts'

/** Leaves a metrics line, an analytics event and a capsule for each ask. */
export function reportingHook(log: Pick<ActionLog, 'capsule'>): AskHook {
  const metrics = createLoopMetrics()
  return {
    onEntry(entry) {
      const line = metrics(entry)
      if (line) console.log(line)
    },

    afterAsk({ request, outcome, entries }) {
      const record = foldRecord(entries)
      if (!record) return
      const telemetry = telemetryOf(record)
      track('loop_ask', telemetry)
      const { status, stopCause, why } = outcome
      log.capsule({
        ask_id: request.ask_id,
        said: request.said,
        status,
        stopCause,
        why,
        telemetry,
        log: entries,
      })
    },
  }
}
