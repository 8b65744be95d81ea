import { once } from 'node:events'
import { writeLine } from '../../../../src/helper/program/json-lines.ts'
import { changedAreas, type Glance } from '../glance.ts'
import { watchScreen } from './screen-watch.ts'
import { systemName } from './session.ts'

/** The accessibility events that Windows reports between two readings. */
function windowsEvents(before: Glance, after: Glance): object[] {
  const { pid } = after.front
  const opened = after.windows.filter(({ id }) => !before.windows.some((window) => window.id === id))
  return [
    ...(pid === before.front.pid ? [] : [{ event: 'foreground', pid }]),
    ...opened.map((window) => ({
      event: 'window-opened',
      pid: window.pid,
      ctl: 'window',
      modal: window.alert,
      top: true,
    })),
  ]
}

/** Prints which areas of the screen change, until its input is closed. */
export async function run(args: string[]): Promise<void> {
  let last: Glance | undefined
  await watchScreen('watch', args, {
    refused: (error) => writeLine({ error }),
    alive: () => writeLine({ t: Date.now(), status: 'idle' }),
    looked(glance, t) {
      const { x, y, width, height } = glance.front.bounds
      const bounds = [x, y, width, height]
      const dirty = last ? changedAreas(last, glance) : []
      const events = last && systemName === 'win32' ? windowsEvents(last, glance) : []
      if (!last) writeLine({ ready: true, t, bounds, pid: glance.front.pid })
      if (dirty.length > 0) writeLine({ t, status: 'complete', dirty, mon: bounds })
      for (const event of events) writeLine({ t, status: 'ax', ...event })
      last = glance
    },
  })
  await once(process.stdin.resume(), 'end')
}
