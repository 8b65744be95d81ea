import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { RunningApp } from '../focus/running-apps.ts'
import { nameKey } from '../focus/same-app.ts'
import type { RunHelper } from '../helper/run-result.ts'

/** The user may have just answered the question that another script has raised. */
const READ_AGAIN_MS = 3000
const HELPER_TIMEOUT_MS = 5000

interface AutomationDecisionsDeps {
  runHelper: RunHelper
  runningAppsDetailed(options?: { fresh: boolean }): Promise<RunningApp[]>
  now?(): number
}

/**
 * Returns a function that tells whether the user has allowed or refused that Jarn controls a running app. Until they have,
 * macOS asks them at any script for it, and the question takes the keys that they type.
 */
export function createAutomationDecisions({
  runHelper,
  runningAppsDetailed,
  now = Date.now,
}: AutomationDecisionsDeps) {
  /** Keyed by bundle id, including reads in progress. */
  const reads = new Map<string, { at: number; decided?: boolean; reading: Promise<boolean> }>()

  async function bundleOf(app: string): Promise<string | undefined> {
    const key = nameKey(app)
    const find = (apps: RunningApp[]) => apps.find(({ name }) => nameKey(name) === key)?.bundle
    return find(await runningAppsDetailed()) ?? find(await runningAppsDetailed({ fresh: true }))
  }

  async function read(bundle: string): Promise<boolean> {
    const printed = await runHelper(['automation', bundle], { timeout: HELPER_TIMEOUT_MS }).catch(() => null)
    const status = asObject(parseJson(printed?.stdout ?? ''))?.status
    return status === 'granted' || status === 'denied'
  }

  return async function isAutomationDecided(app: string): Promise<boolean> {
    const bundle = await bundleOf(app)
    if (!bundle) return false
    const known = reads.get(bundle)
    if (known && (known.decided !== false || now() - known.at < READ_AGAIN_MS)) return known.reading
    const entry: { at: number; decided?: boolean; reading: Promise<boolean> } = {
      at: now(),
      reading: read(bundle),
    }
    reads.set(bundle, entry)
    entry.decided = await entry.reading
    return entry.decided
  }
}
