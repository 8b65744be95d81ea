import type { SystemName } from '../../../platform/operating-system.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { ErrorContext } from '../../logging/error-reports.ts'
import type { AxRpcReply } from '../helper/daemon-protocol.ts'
import { axExitFacts, isHelperMissing, type ReadHelper } from './helper-reads.ts'

const FRONTWINDOW_KILL_MS = 1500
const FRONTWINDOW_BACKOFF_MS = 5000

export type WindowRect = Frame

interface FrontWindowDeps {
  os: { name: SystemName }
  /** The operation of the Mac's helper that stays. */
  frontWindow(): Promise<AxRpcReply>
  readHelper: ReadHelper
  axControlAllowed(): boolean
  reportError(error: string, context: ErrorContext): void
  now?(): number
}

function rectOf(reply: unknown): WindowRect | null {
  const { error, x, y, w, h } = asObject(reply) ?? {}
  if (error || typeof x !== 'number' || typeof y !== 'number') return null
  return typeof w === 'number' && w > 1 && typeof h === 'number' && h > 1 ? { x, y, w, h } : null
}

/** Gives a function for the frame of the window in front; null when there is none or it can't be read. */
export function createFrontWindowReader(deps: FrontWindowDeps) {
  const { os, frontWindow, readHelper, axControlAllowed, reportError, now = Date.now } = deps
  let pausedUntil = 0
  let reported = false

  async function read(): Promise<unknown> {
    const served = os.name === 'darwin' ? await frontWindow() : undefined
    if (served?.ok) return served.result
    const stdout = await readHelper(['frontwindow'], { timeout: FRONTWINDOW_KILL_MS })
    return JSON.parse(stdout.trim() || '{}')
  }

  return async function frontWindowRect(): Promise<WindowRect | null> {
    if (!axControlAllowed() || now() < pausedUntil) return null
    const started = now()
    try {
      const rect = rectOf(await read())
      reported = false
      return rect
    } catch (error) {
      if (isHelperMissing(error)) return null
      const facts = axExitFacts(error, 'frontwindow', now() - started)
      const backoffMs = facts.killed ? FRONTWINDOW_BACKOFF_MS : 0
      // Many ask for this frame, and each would wait as long for a helper that hangs.
      if (facts.killed) pausedUntil = now() + backoffMs
      if (!reported) {
        reportError('jarn-ax helper exited abnormally on a frontwindow read', {
          where: 'ax.frontwindow.helper_exit',
          level: 'warning',
          data: { ...facts, killMs: FRONTWINDOW_KILL_MS, backoffMs },
        })
      }
      reported = true
      return null
    }
  }
}
