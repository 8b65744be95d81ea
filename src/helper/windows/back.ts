import type { Point } from '../../shared/desktop/frame.ts'
import { createMicrophone } from '../media/microphone.ts'
import { createPictureReader, createPictureTextCommand } from '../media/picture-text.ts'
import type { Back } from '../program/back.ts'
import { numbersOf, Refusal, readOptions } from '../program/commands/command.ts'
import { createAppWindows } from './desktop/app-windows.ts'
import { createApps } from './desktop/apps.ts'
import { createBrowserPageCommands } from './desktop/browser-pages.ts'
import { createConsoleCommand } from './desktop/consoles.ts'
import { createDesktopState } from './desktop/desktop-state.ts'
import { createDesktopWatch } from './desktop/desktop-watch.ts'
import { frameInPoints, placeMonitors, pointInPixels, readMonitors } from './desktop/displays.ts'
import { createOpenWindows } from './desktop/open-windows.ts'
import { createProcesses } from './desktop/processes.ts'
import { createSavePromptCommand } from './desktop/save-prompt.ts'
import { createScreenWatch } from './desktop/screen-watch.ts'
import { createSystemDialogs } from './desktop/system-dialogs.ts'
import { openUiAutomation } from './elements/automation-client.ts'
import { createAutomationMenus } from './elements/automation-menus.ts'
import { createControls } from './elements/controls.ts'
import { createElements } from './elements/elements.ts'
import { createMenus } from './elements/menus.ts'
import { createScrollToTextCommand } from './elements/scroll-to-text.ts'
import { createUiAutomation } from './elements/ui-automation.ts'
import { createKeyWatch } from './input/key-watch.ts'
import { createKeyboard } from './input/keyboard.ts'
import { createPointer } from './input/pointer.ts'
import { createPointerWatch } from './input/pointer-watch.ts'
import { createRights } from './input/rights.ts'
import { createMicrophoneUse } from './sound/microphone-use.ts'
import { createVolumeCommands } from './sound/volume.ts'
import { openWindowsApi } from './system/api.ts'
import { openComLibrary } from './system/com-library.ts'
import { packPoint, type Rect } from './system/places.ts'

const PER_MONITOR_AWARE = -4
const ROOT = 2

/** Windows, as the helper's commands use it. */
export function createWindowsBack(): Back {
  const api = openWindowsApi()
  // Without this, Windows converts some coordinates and not others.
  api.SetProcessDpiAwarenessContext(PER_MONITOR_AWARE)

  const processes = createProcesses(api)
  const windows = createOpenWindows(api, processes)
  const rights = createRights(processes, windows)
  const monitors = () => placeMonitors(readMonitors(api))
  const toPixels = (point: Point): Point => {
    const { x, y } = pointInPixels(monitors(), point)
    return { x, y }
  }
  const toPoints = (bounds: Rect) => frameInPoints(monitors(), bounds)

  const com = openComLibrary()
  const automation = openUiAutomation(com)
  const controls = createControls({ api, windows, toPixels, toPoints })
  const source = automation ? createUiAutomation(automation, { toPixels, toPoints }) : controls
  const windowAt = (point: Point) => {
    const control = api.WindowFromPoint(packPoint(toPixels(point)))
    return control && api.GetAncestor(control, ROOT)
  }
  const readDesktopState = createDesktopState({ api, windows, processes, ...rights })

  const appWindows = createAppWindows(api, windows, processes, rights)
  const elementGroups = createElements({ source, windows, windowAt })

  const pointer = createPointer(api, rights)
  const readers = { openWindows: windows, processes, ...elementGroups }

  return {
    system: 'win32',
    // Windows asks for no such permission.
    isTrusted: () => true,
    permissions: {
      check: () => ({ mic: 'granted', screen: 'granted', ax: 'granted', input: 'granted' }),
      request: async () => ({ granted: true, status: 'granted' }),
    },
    apps: createApps(windows, processes),
    ...appWindows,
    ...elementGroups,
    pointer,
    pointerWatch: createPointerWatch(api, pointer.place),
    keyboard: createKeyboard(api, windows, rights),
    texts: {
      selected: controls.selectedText,
      async terminal() {
        // Windows' terminals are read by the command "console".
        throw new Refusal('not-a-terminal')
      },
    },
    menus: createMenus(
      api,
      windows,
      rights,
      automation && createAutomationMenus(automation, windows, rights),
    ),
    systemDialogs: createSystemDialogs(windows, processes),
    keyWatch: createKeyWatch(api),
    microphone: createMicrophone(),
    microphoneUse: createMicrophoneUse(com, processes.pathOf),
    screenWatch: createScreenWatch(api, windows),
    desktopWatch: createDesktopWatch(api, windows),
    more: {
      console: createConsoleCommand({ api, ...appWindows, ...readers }),
      saveprompt: createSavePromptCommand(readers),
      ...createBrowserPageCommands(readers),
      ...createVolumeCommands(com),
      ocr: createPictureTextCommand(createPictureReader()),
      scrollto: createScrollToTextCommand(source, windows),
      desktopstate({ args }) {
        const { hwnd, pid } = readOptions(args).options
        const about = hwnd ? { hwnd: numbersOf([hwnd])[0]! } : pid ? { pid: numbersOf([pid])[0]! } : {}
        return { ok: true, ...readDesktopState(about) }
      },
    },
  }
}
