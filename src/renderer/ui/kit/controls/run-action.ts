import { type Source, withSource } from '../kernel/source.ts'

/** An action returns this when the user changed their mind: it ends as neither done nor failed. */
export const ACTION_CANCELED = Symbol('canceled action')

export interface ActionDetails {
  source: Source
}

interface ActionHandlers {
  pending(isPending: boolean): void
  done(): void
  failed(error: unknown): void
}

const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof (value as PromiseLike<unknown> | undefined)?.then === 'function'

/** Runs the action of a press, and reports whether it is pending, done or failed. */
export function runAction(
  action: (details: ActionDetails) => unknown,
  source: Source,
  handlers: ActionHandlers,
) {
  const finish = (result: unknown) => {
    if (result !== ACTION_CANCELED) withSource(source, handlers.done)
  }
  let result: unknown
  try {
    result = action({ source })
  } catch (error) {
    handlers.failed(error)
    return
  }
  if (!isPromise(result)) {
    finish(result)
    return
  }
  handlers.pending(true)
  result.then(
    (value) => {
      handlers.pending(false)
      finish(value)
    },
    (error) => {
      handlers.pending(false)
      handlers.failed(error)
    },
  )
}
