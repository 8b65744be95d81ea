/*
 * Probes a tab again and again until its page has reported ready with one unchanged signature for
 * `stableMs`, or the cap runs out.
 */
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { pause } from '../../../shared/util/pause.ts'
import { PAGE_READY_JS } from '../page-scripts/tab-scripts.ts'
import type { TabRunner } from './tab-runner.ts'
import type { BrowserTabRef } from './targets.ts'

const PROBE_TIMEOUT_MS = 800

/** Whether the tab's page has loaded and stopped changing within the cap. */
export async function waitPageReady(
  { runInTab }: Pick<TabRunner, 'runInTab'>,
  tab: BrowserTabRef,
  { capMs = 5000, stableMs = 200, pollMs = 100 } = {},
): Promise<boolean> {
  const deadline = Date.now() + capMs
  let held: { signature: string | null; since: number } | undefined
  while (Date.now() < deadline) {
    const probe = await runInTab(tab, PAGE_READY_JS, { timeoutMs: PROBE_TIMEOUT_MS })
    // A timeout or an unspecific failure may pass, so polling goes on. Other errors, such as a
    // missing tab, end the wait at once.
    if (!probe.ok && probe.error !== 'timeout' && probe.error !== 'failed') return false
    const report = probe.ok ? asObject(parseJson(probe.value)) : null
    // Null stands for not ready and for a failed probe alike, so either one between two equal
    // signatures restarts the stable period.
    const signature = report?.ready === true ? textOr(report.signature, null) : null
    if (held?.signature !== signature) held = { signature, since: Date.now() }
    else if (signature !== null && Date.now() - held.since >= stableMs) return true
    // Cut short near the deadline, so that the pause does not overrun the cap.
    await pause(Math.max(0, Math.min(pollMs, deadline - Date.now())))
  }
  return false
}
