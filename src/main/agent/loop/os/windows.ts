import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { Input } from '../../../desktop/input/install.ts'
import { isVisible } from '../../../desktop/windows/app-windows.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import { errorOf } from '../../../desktop/windows/window-changes.ts'
import { type LoopOs, NULL_LOOP_OS } from './loop-os.ts'

const WIN_ACTIVATE_WAIT_MS = 1500

export interface WindowsLoopOsDeps {
  os: Pick<OperatingSystem, 'openPath' | 'openAddress'>
  windows: Pick<Windows, 'listWindows' | 'winRaiseAppWindow' | 'raiseById'>
  input: Pick<Input, 'pressKeyComboOpen'>
}

const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  )

export function windowsLoopOs({ os, windows, input }: WindowsLoopOsDeps): LoopOs {
  return {
    ...NULL_LOOP_OS,
    platform: 'win32',
    async frontPid() {
      const list = await windows.listWindows({ fresh: true, quiet: true })
      const shown = list.windows.filter((window) => isVisible(window) && window.pid !== process.pid)
      return shown.sort((a, b) => a.z - b.z)[0]?.pid ?? null
    },
    async activate(pid, app = '') {
      return (await windows.winRaiseAppWindow(pid > 0 ? { pid } : { names: [app] }, WIN_ACTIVATE_WAIT_MS)).ok
    },
    async raiseWindow(pid, id) {
      const reply = await windows.raiseById({ id, pid })
      return reply?.ok === true ? { ok: true } : { ok: false, error: errorOf(reply) }
    },
    openWith: (_app, path) => succeeds(os.openPath(path)),
    openLink: (address) => succeeds(os.openAddress(address)),
    closeTab: async () => (await input.pressKeyComboOpen('ctrl+w').catch(() => null))?.ok === true,
  }
}
