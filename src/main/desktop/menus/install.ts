import type { Jarn } from '../../jarn.ts'
import { openKeyValueStore } from '../../storage/key-value-store.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { createControlHelper } from './control-helper.ts'
import { createDesktopMutator } from './desktop-mutator.ts'
import { createMenuBridge } from './menu-bridge.ts'
import { createMenus } from './menus.ts'
import { createRunningAppLookup } from './running-app.ts'
import { createUiMap } from './ui-map/ui-map.ts'
import { createUiMapStore } from './ui-map/ui-map-store.ts'

export type Menus = ReturnType<typeof createMenuServices>

/** Other applications' menus, changes behind the front window, and the controls learned of each. */
function createMenuServices({ platform, helper, apps, input, appKnowledge, tasks }: Jarn) {
  const { os } = platform
  const appOf = createRunningAppLookup({ ...apps, os })
  const deps = { ...helper, ...input, ...appKnowledge, os, appOf, axControlAllowed }
  const menus = createMenus(deps)
  const control = createControlHelper(deps)
  return {
    ...menus,
    ...createMenuBridge({ os, menus, appOf }),
    onUserInput: control.onEvent,
    ...createDesktopMutator({ ...deps, control, backgroundMutationEnabled: tasks.backgroundMutationEnabled }),
    ...createUiMap({ ...deps, store: createUiMapStore(openKeyValueStore('ui-map')) }),
  }
}

export function installMenuServices(jarn: Jarn): void {
  jarn.menus = createMenuServices(jarn)
}
