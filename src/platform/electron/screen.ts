import { desktopCapturer, type Display as NativeDisplay, screen } from 'electron'
import type { Display, Screen } from '../screen.ts'
import { listen } from './listen.ts'

const display = ({ id, bounds, workArea, scaleFactor, internal, label }: NativeDisplay): Display => ({
  id,
  label,
  bounds,
  workArea,
  scaleFactor,
  builtIn: internal,
})

export function createScreen(): Screen {
  return {
    displays: () => screen.getAllDisplays().map(display),
    primaryDisplay: () => display(screen.getPrimaryDisplay()),
    displayNearest: (point) => display(screen.getDisplayNearestPoint(point)),
    pointer: () => screen.getCursorScreenPoint(),
    async capture(size) {
      const sources = await desktopCapturer.getSources({ types: ['screen'], thumbnailSize: size })
      return sources.map((source) => ({
        displayId: Number(source.display_id),
        image: source.thumbnail.toPNG(),
      }))
    },
    on(_event, listener) {
      const stops = ['display-added', 'display-removed', 'display-metrics-changed'].map((change) =>
        listen(screen, change, () => listener()),
      )
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
}
