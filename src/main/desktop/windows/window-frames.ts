/*
 * Lists, places, raises and unminimizes single windows for workspaces, and turns untyped replies
 * into checked values. Each operation first validates its input, then goes to the registered
 * provider if there is one, and otherwise runs a helper command through axJson. The operations
 * share two pieces of state: the provider, and a latch that a failed helper run sets for good.
 * Failures come back as empty lists or results with ok false, so callers must look at the result
 * instead of catching errors.
 */
import { z } from 'zod'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { CommandLine } from '../../../shared/desktop/helper/commands.ts'
import type { Frame } from '../../../shared/ipc/windows.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { isId } from '../helper/system-id.ts'
import { isFrame } from './frame.ts'
import { type Changed, errorOf } from './window-changes.ts'

const LIST_TIMEOUT_MS = 3000
const CHANGE_TIMEOUT_MS = 2500
const OUTPUT_MAX = 1024 * 1024
const APP_MAX = 60

/** One window, as workspaces remember and place it. */
export interface WindowFrame extends Frame {
  pid: number
  app: string
  /** Its index among its application's windows. */
  index: number
  /**
   * 0 when the row names no display.
   */
  display: number
  /** False on another desktop, and for a minimized window. */
  onScreen?: boolean
  id?: number
  minimized?: boolean
}

export interface FrameTarget {
  pid: number
  index?: number
  /**
   * The provider path prefers this to the index; the setwindowframe command has no place for it
   * and goes by index.
   */
  id?: number | undefined
}

export interface FrameResult {
  ok: boolean
  exact: boolean
  /** Where the window is now. */
  applied?: Frame
  error?: string
}

/** Lists and places windows. Without a provider, the helper is run for each command. */
export interface WindowGeometryProvider {
  listWindows(): Promise<readonly unknown[]>
  setWindowFrame(target: FrameTarget, frame: Frame): Promise<FrameResult>
  raiseWindow(target: FrameTarget, frame: Frame): Promise<Changed>
  /**
   * Optional: without it, unminimizing falls back to the helper, on macOS only.
   */
  unminimizeWindow?(target: Required<Omit<FrameTarget, 'index'>>): Promise<Changed>
}

interface WindowFramesDeps {
  os: Pick<OperatingSystem, 'name'>
  axBinaryPath(): string | null
  runHelperOnce: RunHelper
  /** The user's switch for operating applications. */
  axControlAllowed(): boolean
  isLiveSetupActive(): boolean
  forgetWindows(): void
}

const whole = z.number().transform(Math.round)
/**
 * The minimum is tested before rounding, so 0.6 is rejected although it would round to 1.
 */
const side = z.number().min(1).transform(Math.round)
/**
 * Only the pid and the four sides can disqualify a row. A bad value in another field falls back to
 * a default, so the window is still listed.
 */
const FrameRow = z.object({
  pid: z.number().positive(),
  app: z
    .string()
    .catch('')
    .transform((name) => name.trim().slice(0, APP_MAX)),
  index: z.number().min(0).transform(Math.floor).catch(0),
  x: whole,
  y: whole,
  w: side,
  h: side,
  display: z.number().catch(0),
  onScreen: z.boolean().optional().catch(undefined),
  id: z.number().min(1).transform(Math.floor).optional().catch(undefined),
  minimized: z.boolean().optional().catch(undefined),
})

const toFrames = (rows: unknown): WindowFrame[] =>
  (Array.isArray(rows) ? rows : [])
    .map((row) => FrameRow.safeParse(row).data)
    .filter((row) => row !== undefined)

/** Parses the frame that the helper reports for a window. */
export function readBackFrame(reported: unknown): Frame | undefined {
  // Anything that is not an object becomes four undefined sides, which isFrame then turns down.
  // The values are not rounded here.
  const { x, y, w, h } = (asObject(reported) ?? {}) as Partial<Frame>
  const frame = { x, y, w, h }
  return isFrame(frame) ? frame : undefined
}

