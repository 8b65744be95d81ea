import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'

const TIMEOUT_MS = 3000
const MAX_OUTPUT_BYTES = 2 * 1024 * 1024
const DETAIL_MAX = 300

/** After "timeout" the script may have done its work. */
export type OsaError = 'js-off' | 'automation-denied' | 'timeout' | 'no-tab' | 'failed' | 'unsupported'
export type OsaFailure = { ok: false; error: OsaError; detail: string }
export type OsaRunResult = { ok: true; out: string } | OsaFailure

export type RunBrowserScript = (
  script: string,
  options?: { argv?: readonly string[]; timeoutMs?: number; language?: 'JavaScript' },
) => Promise<OsaRunResult>

const CLASSES: [OsaError, RegExp][] = [
  ['js-off', /turned off|not enabled|allow javascript from apple events/i],
  ['automation-denied', /-1743|not authorized to send apple events/i],
  ['timeout', /timed? ?out/i],
  ['no-tab', /can.t get (?:window|tab|document)|no window|no tab|invalid index|-1719|-1728/i],
]

/** Only the standard error is classified: the command line holds the page script, and any text that it fills. */
const classifyOsaError = (stderr: string): OsaError =>
  CLASSES.find(([, pattern]) => pattern.test(stderr))?.[0] ?? 'failed'

const failure = (error: OsaError, detail: string): OsaFailure => ({
  ok: false,
  error,
  detail: detail.trim().slice(-DETAIL_MAX),
})

/** Returns the runner of scripts for browsers, which never rejects. */
export function createScriptRunner(
  os: Pick<OperatingSystem, 'name' | 'run'>,
  isAllowed: () => boolean,
): RunBrowserScript {
  return async (script, { argv = [], timeoutMs = TIMEOUT_MS, language } = {}) => {
    if (os.name !== 'darwin') return failure('unsupported', os.name)
    if (!isAllowed()) return failure('unsupported', 'control of other apps is switched off')
    // Without "--", an argument that starts with a hyphen would be read as an option.
    const args = [...(language ? ['-l', language] : []), '-e', script, '--', ...argv]
    try {
      const { code, stdout, stderr } = await os.run('/usr/bin/osascript', args, {
        timeoutMs,
        maxBytes: MAX_OUTPUT_BYTES,
      })
      if (code === 0) return { ok: true, out: stdout }
      return failure(code === null ? 'timeout' : classifyOsaError(stderr), stderr)
    } catch (error) {
      return failure(asObject(error)?.code === 'ETIMEDOUT' ? 'timeout' : 'failed', messageOf(error))
    }
  }
}
