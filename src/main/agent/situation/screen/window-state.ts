/*
 * Minimizes or maximizes one window, or presses F11 for a change of full screen, and words the
 * outcome. Cached window lists are dropped after the attempt, whether it worked or not, and a
 * sentence to say comes only with success.
 */
import { withoutExe } from '../../../desktop/apps/app-identity.ts'

interface Changed {
  ok: boolean
  error?: string
}

export interface WindowStateDeps {
  windowState(id: number, pid: number, state: 'minimize' | 'maximize'): Promise<Changed>
  /** Drops the cached window lists. */
  invalidate?(): void
  moveToWorkArea?(): Promise<Changed>
  raiseAndF11?(): Promise<{ ok: boolean }>
}

export interface WindowStateResult extends Changed {
  verified: boolean
  say?: string
}

/** Changes a window's state on Windows. Any state other than the three named ones leaves full screen. */
export async function executeWinWindowState(
  window: { id: number; pid: number; app: string },
  state: string,
  deps: WindowStateDeps,
): Promise<WindowStateResult> {
  const app = withoutExe(window.app)
  const done = (say: string) => ({ ok: true, verified: true, say })

  // The same key press enters and leaves full screen, so `state` only picks the sentence. A
  // missing or failing `raiseAndF11` counts as not done.
  if (state !== 'minimize' && state !== 'maximize') {
    const pressed = await deps.raiseAndF11?.().catch(() => undefined)
    deps.invalidate?.()
    if (!pressed?.ok) return { ok: false, verified: false }
    return done(state === 'fullscreen' ? `Put ${app} in full screen.` : `Exited full screen on ${app}.`)
  }

  const first = await deps
    .windowState(window.id, window.pid, state)
    .catch(() => ({ ok: false, error: 'helper-failed' }))
  // Only a failed maximize has this fallback. If it is missing or throws, the first failure
  // stands; otherwise its own result replaces the first, even when that is a failure too.
  const moved =
    !first.ok && state === 'maximize' ? await deps.moveToWorkArea?.().catch(() => undefined) : undefined
  const { ok, error } = moved ?? first
  deps.invalidate?.()
  if (!ok) return { ok, verified: false, error: error || `${state}_failed` }
  return done(`${state === 'minimize' ? 'Minimized' : 'Maximized'} ${app}.`)
}
