/*
 * Asks a browser's front tab whether its page is ready and which links it has. Both paths first
 * turn the app's name into a script target, then run a ready-made script with a short time limit.
 * `access` is shared with the rest of the browser code and tells when a browser is waiting to be
 * tried again.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import { parseJson, textOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import type { PageProbes } from '../../desktop/perception/changes/page-ready.ts'
import type { ScriptAccess } from '../apple-events/script-access.ts'
import type { TabRunner } from '../apple-events/tab-runner.ts'
import { browserJsTarget } from '../apple-events/targets.ts'
import { PAGE_LINKS_JS, PAGE_READY_JS } from '../page-scripts/tab-scripts.ts'

const READY_TIMEOUT_MS = 800
const LINKS_TIMEOUT_MS = 2500

interface ProbesDeps {
  system: SystemName
  runner: TabRunner
  access: ScriptAccess
  enabled(): boolean
}

/** Small reads of the page in a browser's front tab. */
export function createPageProbes({ system, runner, access, enabled }: ProbesDeps) {
  // `enabled` is asked at each call, so switching the setting takes effect without new probes.
  const targetOf = (app: string) => (enabled() ? browserJsTarget(app, system) : undefined)

  const readiness: PageProbes = {
    scriptAccess(app) {
      const target = targetOf(app)
      if (!target) return 'none'
      return access.waitsForRetry(target.app) ? 'js-off' : 'ok'
    },
    async probeFrontTab(app) {
      // Unlike `pageLinks`, this does not itself ask whether the browser waits for a retry;
      // `scriptAccess` gives that answer without running a script.
      const target = targetOf(app)
      if (!target) return { ok: false, error: 'unsupported' }
      const first = await runner.runInFrontTab(target, PAGE_READY_JS, READY_TIMEOUT_MS)
      if (!first.ok) return first
      return {
        ...first,
        // Runs in the tab that answered first, so a later look stays with that page even if
        // another tab has come to the front.
        again: () => runner.runInTab(first.tab, PAGE_READY_JS, { timeoutMs: READY_TIMEOUT_MS }),
      }
    },
  }

  /** Null when no script could read the page. */
  async function pageLinks(app: string): Promise<{ label: string; url: string }[] | null> {
    const target = targetOf(app)
    if (!target || access.waitsForRetry(target.app)) return null
    const result = await runner.runInFrontTab(target, PAGE_LINKS_JS, LINKS_TIMEOUT_MS)
    const links = result.ok && parseJson(result.value)
    // A failed run leaves `false` here, which gives null. A page without links gives an empty
    // array instead.
    if (!Array.isArray(links)) return null
    return objectsOf(links)
      .map(({ label, url }) => ({ label: textOr(label, ''), url: textOr(url, '') }))
      .filter(({ label, url }) => label && url)
  }

  return { readiness, pageLinks }
}
