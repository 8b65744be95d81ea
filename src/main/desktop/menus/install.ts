/*
 * Creates the menu services and joins them into one object for the rest of the main process. The
 * order of construction follows the dependencies: the control helper's transport goes into the
 * mutator, and the mutator's `probe` into the search for a hand-off window. The control map and
 * the tooltip scan get the same store, so both work on one set of learned controls.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Storage } from '../../storage/install.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import type { Apps } from '../apps/install.ts'
import type { Helper } from '../helper/install.ts'
import type { Input } from '../input/install.ts'
import type { Windows } from '../windows/install.ts'
import { createControlHelper } from './control-helper.ts'
import { createDesktopMutator } from './desktop-mutator.ts'
import { frontWindowPid } from './front-window.ts'
import { createHandoffWindow } from './handoff-window.ts'
import { createMenuBridge } from './menu-bridge.ts'
import { createMenus } from './menus.ts'
import { createRunningAppLookup } from './running-app.ts'
import { createTooltipScan } from './ui-map/tooltip-scan.ts'
import type { UiMapDeps } from './ui-map/ui-map.ts'
import { createUiMap } from './ui-map/ui-map.ts'
import { createUiMapStore } from './ui-map/ui-map-store.ts'

interface MenuServicesDeps {
  platform: Platform
  lifecycle: Pick<Lifecycle, 'keep'>
  storage: Storage
  helper: Helper
  windows: Windows
  apps: Apps
  input: Input
  appKnowledge: Pick<UiMapDeps, 'appVersion' | 'packControls'>
  desk: { backgroundMutationEnabled(): boolean }
}

/**
 * Derived from the function, so a service added to the returned object appears in the type by
 * itself.
 */
export type Menus = ReturnType<typeof installMenuServices>

/** Other applications' menus, changes to windows in the background, and the controls learned per application. */
export function installMenuServices(deps: MenuServicesDeps) {
  const { platform, lifecycle, storage, helper, windows, apps, input, appKnowledge, desk } = deps
  const { os } = platform
  const { helperFor, runHelperOnce, trackHelperChild, helperShutdownBegun } = helper
  const appOf = createRunningAppLookup({
    os,
    runningAppsDetailed: apps.runningAppsDetailed,
    winDesktopSnapshot: apps.winDesktopSnapshot,
  })
  // Handed to several services below, so that they use the same application lookup and the same
  // accessibility check.
  const common = { os, runHelperOnce, appOf, axControlAllowed, inputSignal: input.inputSignal }
  const menus = createMenus(common)
  const { helperTransport, onControlEvent } = createControlHelper({
    os,
    // Passed as a function, so the path is looked up when it is called for and not during
    // installation.
    axBinaryPath: () => helperFor('control'),
    trackHelperChild,
    helperShutdownBegun,
  })
  // Taken off its object and later called on its own, so the implementation must not depend on
  // `this`.
  const { backgroundMutationEnabled } = desk
  const store = createUiMapStore(storage.openStore(lifecycle.keep('menus')))
  const map = createUiMap({
    ...common,
    store,
    appVersion: appKnowledge.appVersion,
    packControls: appKnowledge.packControls,
  })
  const mutator = createDesktopMutator({
    ...common,
    sleep: input.sleep,
    helperTransport,
    backgroundMutationEnabled,
  })
  // Used for both the front window and the hand-off window, so the two agree on which windows are
  // Jarn's.
  const onScreen = { ...windows, isJarnApp: apps.isJarnApp }
  return {
    listMenu: menus.listMenu,
    pressMenu: menus.pressMenu,
    ...createMenuBridge({ os, menus, appOf }),
    ...mutator,
    onControlEvent,
    // Binds the dependencies, so callers pass nothing. Inside the arrow function the name still
    // means the import, not this property.
    frontWindowPid: () => frontWindowPid(onScreen),
    resolveHandoffWindow: createHandoffWindow({
      ...common,
      ...onScreen,
      backgroundMutationEnabled,
      probe: mutator.probe,
    }),
    uiMapScanBridge: map.uiMapScanBridge,
    uiMapLearnedBridge: map.uiMapLearnedBridge,
    runTooltipScan: createTooltipScan({ ...common, map, store }),
  }
}
