import type { CommandHost } from './command-host.ts'

/** Longer than any step takes that works. */
export const RESTORE_STEP_MS = 10_000

/** Gives what the work gives, or the fallback when that fails or takes too long. */
export function bounded<Result>(
  work: Promise<Result> | undefined,
  fallback: Result,
  limitMs = RESTORE_STEP_MS,
  onTimeout?: () => void,
): Promise<Result> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => {
      onTimeout?.()
      resolve(fallback)
    }, limitMs)
    const settle = (result: Result) => {
      clearTimeout(timer)
      resolve(result)
    }
    if (work) work.then(settle, () => settle(fallback))
    else settle(fallback)
  })
}

export interface BoundedHost extends CommandHost {
  /** Whether any step ran out of time. What it was to do may still happen. */
  timedOut: boolean
}

/** The same host, whose steps on the desktop always answer. */
export function boundedHost(host: CommandHost): BoundedHost {
  const step = <Result>(work: Promise<Result>, fallback: Result) =>
    bounded(work, fallback, RESTORE_STEP_MS, () => {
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