/** Lists, places and raises single windows. Nothing here rejects. */
export function createWindowFrames(deps: WindowFramesDeps) {
  const { os, axBinaryPath, runHelperOnce, axControlAllowed, isLiveSetupActive, forgetWindows } = deps
  let provider: WindowGeometryProvider | undefined
  /** After one failure the helper is not run for this again. */
  let latched = false

  // Gives null when the helper is absent, not allowed, fails or prints invalid JSON. Only the last
  // two set the latch; the first two are looked up at each call, so a changed setting takes effect
  // at once.
  async function axJson(command: CommandLine, timeout: number, latches = true): Promise<unknown> {
    if (!axBinaryPath() || !axControlAllowed()) return null
    try {
      const { stdout } = await runHelperOnce(command as string[], { timeout, maxBuffer: OUTPUT_MAX })
      // Empty output reads as null instead of throwing, so it does not set the latch.
      return JSON.parse(stdout || 'null')
    } catch {
      latched ||= latches
      return null
    }
  }

  // Only a literal true counts as success; a null reply becomes an error result too.
  const changed = (reply: { ok?: unknown; error?: unknown } | null): Changed =>
    reply?.ok === true ? { ok: true } : { ok: false, error: errorOf(reply) }
  const failed = (): Changed => ({ ok: false, error: 'helper-failed' })

  return {
    registerWindowGeometryProvider(given: WindowGeometryProvider): void {
      provider = given
    },

    async listWindowFrames(): Promise<WindowFrame[]> {
      if (provider) return toFrames(await provider.listWindows().catch(() => []))
      return latched ? [] : toFrames(await axJson(['windowframes'], LIST_TIMEOUT_MS))
    },

    async applyWindowFrame(target: FrameTarget, wanted: Frame): Promise<FrameResult> {
      const refused: FrameResult = { ok: false, exact: false }
      const pid = Math.floor(target.pid)
      // A missing or NaN index becomes 0, a negative one is raised to 0, and 1.9 becomes 1.
      const index = Math.max(0, Math.floor(target.index || 0))
      const frame = {
        x: Math.round(wanted.x),
        y: Math.round(wanted.y),
        w: Math.round(wanted.w),
        h: Math.round(wanted.h),
      }
      // The pid test is written as a negation so that NaN, for which every comparison is false, is
      // refused as well. The frame is tested after rounding, so a width of 0.4 fails as 0.
      if (isLiveSetupActive() || !(pid > 0) || !isFrame(frame)) return refused
      if (provider) {
        // A NaN id is dropped here, so that the provider looks the window up by index.
        const id = Number.isFinite(target.id) ? target.id : undefined
        const reply = await provider.setWindowFrame({ pid, index, id }, frame).catch(() => refused)
        const { ok, exact, applied, error } = reply
        return { ok, exact, applied: readBackFrame(applied), ...(!ok && error && { error }) }
      }
      if (latched) return refused
      const { x, y, w, h } = frame
      const command: CommandLine = ['setwindowframe', `${pid}`, `${index}`, `${x}`, `${y}`, `${w}`, `${h}`]
      const reply = asObject(await axJson(command, CHANGE_TIMEOUT_MS))
      const ok = reply?.ok === true
      // A reply without exact counts as exact, but a failed one does not.
      return { ok, exact: ok && reply.exact !== false, applied: readBackFrame(reply?.applied) }
    },

    async raiseWindowFrame(target: FrameTarget, frame: Frame): Promise<Changed> {
      const { pid } = target
      if (!isId(pid)) return { ok: false, error: 'usage' }
      if (!isFrame(frame)) return { ok: false, error: 'invalid-rect' }
      // A rejection of the provider goes to failed, which keeps the promise from rejecting.
      if (provider) return provider.raiseWindow(target, frame).then(changed, failed)
      if (latched) return { ok: false, error: 'helper-missing' }
      const { x, y, w, h } = frame
      // Without a provider the window is identified by its pid and frame; the id is not sent.
      const command: CommandLine = [
        'raisewindow',
        `--pid=${pid}`,
        `--x=${x}`,
        `--y=${y}`,
        `--w=${w}`,
        `--h=${h}`,
      ]
      return changed(asObject(await axJson(command, CHANGE_TIMEOUT_MS)))
    },

    async unminimizeWindowFrame({ pid, id }: FrameTarget): Promise<Changed> {
      // The id is required here, with no fallback to an index or a frame.
      if (!isId(pid) || !isId(id)) return { ok: false, error: 'usage' }
      if (provider?.unminimizeWindow) return provider.unminimizeWindow({ pid, id }).then(changed, failed)
      if (os.name !== 'darwin') return { ok: false, error: 'unsupported' }
      // The false keeps a failure here from setting the latch, which would also stop listing and
      // placing.
      const reply = await axJson(['unminimize', `--pid=${pid}`, `--id=${id}`], CHANGE_TIMEOUT_MS, false)
      // The cached list may still call the window minimized, so it is dropped whatever the reply
      // was.
      forgetWindows()
      return changed(asObject(reply))
    },
  }
}
