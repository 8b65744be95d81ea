import type { ChildProcessGone } from '../../platform/application.ts'
import type { Page, ProcessGone } from '../../platform/pages.ts'
import { allowNavigation, decideWindowOpen, describeNavTarget } from './navigation.ts'
import { createRecreateBudget, RECREATE_COOLDOWN_MS, RECREATE_MAX } from './recreate-budget.ts'

interface PageGuardDeps {
  openAddress(address: string): Promise<void>
  isAppShuttingDown(): boolean
  /** Classifies a process's death: ignored while Jarn quits, downgraded around system sleep. */
  processGoneDisposition(reason: string): 'ignore' | 'after_sleep' | 'report'
  reportError(
    error: unknown,
    context: { where: string; level?: 'warning' | 'error'; data: Record<string, unknown> },
  ): void
  track(event: string, properties: Record<string, unknown>): void
  now?(): number
}

interface HardeningOptions {
  /** The window's name in logs and reports. */
  name: string
  /** Rebuilds the window after its page's process died. */
  recreate?(): unknown
}

export interface PageGuard {
  /** Keeps a window's page on its own document; to be called before the page is loaded. */
  hardenPageContents(page: Page, options: HardeningOptions): void
  /** For every page of the application whose process ended. */
  onRenderProcessGone(page: Page, details: ProcessGone): void
  onChildProcessGone(details: ChildProcessGone): void
}

/** The same death is reported once in this time. */
const GONE_REPORT_EVERY_MS = 10 * 60_000

const PAGE_LABELS: Record<string, string> = {
  index: 'character',
  overlay: 'overlay',
  island: 'notch',
  onboarding: 'onboarding',
  update: 'update',
}

function rendererLabel(address: string): string {
  const file = URL.parse(address)?.pathname.split('/').at(-1) ?? ''
  const name = file.replace(/\.html$/, '')
  return Object.hasOwn(PAGE_LABELS, name) ? PAGE_LABELS[name]! : 'unknown'
}

export function createPageGuard(deps: PageGuardDeps): PageGuard {
  const { isAppShuttingDown, processGoneDisposition, reportError, track, now = Date.now } = deps
  const recreateBudget = createRecreateBudget()
  /**
   * Pages whose windows handle their own crashes. Destroyed pages stay in the set, because the application's
   * event arrives after the window has been recreated.
   */
  const coveredPages = new WeakSet<Page>()
  const lastReports = new Map<string, number>()

  function shouldReportGone(key: string): boolean {
    const last = lastReports.get(key)
    if (last !== undefined && now() - last < GONE_REPORT_EVERY_MS) return false
    lastReports.set(key, now())
    return true
  }

  function trackProcessGoneAfterSleep(kind: 'renderer' | 'child', facts: Record<string, unknown>): void {
    const { exitCode, ...rest } = facts
    track('process_gone_after_sleep', { kind, ...rest, exit_code: exitCode })
  }

  async function rebuild(name: string, reason: string, recreate: () => unknown): Promise<void> {
    const step = recreateBudget(name, now())
    if (step === 'now') {
      try {
        await recreate()
        console.log(`[jarn-window] ${name}: rebuilt after a dead renderer`)
      } catch (error) {
        reportError(error, { where: 'window_hardening.recreate_failed', data: { window: name, reason } })
      }
    } else if (step === 'later') {
      console.warn(
        `[jarn-window] ${name}: renderer died ${RECREATE_MAX} times in a row; rebuilding once more in ${RECREATE_COOLDOWN_MS / 1000}s`,
      )
      setTimeout(async () => {
        if (isAppShuttingDown()) return
        try {
          await recreate()
          console.log(`[jarn-window] ${name}: rebuilt after the cool-down`)
        } catch {
          // The window stays closed until it is needed again.
        }
      }, RECREATE_COOLDOWN_MS).unref()
    }
  }

  return {
    hardenPageContents(page, { name, recreate }) {
      page.judgeNavigation((address, kind) => {
        if (page.isDestroyed() || allowNavigation(page.address(), address)) return true
        const { scheme, basename } = describeNavTarget(address)
        // Not a warning, because warnings leave this machine: a file dropped on the page is named here.
        console.log(`[jarn-window] ${name}: ${kind} DENIED → ${scheme}: ${basename || '(no path)'}`)
        reportError(`${name} window blocked a navigation away from its own document`, {
          where: 'window_hardening.navigation_denied',
          level: 'warning',
          data: { window: name, kind, scheme },
        })
        return false
      })
      page.onRefused((what, address) => {
        if (what === 'guest') console.warn(`[jarn-window] ${name}: refused an embedded guest page`)
        else if (decideWindowOpen(address) === 'external') deps.openAddress(address).catch(() => {})
        else
          console.warn(`[jarn-window] ${name}: refused a new window → ${describeNavTarget(address).scheme}:`)
      })

      if (recreate) coveredPages.add(page)
      page.on('process-gone', (details) => {
        const reason = details.reason || 'unknown'
        const exitCode = details.exitCode ?? -1
        console.error(`[jarn-window] ${name}: render process gone — ${reason} (exit ${exitCode})`)
        if (!recreate || isAppShuttingDown() || reason === 'clean-exit') return
        const disposition = processGoneDisposition(reason)
        if (disposition === 'ignore') return
        if (disposition === 'after_sleep') {
          trackProcessGoneAfterSleep('renderer', { window: name, reason, exitCode })
        } else {
          reportError(`${name} renderer process gone`, {
            where: 'window_hardening.render_process_gone',
            data: { window: name, reason, exitCode: String(exitCode) },
          })
        }
        void rebuild(name, reason, recreate)
      })
    },

    onRenderProcessGone(page, { reason, exitCode }) {
      if (reason === 'clean-exit' || coveredPages.has(page)) return
      const window = rendererLabel(page.address())
      console.warn(`[jarn-desktop] renderer gone: window=${window} reason=${reason} exitCode=${exitCode}`)
      const disposition = processGoneDisposition(reason)
      if (disposition === 'ignore' || !shouldReportGone(`render:${window}:${reason}`)) return
      const facts = { window, reason, exitCode }
      if (disposition === 'after_sleep') return trackProcessGoneAfterSleep('renderer', facts)
      const level = reason === 'oom' || reason === 'crashed' ? 'error' : 'warning'
      reportError('renderer process gone', { where: 'process.renderer_gone', level, data: facts })
    },

    onChildProcessGone({ type, serviceName: service = '', reason, exitCode }) {
      if (reason === 'clean-exit') return
      console.warn(
        `[jarn-desktop] child process gone: type=${type} service=${service} reason=${reason} exitCode=${exitCode}`,
      )
      const disposition = processGoneDisposition(reason)
      if (disposition === 'ignore' || !shouldReportGone(`child:${type}:${reason}`)) return
      const facts = { type, service, reason, exitCode }
      if (disposition === 'after_sleep') return trackProcessGoneAfterSleep('child', facts)
      const level = type === 'GPU' ? 'warning' : 'error'
      reportError('child process gone', { where: 'process.child_gone', level, data: facts })
    },
  }
}
