import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '../pages.ts'
import type { Platform } from '../platform.ts'
import type { AppWindow, WindowOptions } from '../windows.ts'

const PATIENCE_MS = 30_000

/** The context of a check: the host's platform, in the main process of a test application. */
export interface Ground {
  platform: Platform
  /** Opens a window that closes after the check. It shows the suite's page unless another address is given. */
  open(options?: Partial<WindowOptions> & { address?: string }): Promise<AppWindow>
  /** Kills a page's process. */
  crash(page: Page): Promise<unknown>
}

export interface Check {
  /** What every host must do. */
  name: string
  /** Throws when the host fails the check. Returns a reason when this machine can't run it. */
  run(ground: Ground): Promise<string | undefined> | Promise<void>
}

export async function until(what: string, condition: () => unknown): Promise<void> {
  const end = Date.now() + PATIENCE_MS
  while (!(await condition())) {
    if (Date.now() > end) throw new Error(`never: ${what}`)
    await sleep(10)
  }
}

/** Resolves with the event's arguments. `subscribe` registers the listener that it receives. */
export function event<Args extends unknown[]>(
  what: string,
  subscribe: (listener: (...args: Args) => void) => unknown,
): Promise<Args> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`never: ${what}`)), PATIENCE_MS)
    subscribe((...args) => {
      clearTimeout(timer)
      resolve(args)
    })
  })
}
