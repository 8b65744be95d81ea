/*
 * Turns failed starts of the monitor into log lines, error reports and at most a few user notices.
 * Both entry points, a helper that is absent and a spawn that fails, feed one miss counter, which
 * leads to the notice that Jarn must be reinstalled. A set of codes keeps retries from logging the
 * same cause again, until a reset clears it. The shared monitor state learns here that the helper
 * cannot run.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { HelperState } from '../../desktop/helper/helper-health.ts'
import { errorCode } from '../../storage/disk-full.ts'
import type { ReportOnce } from '../report-once.ts'
import type { MonitorState } from './state.ts'

const HELPER_MISSING_NOTICE =
  'Part of Jarn is missing, so push-to-talk can’t start. Reinstall Jarn to fix it.'

const NO_HELPER_NOTICE =
  'This version of Jarn can’t use your apps or hear its shortcut yet. Type to it, or click to talk.'

interface StartFailureDeps {
  system: SystemName
  /** Returns true when the code means that the helper cannot run. */
  noteHelperExecFailure(code: string): boolean
  helperArch(): string
  helperState(): HelperState
  restarts(): number
  notice(line: string): void
  reportOnce: ReportOnce
}

/** Logs and reports that the monitor could not be started, without repeating itself on every retry. */
export function createStartFailures(state: MonitorState, deps: StartFailureDeps) {
  const { reportOnce } = deps
  const logged = new Set<string>()
  let missStreak = 0
  let noticed = false

  // Asking also records the code, so a second call with the same code returns false until the
  // reset.
  function isFirst(code: string): boolean {
    const first = !logged.has(code)
    logged.add(code)
    return first
  }

  function noteHelperMissForNotice(): void {
    state.helperUnrunnable = true
    missStreak += 1
    // The first miss stays quiet, since a retry may find the helper. The second in a row gives the
    // notice, and later ones return here.
    if (missStreak < 2 || noticed) return
    noticed = true
    console.warn('[jarn-desktop] ptt: helper still missing after a retry; telling the user in the notch')
    deps.notice(HELPER_MISSING_NOTICE)
  }

  const architectures = () => ({ arch: process.arch, helper_arch: deps.helperArch() })

  return {
    helperMissing(): void {
      // A build without the helper is an expected state: it is neither reported nor counted as a
      // miss, and helperUnrunnable stays as it was.
      if (deps.helperState() === 'not-included') {
        if (isFirst('not-included')) deps.notice(NO_HELPER_NOTICE)
        return
      }
      const helper = deps.system === 'win32' ? 'jarn-ax-win' : 'jarn-ax'
      if (isFirst('missing')) {
        console.warn(
          `[jarn-desktop] ptt: ${helper} helper not found on disk — push-to-talk disabled (see the ax-binary candidate list logged above)`,
        )
      }
      noteHelperMissForNotice()
      reportOnce(`${helper} helper not found — push-to-talk cannot start`, {
        where: 'ptt.binary_missing',
        data: { restarts: deps.restarts(), arch: process.arch, helper },
      })
    },

    /** Node throws for some codes, such as a wrong architecture, and emits "error" for the others. */
    spawnFailed(error: unknown, sync: boolean): void {
      // Errors without a code share the key "none", so just the first of them is logged before a
      // reset.
      const code = errorCode(error) || 'none'
      // Runs before the log check, because repeats of a known code must still add to the miss
      // streak.
      if (deps.noteHelperExecFailure(code)) noteHelperMissForNotice()
      if (isFirst(code)) {
        const hint =
          code === 'EBADARCH' || code === 'ENOEXEC'
            ? ' — the packaged jarn-ax does not include this CPU architecture; the build that produced it was not universal'
            : ''
        console.warn(
          sync
            ? `[jarn-desktop] ptt: spawn threw ${messageOf(error)}`
            : `[jarn-desktop] ptt-monitor failed to start (code=${code}): ${messageOf(error)} — app arch=${process.arch}, helper arch=${deps.helperArch()}${hint}`,
        )
      }
      // Called on every failure, unlike the console line. A synchronous throw sends the sync flag
      // in place of the restart count.
      reportOnce(error, {
        where: 'ptt.spawn_failed',
        data: { code, ...architectures(), ...(sync ? { sync } : { restarts: deps.restarts() }) },
      })
    },

    // Leaves noticed set, so the reinstall notice appears once per instance. The notice for a
    // build without the helper can return, since its code is cleared with the others.
    reset(): void {
      state.helperUnrunnable = false
      logged.clear()
      missStreak = 0
    },
  }
}
