import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { Point } from '../../../../platform/screen.ts'
import { type QuickTransferResult, WORK_ACTIVITIES } from '../../../../shared/ipc/computer-acts.ts'
import type { Helper } from '../../../desktop/helper/install.ts'
import { readJsonLines } from '../../../desktop/helper/json-lines.ts'
import type { ShowWorkActivity } from '../executor/work-activity.ts'

const TRANSFER_MAX_MS = 3000
export const UNAVAILABLE = 'This transfer is unavailable here.'
const INTERRUPTED = 'The transfer was interrupted; delivery is unverified. I will not resend automatically.'

interface QuickTransferDeps {
  os: Pick<OperatingSystem, 'name' | 'spawn'>
  helper: Pick<Helper, 'axBinaryPath' | 'trackHelperChild'>
  axControlAllowed(): boolean
  showActivity: ShowWorkActivity
  showActionCompanion(point: Point): void
}

/** Runs the helper's own transfer to the user's other device, and relays what it is doing. */
export function createQuickTransfer(deps: QuickTransferDeps) {
  const { os, helper, showActivity } = deps
  let running: ChildProcess | undefined

  function follow(child: ChildProcess, failed: (message: string) => QuickTransferResult) {
    const { promise, resolve } = Promise.withResolvers<QuickTransferResult>()
    const timer = setTimeout(() => child.kill(), TRANSFER_MAX_MS)
    let result: QuickTransferResult | undefined
    readJsonLines(child.stdout!, (line) => {
      const { event, x, y, value, ok, message } = line
      const activity = WORK_ACTIVITIES.find((each) => each === value)
      if (event === 'action-target' && Number.isFinite(x) && Number.isFinite(y))
        deps.showActionCompanion({ x: Number(x), y: Number(y) })
      else if (event === 'work-activity' && activity) showActivity(activity)
      else if (line.error === 'unknown-command') result = failed(UNAVAILABLE)
      else if (typeof ok === 'boolean' && typeof message === 'string') result = { ...line, ok, message }
    })
    child.on('error', () => resolve(failed('The desktop transfer could not start.')))
    // "close" comes after the last line of output; "exit" may come before it.
    child.on('close', () => resolve(result ?? failed(INTERRUPTED)))
    return promise.finally(() => {
      clearTimeout(timer)
      if (running === child) running = undefined
      console.log('[jarn-quick-transfer]', JSON.stringify(result ?? { ok: false }))
    })
  }

  return {
    async quickCopyToSelf(): Promise<QuickTransferResult> {
      const startedAt = Date.now()
      const failed = (message: string) => ({ ok: false, message, elapsedMs: Date.now() - startedAt })
      if (os.name !== 'darwin') return failed(UNAVAILABLE)
      const path = helper.axBinaryPath()
      if (!path || !deps.axControlAllowed()) return failed('Desktop input is unavailable.')
      running?.kill()
      running = os.spawn(path, ['quick-copy-to-self'], { stdio: ['ignore', 'pipe', 'ignore'] })
      helper.trackHelperChild(running, 'quick-copy-to-self')
      return follow(running, failed)
    },

    cancelQuickTransfer(): void {
      running?.kill()
      running = undefined
      showActivity(null)
    },
  }
}
