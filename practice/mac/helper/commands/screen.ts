/*
 * Gives the watchers of the screen a glance at its rows and windows, or a JPEG of one region. Both
 * refuse before they read anything if screen recording isn't granted. A glance starts from one
 * read of the windows and narrows it: all shown windows are listed, but rows come only from the
 * front window and the alerts.
 */
import {
  type Command,
  frameOf,
  Refusal,
  readOptions,
} from '../../../../src/helper/program/commands/command.ts'
import { displayOf } from '../../displays.ts'
import type { MacForHelper } from '../deps.ts'
import type { Glance } from '../glance.ts'
import { isRow, rowOf } from '../rows.ts'
import { flat, isOnScreen, rectangleOf, type Sight } from '../sight.ts'

/** What the helpers that watch the screen ask the Mac. Jarn never sends these words. */
export function createScreenCommands(mac: MacForHelper, sight: Sight): Record<string, Command> {
  function requireScreenRecording(): void {
    if (mac.state().permissions.screen !== 'granted') throw new Refusal('screen-recording-denied')
  }

  return {
    async screen_glance({ args }): Promise<Glance> {
      requireScreenRecording()
      // Without the option this is NaN, which equals no pid, so no window is excluded and Jarn's
      // own are read too.
      const excluded = Number(readOptions(args).options['exclude-pid'])
      const [all, { pid }] = await Promise.all([
        sight.read({ withJarn: excluded !== mac.jarnPid() }),
        sight.front(),
      ])
      const shown = all.filter((window) => isOnScreen(window) && window.app.pid !== excluded)
      const first = shown.find((window) => window.app.pid === pid && !window.alert)
      // The front window goes first, so its rows have `win` 0. Without one, the alerts start at 0.
      const read = [...(first ? [first] : []), ...shown.filter(({ alert }) => alert)]
      // The focus is cleared in each row, so that rows don't differ merely because the focus
      // moved.
      const rows = read.flatMap((window, win) =>
        window.elements
          .filter((element) => element.visible && isRow(element))
          .map((element) => rowOf({ ...element, focused: false }, window, win)),
      )
      const { displays } = mac.state()
      // Without a front window, the first display stands in.
      const display = first ? displayOf(displays, first.bounds) : displays[0]!
      return {
        pid,
        display: flat(display.bounds),
        rows,
        windows: shown.map(({ id, app, alert, bounds }) => ({ id, pid: app.pid, alert, ...flat(bounds) })),
      }
    },

    async screen_picture({ args }) {
      requireScreenRecording()
      return { image: await mac.pictures.withoutJarn(rectangleOf(frameOf(args)), 'jpeg') }
    },
  }
}
