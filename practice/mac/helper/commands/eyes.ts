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
export function createEyesCommands(mac: MacForHelper, sight: Sight): Record<string, Command> {
  function requireScreenRecording(): void {
    if (mac.state().permissions.screen !== 'granted') throw new Refusal('screen-recording-denied')
  }

  return {
    async eyes_glance({ args }): Promise<Glance> {
      requireScreenRecording()
      if (!sight.isTrusted()) throw new Refusal('accessibility-denied')
      const excluded = Number(readOptions(args).options['exclude-pid'])
      const [all, { name: app, bundle, pid }] = await Promise.all([
        sight.read({ withJarn: excluded !== mac.jarnPid() }),
        sight.front(),
      ])
      const shown = all.filter((window) => isOnScreen(window) && window.app.pid !== excluded)
      const first = shown.find((window) => window.app.pid === pid && !window.alert)
      const read = [...(first ? [first] : []), ...shown.filter(({ alert }) => alert)]
      const rows = read
        .flatMap((window, win) =>
          window.elements
            .filter((element) => element.visible && isRow(element))
            .map((element) => ({ ...rowOf(element, window, win), id: element.id })),
        )
        .map((row, index) => ({ ...row, index }))
      const focused = rows.find((row) => row.focused && row.tag !== 'webarea')
      const window = first && {
        windowId: first.id,
        window: first.title,
        url: rows.find(({ tag }) => tag === 'webarea')?.url,
        frame: flat(first.bounds),
      }
      const { displays } = mac.state()
      const display = first ? displayOf(displays, first.bounds) : displays[0]!
      return {
        front: { pid, app, bundle, ...window, bounds: display.bounds },
        rows: rows.map(({ focused: _, ...row }) => row),
        focus: focused && { x: focused.x, y: focused.y, w: focused.w, h: focused.h },
        windows: shown.map(({ id, app, alert, bounds }) => ({ id, pid: app.pid, alert, ...flat(bounds) })),
      }
    },

    async eyes_picture({ args }) {
      requireScreenRecording()
      return {
        image: await mac.pictures.withoutJarn(
          rectangleOf(frameOf(args)),
          args[4] === 'jpeg' ? 'jpeg' : 'png',
        ),
      }
    },
  }
}
