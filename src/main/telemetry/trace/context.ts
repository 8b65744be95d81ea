import { AsyncLocalStorage } from 'node:async_hooks'
import type { TraceContext } from '../../../shared/ipc/ipc.ts'

const contexts = new AsyncLocalStorage<TraceContext>()

/** The ask and the open span that this work, and all that it was continued from, belongs to. */
export function currentContext(): TraceContext | undefined {
  return contexts.getStore()
}

/** Runs the work, and all that continues from it, in the context. */
export function run<T>(context: TraceContext | null | undefined, fn: () => T): T {
  return context ? contexts.run(context, fn) : fn()
}
