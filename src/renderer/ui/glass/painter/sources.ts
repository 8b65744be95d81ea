import { perDocument } from '../../kit/kernel/per-document.ts'

type Source = HTMLImageElement | HTMLCanvasElement | HTMLVideoElement

const MOST_COPIES = 200

const sources = perDocument(() => ({
  verdicts: new WeakMap<Source, { key: string; isClean: boolean }>(),
  waiting: new WeakMap<HTMLImageElement, Set<() => void>>(),
  copies: new Map<string, HTMLImageElement>(),
}))

function isSameOrigin(src: string): boolean {
  const url = URL.parse(src, location.href)
  return url !== null && (['data:', 'blob:'].includes(url.protocol) || url.origin === location.origin)
}

/** The page-wide copy of an image for painting. The page's own may have been loaded without permission to read it. */
export function imageCopy(src: string): HTMLImageElement {
  const { copies } = sources()
  const known = copies.get(src)
  if (known) return known
  if (copies.size > MOST_COPIES) copies.clear()
  const image = new Image()
  if (!isSameOrigin(src)) image.crossOrigin = 'anonymous'
  image.decoding = 'async'
  image.src = src
  copies.set(src, image)
  return image
}

function canRead(source: Source): boolean {
  const probe = Object.assign(document.createElement('canvas'), { width: 1, height: 1 })
  const ctx = probe.getContext('2d', { willReadFrequently: true })
  if (!ctx) return false
  try {
    ctx.drawImage(source, 0, 0, 1, 1)
    ctx.getImageData(0, 0, 1, 1)
    return true
  } catch {
    return false
  }
}

/** Whether a canvas stays readable after this is drawn. `key` changes with the source's content. */
export function isClean(source: Source, key = ''): boolean {
  const { verdicts } = sources()
  const known = verdicts.get(source)
  if (known?.key === key) return known.isClean
  const verdict = { key, isClean: canRead(source) }
  verdicts.set(source, verdict)
  return verdict.isClean
}

/** Whether an image can be drawn. While it still loads, `onStale` is called once it has loaded. */
export function isLoaded(image: HTMLImageElement, onStale?: () => void): boolean {
  if (image.complete) return image.naturalWidth > 0
  if (!onStale) return false
  const { waiting } = sources()
  const callbacks = waiting.get(image) ?? new Set()
  callbacks.add(onStale)
  if (!waiting.has(image)) {
    waiting.set(image, callbacks)
    image.addEventListener(
      'load',
      () => {
        waiting.delete(image)
        for (const callback of callbacks) callback()
      },
      { once: true },
    )
  }
  return false
}
