import type { Screen } from '../../../platform/screen.ts'
import type { DisplayIdentity } from '../../../shared/ipc/windows.ts'
import { osDisplayIdentity } from '../windows/display-identity.ts'
import type { WindowLists } from '../windows/window-list.ts'

type Displays = Pick<Screen, 'displays' | 'primaryDisplay'>

function primaryIdOf(screen: Displays): number | undefined {
  try {
    return screen.primaryDisplay().id
  } catch {
    return screen.displays().find(({ bounds }) => bounds.x === 0 && bounds.y === 0)?.id
  }
}

/** Returns the displays without the helper's facts; none when they can't be read. */
function osOnlyDisplays(screen: Displays): DisplayIdentity[] {
  try {
    const primary = primaryIdOf(screen)
    return screen.displays().map((display) => osDisplayIdentity(display, display.id === primary))
  } catch {
    return []
  }
}

/** Returns a reader of the connected displays, which never rejects. */
export function createCurrentDisplays(
  screen: Displays,
  { listDisplays, withoutDeskDisplays }: Pick<WindowLists, 'listDisplays' | 'withoutDeskDisplays'>,
): WindowLists['listDisplays'] {
  return (options) => listDisplays(options).catch(() => withoutDeskDisplays(osOnlyDisplays(screen)))
}
