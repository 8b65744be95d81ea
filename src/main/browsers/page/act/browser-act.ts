import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { axRowUrl } from '../../../desktop/accessibility/row-fields.ts'
import type { TabRunner } from '../../apple-events/tab-runner.ts'
import type { BrowserActRequest } from '../../page-scripts/contract.ts'
import { browserActJs } from '../../page-scripts/tab-scripts.ts'
import { STALE } from './error-text.ts'
import type { TabPins } from './tab-pins.ts'

const ACT_TIMEOUT_MS = 4000
const CODE_MAX = 40
/** After these the pointer or the keyboard must not try the same. */
const FINAL = [...STALE, 'no-option', 'fill-not-verified', 'secure-field', 'maybe-acted']

export type BrowserActResult =
  | { ok: true; route: 'dom'; method: string; evidence: string }
  /** `fallThrough`: nothing happened, and the caller may go on by its usual route. */
  | { ok: false; route: 'dom'; error: string; fallThrough: boolean }

interface BrowserActDeps {
  runInTab: TabRunner['runInTab']
  pins: TabPins
  enabled(): boolean
}

const refusal = (error: string): BrowserActResult => ({
  ok: false,
  route: 'dom',
  error,
  fallThrough: !FINAL.includes(error),
})

function evidenceOf({ action }: BrowserActRequest, readback: unknown): string {
  const { value, moved, url } = asObject(readback) ?? {}
  if (action === 'verify') return 'the control is where it was read'
  if (action !== 'click') return `the page now shows "${textOr(value, '').slice(0, 80)}"`
  return moved === true
    ? `the page moved to ${axRowUrl({ url: textOr(url, '') })?.slice(0, 200) ?? 'another address'}`
    : // A link's page opens only after the script has ended.
      'pressed in the page; no navigation yet'
}

/** Returns the action on a control inside the tab where it was read. It moves no cursor and never rejects. */
export function createBrowserAct({ runInTab, pins, enabled }: BrowserActDeps) {
  return async function browserAct(request: BrowserActRequest): Promise<BrowserActResult> {
    const { target, action } = request
    if (!enabled()) return refusal('setting-off')
    if (!target.id || !target.document) return refusal('missing-target-identity')
    const pin = pins.tabPinFor(target.document)
    if (!pin) return refusal('no-pinned-tab')
    const { tab, identity } = pin
    const log = (line: string) => console.log(`[jarn-desktop] browser-act ${action} ${line}`)
    const place = `in ${tab.app} window ${tab.windowId} tab ${tab.tabId}`

    const run = await runInTab(tab, browserActJs(request), { identity, timeoutMs: ACT_TIMEOUT_MS })
    if (!run.ok) {
      // The place of a closed tab's control now shows another tab, where the pointer must not click.
      const result = refusal(
        run.error === 'timeout' ? 'maybe-acted' : run.error === 'no-tab' ? 'tab-changed' : run.error,
      )
      log(`${place}: ${run.error}${!result.ok && result.fallThrough ? '; using the usual route' : ''}`)
      return result
    }
    const reply = asObject(parseJson(run.value))
    if (!reply) return refusal('invalid-page-result')
    if (reply.ok !== true) {
      const [error, why] = [
        oneLine(textOr(reply.error, ''), CODE_MAX) || 'failed',
        oneLine(textOr(reply.why, ''), CODE_MAX),
      ]
      log(`refused ${place}: ${error}${why && ` (${why})`}`)
      return refusal(error)
    }
    const method = `dom-${action}`
    // The evidence is not logged: it holds what was filled.
    log(`ok (${method}) ${place}; no cursor, no focus change`)
    return { ok: true, route: 'dom', method, evidence: evidenceOf(request, reply.readback) }
  }
}
