import { clamp } from '../../../../shared/util/clamp.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { span } from '../../../telemetry/trace/spans.ts'

const PAGE_READY_CAP_MS = 4000
const PAGE_READY_OFF_COOLDOWN_MS = 60_000
const PAGE_STABLE_MS = 150
const POLL_MS = 80
const BROWSER_SETTLE_MAX_MS = 1500
const SCRIPTS_OFF = ['js-off', 'automation-denied']

/** The readiness script's JSON text, or why it could not run. */
type ProbeReply = { ok: true; value: string } | { ok: false; error: string }

/** What the browser area offers for running the readiness script in a page. */
export interface PageProbes {
  /** "none" for an app that takes no page scripts; "js-off" while the user has them turned off. */
  scriptAccess(app: string): 'ok' | 'js-off' | 'none'
  /** `again` probes the same tab, whichever tab has come to the front since. */
  probeFrontTab(app: string): Promise<ProbeReply & { again?(): Promise<ProbeReply> }>
}

export interface PageReadyResult {
  available: boolean
  ready: boolean
  probes: number
  /** "live": the page said it was ready, but kept changing. */
  state: 'ready' | 'live' | 'loading' | 'unavailable' | 'js-off'
  ms: number
}

const UNAVAILABLE: PageReadyResult = {
  available: false,
  ready: false,
  probes: 0,
  state: 'unavailable',
  ms: 0,
}

function reportOf(reply: ProbeReply): { ready?: boolean; signature?: string } {
  const report = reply.ok ? asObject(parseJson(reply.value)) : null
  if (!report) return {}
  return report.ready === true ? { ready: true, signature: String(report.signature) } : { ready: false }
}

/** Waits until the page in the user's browser has loaded and stopped changing. */
export function createPageReadiness(pages: PageProbes, userFrontApp: () => Promise<string>) {
  const coolingUntil = new Map<string, number>()

  /** A page that is seen loading gets `capMs`; one that only keeps changing gets `liveCapMs`. */
  async function waitFrontPageReady(
    app: string,
    caps: { capMs?: number; liveCapMs: number },
  ): Promise<PageReadyResult> {
    const started = Date.now()
    let probes = 0
    const result = (state: PageReadyResult['state'], available = false) => ({
      available,
      ready: state === 'ready',
      probes,
      state,
      ms: Date.now() - started,
    })
    const access = pages.scriptAccess(app)
    if (access === 'none') return result('unavailable')
    if (access === 'js-off' || started < (coolingUntil.get(app) ?? 0)) return result('js-off')

    const first = await pages.probeFrontTab(app)
    probes++
    if (!first.ok && SCRIPTS_OFF.includes(first.error)) {
      coolingUntil.set(app, Date.now() + PAGE_READY_OFF_COOLDOWN_MS)
      return result('js-off')
    }
    if (!first.ok || !first.again) return result('unavailable')

    const capMs = Math.max(0, caps.capMs ?? PAGE_READY_CAP_MS)
    let report = reportOf(first)
    let heldSince = Date.now()
    let sawLoading = !report.ready
    for (;;) {
      const leftMs = started + (sawLoading ? capMs : clamp(caps.liveCapMs, 0, capMs)) - Date.now()
      if (leftMs <= 0) return result(report.ready ? 'live' : 'loading', true)
      await pause(Math.min(POLL_MS, leftMs))
      const reply = await first.again()
      probes++
      if (!reply.ok && [...SCRIPTS_OFF, 'no-tab'].includes(reply.error)) return result('unavailable', true)
      const held = report.signature
      report = reportOf(reply)
      sawLoading ||= report.ready === false
      if (report.signature !== held) heldSince = Date.now()
      else if (report.ready && Date.now() - heldSince >= PAGE_STABLE_MS) return result('ready', true)
    }
  }

  async function userPageSettle(liveCapMs: number): Promise<PageReadyResult> {
    const app = await userFrontApp().catch(() => '')
    if (!app) return UNAVAILABLE
    const caps = { capMs: PAGE_READY_CAP_MS, liveCapMs }
    const wait = () => waitFrontPageReady(app, caps).catch(() => UNAVAILABLE)
    const result = await span('perception.pageReady', caps, wait, {
      endArgs: ({ ms, ...facts }) => ({ ...facts, waitMs: ms }),
    })
    return result.available ? result : UNAVAILABLE
  }

  return {
    waitFrontPageReady,
    userPageSettle,
    async browserSettle(request: unknown): Promise<PageReadyResult> {
      const maxMs = Number(asObject(request)?.maxMs)
      return Number.isFinite(maxMs) && maxMs > 0
        ? userPageSettle(Math.min(maxMs, BROWSER_SETTLE_MAX_MS))
        : UNAVAILABLE
    },
  }
}
