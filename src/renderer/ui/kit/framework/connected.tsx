import { type ReactNode, useCallback, useLayoutEffect, useSyncExternalStore } from 'react'
import { type AnyHandle, type AnyPrimitive, HandleScope, useNearest } from './use-primitive.tsx'

/** The mounted instance of each controller, for parts that are rendered elsewhere. */
const entries = new WeakMap<object, { handle: AnyHandle | undefined; listeners: Set<() => void> }>()

function entryOf(controller: object) {
  const known = entries.get(controller)
  if (known) return known
  const entry = { handle: undefined, listeners: new Set<() => void>() }
  entries.set(controller, entry)
  return entry
}

/** Lets parts find an instance by its controller. */
export function useControllerEntry(controller: object | undefined, handle: AnyHandle) {
  useLayoutEffect(() => {
    if (!controller) return
    const entry = entryOf(controller)
    const set = (next: AnyHandle | undefined) => {
      entry.handle = next
      for (const listener of [...entry.listeners]) listener()
    }
    set(handle)
    return () => {
      // An instance that was mounted later keeps its place.
      if (entry.handle === handle) set(undefined)
    }
  }, [controller, handle])
}

function useControllerTarget(controller: object | undefined, nearest: AnyHandle | undefined) {
  const subscribe = useCallback(
    (listener: () => void) => {
      if (!controller) return () => {}
      const { listeners } = entryOf(controller)
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    [controller],
  )
  return useSyncExternalStore(subscribe, () => controller && entries.get(controller)?.handle) ?? nearest
}

interface ConnectedProps {
  primitive: AnyPrimitive
  controller: object | undefined
  /** Renders the part while there is no instance for it. */
  fallback(): ReactNode
  children: ReactNode
}

/** Ties the parts inside to the instance that a controller drives, else to the nearest one. */
export function Connected({ primitive, controller, fallback, children }: ConnectedProps) {
  const target = useControllerTarget(controller, useNearest(primitive))
  if (!target) return fallback()
  return controller ? <HandleScope handle={target}>{children}</HandleScope> : children
}
