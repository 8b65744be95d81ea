import { createRoot, type Root } from 'react-dom/client'

/**
 * React listens for every kind of event. While a page listens for `animationiteration`, Chromium recalculates styles
 * several times in each round of an animation, even of one that the compositor runs.
 */
export function createQuietRoot(container: HTMLElement): Root {
  const listen = container.addEventListener.bind(container)
  container.addEventListener = (type: string, ...rest: [EventListenerOrEventListenerObject]) => {
    if (type !== 'animationiteration') listen(type, ...rest)
  }
  return createRoot(container)
}
