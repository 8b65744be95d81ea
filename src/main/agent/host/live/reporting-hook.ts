import { track } from '../../../telemetry/analytics/track.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { foldRecord } from '../../loop/history/ask-record.ts'
import { telemetryOf } from '../../loop/history/telemetry.ts'
import type { AskHook } from '../base/deps.ts'
import { createLoopMetrics } from './metrics.ts'

/** Leaves a metrics line, an analytics event and a capsule for each ask. */
export function reportingHook(log: Pick<ActionLog, 'capsule' | 'entries'>): AskHook {
  const metrics = createLoopMetrics()
  return {
    onEntry(entry) {
      const line = metrics(entry)
      if (line) console.log(line)
    },

    async afterAsk({ request, outcome, entries }) {
      const record = foldRecord(entries)
      if (!record) return
      const telemetry = telemetryOf(record)
      track('loop_ask', telemetry)
      // The log also holds the entries of the gate and the hands. It holds none after a change of account.
      const logged = await log.entries(request.ask_id)
      if (logged.length === 0) return
      const { status, stopCause, why } = outcome
      log.capsule({
        ask_id: request.ask_id,
        said: request.said,
        status,
        stopCause,
        why,
        telemetry,
        log: logged,
      })
    },
  }
}
