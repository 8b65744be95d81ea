import { once, type Release } from '../kernel/events.ts'

interface Overlay {
  id: string
  /** Tells an `OverlayHost` what to render. */
  type: string
  data: unknown
}

/** Makes a list of what lies over a page, for code that renders nothing itself. */
export function createOverlays() {
  let entries: readonly Overlay[] = []
  let count = 0
  let hosts = 0
  const listeners = new Set<() => void>()
  const waiting = new Set<() => void>()

  function change(next: readonly Overlay[]) {
    entries = next
    for (const listener of [...listeners]) listener()
  }

  return {
    /** Adds an overlay and returns its id. */
    mount(type: string, data: unknown): string {
      count += 1
      const id = `${type}-${count}`
      change([...entries, { id, type, data }])
      return id
    },
    unmount(id: string) {
      const left = entries.filter((entry) => entry.id !== id)
      if (left.length < entries.length) change(left)
    },
    /** The oldest first. The same list until it changes. */
    entries: () => entries,
    subscribe(listener: () => void): Release {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    attachHost(): Release {
      hosts += 1
      // By then the other components that are mounted with the host are there too.
      queueMicrotask(() => {
        const due = [...waiting]
        waiting.clear()
        for (const run of due) run()
      })
      return once(() => {
        hosts -= 1
      })
    },
    hasHost: () => hosts > 0,
    /** Runs a function once there is a host, or at once where there is one. */
    whenHosted(run: () => void) {
      if (hosts > 0) run()
      else waiting.add(run)
    },
  }
}

const PAGE_OVERLAYS = Symbol.for('ui-sdk.overlays@1')
const page = globalThis as { [PAGE_OVERLAYS]?: ReturnType<typeof createOverlays> }

/** The overlays of the page. */
page[PAGE_OVERLAYS] ??= createOverlays()
export const overlays = page[PAGE_OVERLAYS]
