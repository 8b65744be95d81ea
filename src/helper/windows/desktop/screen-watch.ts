/*
 * Each look reports what has changed on the monitors since the look before, together with the
 * front window and the open windows. The pictures kept between looks are what the next one
 * compares with, so one watch has to serve successive looks. Changes and windows are both brought
 * into points before they are matched.
 */
import { centreInside } from '../../../shared/desktop/frame.ts'
import type { ScreenWatch } from '../../program/back.ts'
import type { WindowsApi } from '../system/api.ts'
import { frameInPoints, placeMonitors, readMonitors } from './displays.ts'
import type { OpenWindows } from './open-windows.ts'
import { createScreenPicture } from './screen-picture.ts'

const OWNER = 4
const DIALOG_CLASS = '#32770'

type Picture = ReturnType<typeof createScreenPicture>

/** Compares pictures of the monitors, and reads which windows there are. */
export function createScreenWatch(
  api: WindowsApi,
  windows: Pick<OpenWindows, 'list' | 'front' | 'pidOf'>,
): ScreenWatch {
  /** By the place and size of their monitors, which change when one is connected. */
  const pictures = new Map<string, Picture>()

  return {
    look(ignored) {
      const monitors = placeMonitors(readMonitors(api))
      const all = windows.list().filter(({ minimized }) => !minimized)
      // Windows ignored by their id only lose their changes; the list of windows returned below
      // leaves out just the ignored process.
      const own = all.filter(({ id, pid }) => pid === ignored.pid || ignored.windows.includes(id))
      const keys = new Set(monitors.map(({ bounds }) => JSON.stringify(bounds)))
      for (const [key, picture] of pictures)
        if (!keys.has(key)) {
          // Frees the bitmap and device contexts, which would otherwise stay allocated once the
          // picture is forgotten.
          picture.close()
          pictures.delete(key)
        }

      const changed = monitors.flatMap(({ bounds }) => {
        const key = JSON.stringify(bounds)
        const known = pictures.get(key)
        const picture = known ?? createScreenPicture(api, bounds)
        pictures.set(key, picture)
        // Reading also makes this picture the basis of the next comparison, so it happens even
        // when the result is dropped.
        const read = picture.read().map((area) => frameInPoints(monitors, area))
        const areas = read.filter((area) => !own.some((window) => centreInside(area, window.bounds)))
        // A new picture reports its whole monitor as changed, so a monitor's first look only sets
        // the basis.
        return known && areas.length > 0 ? [{ areas, monitor: frameInPoints(monitors, bounds) }] : []
      })

      // This is 0 while no window has the keyboard; the process is then 0 as well, and owned is
      // false.
      const front = windows.front()
      return {
        front: {
          pid: front && windows.pidOf(front),
          owned: front !== 0 && api.GetWindow(front, OWNER) !== 0,
        },
        windows: all
          .filter(({ ordinary, pid }) => ordinary && pid !== ignored.pid)
          .map(({ id, pid, className, topmost }) => ({
            id,
            pid,
            modal: className === DIALOG_CLASS,
            top: topmost,
          })),
        changed,
      }
    },
  }
}
