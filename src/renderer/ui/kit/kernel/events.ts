export type Release = () => void

type EventsOf<Target> = Target extends Window
  ? WindowEventMap
  : Target extends Document
    ? DocumentEventMap
    : Target extends HTMLElement
      ? HTMLElementEventMap
      : Record<string, Event>

/** Adds an event listener and returns its removal. */
export function on<Target extends EventTarget, Type extends keyof EventsOf<Target> & string>(
  target: Target,
  type: Type,
  listener: (event: EventsOf<Target>[Type]) => void,
  options?: AddEventListenerOptions | boolean,
): Release {
  target.addEventListener(type, listener as (event: Event) => void, options)
  return () => target.removeEventListener(type, listener as (event: Event) => void, options)
}

export const releaseAll = (releases: (Release | undefined)[]): Release =>
  once(() => {
    for (const release of releases) release?.()
  })

/** A release that acts on its first call only. */
export function once(release: Release): Release {
  let released = false
  return () => {
    if (released) return
    released = true
    release()
  }
}

/** Whether a key event belongs to a text composition. Chromium reports the key that starts one as 229. */
export const isComposing = (event: Event) =>
  event instanceof KeyboardEvent && (event.isComposing || event.keyCode === 229)

/** The element that an event began at, also inside a shadow root. */
export const targetOf = (event: Event) => (event.composedPath()[0] ?? event.target) as Node
