/*
 * Describes the displays and takes pictures of them in the application's own shapes, and tells
 * listeners when the displays change. The camera cutouts are read asynchronously into one map that
 * each display description consults, so a description made before the first reading ends lacks
 * them. On macOS a picture comes from the stream when it yields one, and otherwise from still
 * thumbnails.
 */
import { app, desktopCapturer, type Display as NativeDisplay, screen } from 'electron'
import type { Display, DisplaySafeArea, Screen } from '../screen.ts'
import { listen } from './listen.ts'
import { readSafeAreas } from './safe-areas.ts'
import type { ScreenStream } from './screen-stream.ts'

export function createScreen(stream: Pick<ScreenStream, 'capture'>): Screen {
  const listeners = new Set<() => void>()
  let safeAreas = new Map<number, DisplaySafeArea>()

  function display({ id, bounds, workArea, scaleFactor, internal, label }: NativeDisplay): Display {
    const safeArea = safeAreas.get(id)
    return { id, label, bounds, workArea, scaleFactor, builtIn: internal, ...(safeArea && { safeArea }) }
  }

  function emitChange(): void {
    // Iterates over a copy, because a listener added to the set during the round would otherwise
    // be called in it too.
    for (const listener of [...listeners]) listener()
  }

  async function refreshSafeAreas(): Promise<void> {
    if (process.platform !== 'darwin') return
    const before = JSON.stringify([...safeAreas])
    safeAreas = await readSafeAreas()
    if (JSON.stringify([...safeAreas]) !== before) emitChange()
  }

  // Electron's screen module can't be used before the application is ready.
  void app.whenReady().then(() => {
    for (const change of ['display-added', 'display-removed', 'display-metrics-changed']) {
      listen(screen, change, () => {
        // Listeners hear of the change at once, with the cutouts known so far, and again if the
        // new reading differs.
        emitChange()
        void refreshSafeAreas()
      })
    }
    return refreshSafeAreas()
  })

  return {
    displays: () => screen.getAllDisplays().map(display),
    primaryDisplay: () => display(screen.getPrimaryDisplay()),
    displayNearest: (point) => display(screen.getDisplayNearestPoint(point)),
    pointer: () => screen.getCursorScreenPoint(),
    async capture(size) {
      const streamed = process.platform === 'darwin' && size.width > 0 && (await stream.capture(size))
      if (streamed) return streamed
      const sources = await desktopCapturer.getSources({ types: ['screen'], thumbnailSize: size })
      return sources.map(({ display_id, thumbnail }) => {
        let png: Buffer | undefined
        return {
          displayId: Number(display_id),
          // Encoded on first access and then kept, so a caller that wants only the pixels doesn't
          // pay for a PNG.
          get image() {
            png ??= thumbnail.toPNG()
            return png
          },
          pixels: () => ({ data: thumbnail.toBitmap(), ...thumbnail.getSize() }),
        }
      })
    },
    on(_event, listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
