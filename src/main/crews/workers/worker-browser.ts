import type { SurfaceLeases } from '../../leases/surface-leases.ts'
import type { CrewHooks } from '../../tasks/contract/crew-hooks.ts'
import type { WorkerTool } from '../../tasks/contract/worker-tool.ts'
import type { CrewWorkerContext } from '../contract/worker-context.ts'

const OWN_BROWSER = "working in Jarn's own browser, which keeps its sign-ins"

interface WorkerBrowserDeps {
  leases: Pick<SurfaceLeases, 'acquire'>
  /** Notes a refusal and throws it. */
  refuse(line: string): never
}

/** Follows in which browser a worker browses, and tells its crew when that is not the user's. */
export function createWorkerBrowser(context: CrewWorkerContext, { leases, refuse }: WorkerBrowserDeps) {
  let mode = context.initialBrowserMode

  const place: CrewHooks['browser'] = {
    surface: context,
    isUser: mode === 'user',
    onChoice({ mode: chosen, fallbackReason = 'window-failed', detail }) {
      if (mode === 'headless' || chosen === 'user') return
      mode = 'headless'
      context.onEvent({
        kind: 'browser',
        mode,
        fallbackReason,
        detail: [detail, OWN_BROWSER].filter(Boolean).join('; '),
      })
    },
  }

  return {
    place,
    mode: (): 'user' | 'headless' => mode,

    /** Keeps the pages in Jarn's own browser to this worker. */
    tool: (own: WorkerTool): WorkerTool => ({
      ...own,
      async run(input, call) {
        const lease = mode === 'headless' && leases.acquire(`browser:${context.taskId}`, context.holder)
        return lease && !lease.ok ? refuse(lease.line) : own.run(input, call)
      },
    }),
  }
}
