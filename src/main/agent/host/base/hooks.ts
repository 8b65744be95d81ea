/*
 * Calls the hooks in list order and turns a throw into a console warning, so a failing hook stops
 * neither the later hooks nor the ask that called them.
 */
import type { AskHook } from './deps.ts'

const warn = (error: unknown) => console.warn('[jarn-loop] a hook failed:', error)

export function callHooks(hooks: readonly AskHook[], call: (hook: AskHook) => void): void {
  for (const hook of hooks) {
    try {
      call(hook)
    } catch (error) {
      warn(error)
    }
  }
}

/** Waits for each hook before it calls the next. Never rejects. */
export async function awaitHooks(hooks: readonly AskHook[], call: (hook: AskHook) => unknown): Promise<void> {
  for (const hook of hooks) {
    try {
      await call(hook)
    } catch (error) {
      warn(error)
    }
  }
}
