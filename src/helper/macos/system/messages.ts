/*
 * Wraps the sending of Objective-C messages so that callers pass selectors as plain strings. Each
 * sender looks its selector up again at every call and hands it to the variant of `messages` that
 * fits the argument and result types; `pooled` puts an autorelease pool around such calls.
 */
import type { MacSystem, Ref } from './functions.ts'

export type Messages = ReturnType<typeof createMessages>

/** Sends messages to the objects of AppKit, by their names. */
export function createMessages({ functions, messages }: MacSystem) {
  const classOf = (name: string) => functions.objc_getClass(name)
  const selector = (name: string) => functions.sel_registerName(name)
  const object = (receiver: Ref, name: string) => messages.objectFor(receiver, selector(name))

  return {
    classOf,
    selector,
    object,
    objectForPid: (receiver: Ref, name: string, pid: number) =>
      messages.objectForPid(receiver, selector(name), pid),
    objectWith: (receiver: Ref, name: string, argument: Ref) =>
      messages.objectWith(receiver, selector(name), argument),
    number: (receiver: Ref, name: string) => messages.numberFor(receiver, selector(name)),
    isDone: (receiver: Ref, name: string, object: Ref, other: Ref) =>
      messages.isDoneWith(receiver, selector(name), object, other),
    setBoolean: (receiver: Ref, name: string, value: boolean) =>
      messages.setBoolean(receiver, selector(name), value),

    /** Runs the work, and then releases what its messages returned. */
    pooled<Result>(work: () => Result): Result {
      // Created outside the `try`, so that the `finally` always has a pool to drain, even when the
      // work throws. An autoreleased result is invalid after this unless something has retained
      // it.
      const pool = object(classOf('NSAutoreleasePool'), 'new')!
      try {
        return work()
      } finally {
        object(pool, 'drain')
      }
    },
  }
}
