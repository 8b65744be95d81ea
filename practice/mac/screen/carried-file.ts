/*
 * Keeps one image element for all drags: carry attaches it when a picture comes and moves it on
 * each call, and drop ends the drag.
 */
import type { Point } from '../../../src/platform/screen.ts'
import { element } from '../apps/element.ts'
import { levels, stackAt } from './desk.ts'

/** A file that the pointer carries: its picture follows, and the app below gets an ordinary "drop" event. */
export function createCarriedFile(screen: HTMLElement) {
  const picture = element('img', { className: 'carried-file', alt: '' })
  picture.style.zIndex = stackAt(levels.menu)
  return {
    carry({ image, at }: { image?: string; at: Point }) {
      if (image) {
        picture.src = `data:image/png;base64,${image}`
        screen.append(picture)
      }
      picture.style.translate = `${at.x}px ${at.y}px`
    },
    drop({ path, at }: { path: string; at: Point }) {
      // Goes first, since elementFromPoint could otherwise find the picture instead of the app
      // below it.
      picture.remove()
      const dataTransfer = new DataTransfer()
      dataTransfer.setData('text/uri-list', `file://${encodeURI(path)}`)
      const event = new DragEvent('drop', { dataTransfer, bubbles: true, clientX: at.x, clientY: at.y })
      document.elementFromPoint(at.x, at.y)?.dispatchEvent(event)
    },
  }
}
