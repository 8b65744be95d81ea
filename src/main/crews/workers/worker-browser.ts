import type { SurfaceLeases } from '../../leases/surface-leases.ts'
import type { WorkerTool } from '../../tasks/contract/worker-tool.ts'
import type { CrewBrowsers, UserBrowserWindow } from '../contract/browsers.ts'
import type { CrewWorkerContext } from '../contract/worker-context.ts'

const OWN_BROWSER = "working in Jarn's own browser, which keeps its sign-ins"

interface WorkerBrowserDeps {
  browsers?: Pick<CrewBrowsers, 'open'>
  leases: Pick<SurfaceLeases, 'acquire'>
  /** Notes a refusal and throws it. */
  refuse(line: string): never
}

/** Lets a worker browse in a window of the user's own browser, or else in Jarn's. */
export function createWorkerBrowser(
  context: CrewWorkerContext,
  { browsers, leases, refuse }: WorkerBrowserDeps,
) {
  let mode = browsers ? context.initialBrowserMode : 'headless'
  let opening: ReturnType<CrewBrowsers['open']> | undefined

  /** Returns null once the worker must do without a window of the user's browser. */
  async function userWindow(): Promise<UserBrowserWindow | null> {
    if (mode !== 'user') return null
    opening ??= browsers!.open(context).catch((error) => ({
      ok: false as const,
      reason: 'window-failed' as const,
      detail: String(error.message),
    }))
    const opened = await opening
    if (opened.ok) return opened.window
    // Another call may have found out first.
    if (mode === 'user') {
      mode = 'headless'
      const detail = [opened.detail, OWN_BROWSER].filter(Boolean).join('; ')
      context.onEvent({ kind: 'browser', mode, fallbackReason: opened.reason, detail })
    }
    return null
  }

  return {
    mode: (): 'user' | 'headless' => mode,

    userWindow,

    /** Keeps Jarn's own browser to this worker while it works there. */
    tool: (own: WorkerTool): WorkerTool => ({
      ...own,
      async run(input, call) {
        // After the worker's end nobody would close a window that is opened now.
        call.signal.throwIfAborted()
        const window = await userWindow()
        call.signal.throwIfAborted()
        if (window) return own.run(input, call)
        const lease = leases.acquire(`browser:${context.taskId}`, context.holder)
        return lease.ok ? own.run(input, call) : refuse(lease.line)
      },
    }),

    end(): void {
      void opening?.then((opened) => (opened.ok ? opened.window.close() : undefined)).catch(() => {})
      opening = undefined
    },
  }
}
