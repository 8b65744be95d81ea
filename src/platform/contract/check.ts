import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '../pages.ts'
import type { Platform } from '../platform.ts'
import type { AppWindow, WindowOptions } from '../windows.ts'

const PATIENCE_MS = 8000

/** What a check stands on: the host's platform, in the main process of an application of its own. */
export interface Ground {
  platform: Platform
  /** Opens a window that ends with the check; it shows the suite's own page unless another address is given. */
  open(options?: Partial<WindowOptions> & { address?: string }): Promise<AppWindow>
  /** Ends the process behind a page. */
  crash(page: Page): Promise<unknown>
}

export interface Check {
  /** What every host must do. */
  name: string
  /** Throws when the host doesn't; answers why when this machine can't tell. */
  run(ground: Ground): Promise<string | undefined> | Promise<void>
}

export async function until(what: string, condition: () => unknown): Promise<void> {
  const end = Date.now() + PATIENCE_MS
  while (!(await condition())) {
    if (Date.now() > end) throw new Error(`never: ${what}`)
    await sleep(10)
  }
}

/** Resolves with what the event brings; `subscribe` adds the listener that it is given. */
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
