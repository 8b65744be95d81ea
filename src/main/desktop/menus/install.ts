import type { Jarn } from '../../jarn.ts'
import { openKeyValueStore } from '../../storage/key-value-store.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { createControlHelper } from './control-helper.ts'
import { createDesktopMutator } from './desktop-mutator.ts'
import { frontWindowPid } from './front-window.ts'
import { createMenuBridge } from './menu-bridge.ts'
import { createMenus } from './menus.ts'
import { createRunningAppLookup } from './running-app.ts'
import { createTooltipScan } from './ui-map/tooltip-scan.ts'
import { createUiMap } from './ui-map/ui-map.ts'
import { createUiMapStore } from './ui-map/ui-map-store.ts'

export type Menus = ReturnType<typeof createMenuServices>

/** Other applications' menus, changes behind the front window, and the controls learned of each. */
function createMenuServices({ platform, helper, apps, input, windows, appKnowledge, tasks }: Jarn) {
  const { os } = platform
  const appOf = createRunningAppLookup({ ...apps, os })
  const deps = { ...helper, ...input, ...appKnowledge, os, appOf, axControlAllowed }
  const menus = createMenus(deps)
  const { helperTransport, onControlEvent } = createControlHelper(deps)
  const { backgroundMutationEnabled } = tasks
  const store = createUiMapStore(openKeyValueStore('ui-map'))
  const map = createUiMap({ ...deps, store })
  return {
    listMenu: menus.listMenu,
    pressMenu: menus.pressMenu,
    ...createMenuBridge({ os, menus, appOf }),
    ...createDesktopMutator({ ...deps, helperTransport, backgroundMutationEnabled }),
    onControlEvent,
    frontWindowPid: () => frontWindowPid(windows),
    uiMapScanBridge: map.uiMapScanBridge,
    uiMapLearnedBridge: map.uiMapLearnedBridge,
    runTooltipScan: createTooltipScan({ ...deps, map, store }),
  }
}

export function installMenuServices(jarn: Jarn): void {
  jarn.menus = createMenuServices(jarn)
}
