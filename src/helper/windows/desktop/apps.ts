import type { Apps, Facts } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { OpenWindow, OpenWindows } from './open-windows.ts'
import type { Processes } from './processes.ts'

type App = Facts<'runningapps'>['apps'][number]

/** The applications with windows. */
export function createApps(windows: OpenWindows, processes: Pick<Processes, 'programOf'>): Apps {
  function appOf({ id, pid, title, overlay }: OpenWindow): App {
    return { ...processes.programOf(pid), pid, title, hwnd: id, ...(overlay && { overlay }) }
  }

  return {
    async front() {
      const window = windows.front()
      const { name, exe, pid } = windows.programOf(window)
      if (!window || !name) throw new Refusal('no-front-app')
      return { name, exe, pid, hwnd: window }
    },
    async running() {
      const all = windows.list()
      const front = all.find(({ id }) => id === windows.front())
      const ordinary = all.filter((window) => window.ordinary && window !== front)
      const apps = new Map<number, App>()
      for (const window of [...(front ? [front] : []), ...ordinary]) {
        const app = appOf(window)
        if (app.name && !apps.has(app.pid)) apps.set(app.pid, app)
      }
      const [first] = apps.values()
      return { apps: [...apps.values()], ...(front && first?.pid === front.pid && { front: first }) }
    },
  }
}
