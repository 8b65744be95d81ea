import type { MacSystem } from './functions.ts'

/** What a run of the run loop returns when it has handled something. */
const HANDLED_SOURCE = 4
const MAX_HANDLED = 20

/** Has the thread's run loop handle what the system has for it, and returns at once. Node never runs it by itself. */
export function runWaitingSources({ functions: mac, constant }: MacSystem): void {
  for (let handled = 0; handled < MAX_HANDLED; handled++)
    if (mac.CFRunLoopRunInMode(constant('kCFRunLoopDefaultMode'), 0, 1) !== HANDLED_SOURCE) return
}
