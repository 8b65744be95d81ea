import { announce } from '../kernel/announcer.ts'
import type { Toast } from './toaster.ts'

/** Toasts that arrive together are announced together. */
const DELAY_MS = 100

/** Announces each new version of a shown toast once. `textsOf` reads what the toast says in the page. */
export function createToastAnnouncements(shown: () => Toast[], textsOf: (toast: Toast) => string[]) {
  const announced = new Map<string, number>()
  const queued = new Set<string>()
  let timer: ReturnType<typeof setTimeout> | undefined

  function flushAnnouncements() {
    timer = undefined
    const texts = { assertive: [] as string[], polite: [] as string[] }
    for (const toast of shown()) if (queued.has(toast.id)) texts[toast.priority].push(...textsOf(toast))
    queued.clear()
    for (const priority of ['assertive', 'polite'] as const)
      announce(texts[priority].join('. '), { priority })
  }

  return {
    /** `existing` are all toasts. One that returns to the screen is not announced again. */
    update(existing: readonly Toast[]) {
      for (const { id, version } of shown()) {
        if (announced.get(id) === version) continue
        announced.set(id, version)
        queued.add(id)
        // Starts again with each change, so that the page shows the new text when it is read.
        clearTimeout(timer)
        timer = setTimeout(flushAnnouncements, DELAY_MS)
      }
      for (const id of announced.keys()) if (!existing.some((toast) => toast.id === id)) announced.delete(id)
    },
    stop() {
      clearTimeout(timer)
      timer = undefined
    },
  }
}
