/*
 * Reads the frame of the window in front. On macOS the daemon is asked first; when its reply is
 * not ok, or on another system, the `frontwindow` command goes through `readHelper` and its output
 * is parsed. The returned reader keeps a pause and a reported flag between calls, so that a killed
 * helper is left alone for a while and a run of failures is reported once.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { ErrorContext } from '../../logging/error-reports.ts'
import { axExitFacts, isHelperMissing, type ReadHelper } from './helper-reads.ts'

const FRONTWINDOW_KILL_MS = 1500
const FRONTWINDOW_BACKOFF_MS = 5000

export type WindowRect = Frame

interface FrontWindowDeps {
  os: { name: SystemName }
  /** The operation of the macOS helper daemon. */
  frontWindow(): Promise<AxRpcReply>
  readHelper: ReadHelper
  axControlAllowed(): boolean
  reportError(error: string, context: ErrorContext): void
  now?(): number
}

/**
 * x and y may be zero or negative, but both sides must exceed 1: a reply of 300 by 1 gives null.
 */
function rectOf(reply: unknown): WindowRect | null {
  const { error, x, y, w, h } = asObject(reply) ?? {}
  if (error || typeof x !== 'number' || typeof y !== 'number') return null
  return typeof w === 'number' && w > 1 && typeof h === 'number' && h > 1 ? { x, y, w, h } : null
}

/** Returns a reader of the front window's frame, which resolves null when there is none or it can't be read. */
export function createFrontWindowReader(deps: FrontWindowDeps) {
  const { os, frontWindow, readHelper, axControlAllowed, reportError, now = Date.now } = deps
  let pausedUntil = 0
  let reported = false

  async function read(): Promise<unknown> {
    // A rejection here skips the fallback below and ends in the caller's catch; only a reply that
    // isn't ok leads to the fallback.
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
      // A completed read that found no window counts as a success too, so the next failure is
      // reported again.
      reported = false
      return rect
    } catch (error) {
      if (isHelperMissing(error)) return null
      const facts = axExitFacts(error, 'frontwindow', now() - started)
      // Only a killed run causes a pause: after a kill at 10,000 the reader returns null without
      // asking until 15,000.
      const backoffMs = facts.killed ? FRONTWINDOW_BACKOFF_MS : 0
      // This frame has many callers, and each would otherwise wait for the hung helper.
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
