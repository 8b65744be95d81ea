import { AsyncLocalStorage } from 'node:async_hooks'
import type { TraceContext } from '../../../shared/ipc/ipc.ts'

const contexts = new AsyncLocalStorage<TraceContext>()

/** Returns the ask and the open span of the current async context. */
export function currentContext(): TraceContext | undefined {
  return contexts.getStore()
}

/** Runs the work and its async continuations in the context. */
export function run<T>(context: TraceContext | null | undefined, fn: () => T): T {
  return context ? contexts.run(context, fn) : fn()
}
