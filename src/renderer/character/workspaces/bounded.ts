import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { CommandHost } from './command-host.ts'

/** Longer than any working step takes. */
export const RESTORE_STEP_MS = 10_000

export interface BoundedHost extends CommandHost {
  /** Whether any step timed out. Its effect may still happen. */
  timedOut: boolean
}

/** Wraps the host so that its desktop steps time out. */
export function boundedHost(host: CommandHost): BoundedHost {
  const step = <Result>(work: Promise<Result>, fallback: Result) =>
    settledWithin(work, RESTORE_STEP_MS, fallback, () => {
      limited.timedOut = true
      console.warn('[jarn-workspaces] a restore step did not answer in time, moving on without it')
    })
  const failed = { ok: false }
  const limited: BoundedHost = {
    ...host,
    timedOut: false,
    openApp: (name) => step(host.openApp(name), failed),
    openUrl: (url, app, options) => step(host.openUrl(url, app, options), failed),
    inputType: (text) => step(host.inputType(text), failed),
    inputKey: (chord) => step(host.inputKey(chord), failed),
    frontmostApp: () => step(host.frontmostApp(), ''),
  }
  return limited
}
