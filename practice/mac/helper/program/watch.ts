/*
 * Turns successive glances at the screen into JSON lines: the first glance gives a ready line, and
 * each later one is compared with its predecessor for changed areas and accessibility events. A
 * timer prints idle lines independently of the glances. The wait in run lasts until standard input
 * ends.
 */
import { once } from 'node:events'
import { readOptions } from '../../../../src/helper/program/commands/command.ts'
import { writeLine } from '../../../../src/helper/program/json-lines.ts'
import { refuseToWatch } from '../../../../src/helper/program/modes/refuse-to-watch.ts'
import { sidesOf } from '../../../../src/helper/program/modes/watch.ts'
import { changedAreas, type Glance } from '../glance.ts'
import { startGlances } from './glances.ts'
import { startSession } from './session.ts'

const ALIVE_MS = 1000

/** The accessibility events that Windows reports between two readings. */
function eventsBetween(before: Glance, { pid, windows }: Glance): object[] {
  // Windows are matched by id alone, so one that moved or got another title gives no event, and
  // neither does one that closed.
  const opened = windows.filter(({ id }) => !before.windows.some((window) => window.id === id))
  return [
    ...(pid === before.pid ? [] : [{ event: 'foreground', pid }]),
    ...opened.map((window) => ({
      event: 'window-opened',
      pid: window.pid,
      ctl: 'window',
      modal: window.alert,
      top: true,
    })),
  ]
}

/** Prints what changes on the screen, as the helper of Windows does, until the input ends. */
export async function run(args: string[]): Promise<void> {
  const session = await startSession('watch', args)
  startGlances(session, Number(readOptions(args).options['exclude-pid']), {
    refused: (error) => void refuseToWatch({ error }),
    read(now, before) {
      const t = Date.now()
      const mon = sidesOf(now.display)
      // There is nothing to compare the first glance with, so it reports no areas or events.
      if (!before) return writeLine({ ready: true, t, bounds: mon, pid: now.pid })
      const dirty = changedAreas(before, now).map(sidesOf)
      if (dirty.length > 0) writeLine({ t, status: 'complete', dirty, mon })
      for (const event of eventsBetween(before, now)) writeLine({ t, status: 'ax', ...event })
    },
  })
  setInterval(() => writeLine({ t: Date.now(), status: 'idle' }), ALIVE_MS)
  // Without resume() the unread input would stay paused, and 'end' would not arrive.
  await once(process.stdin.resume(), 'end')
}
