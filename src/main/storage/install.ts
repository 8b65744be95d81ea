import { sessionScopeOf } from '../config/configuration.ts'
import type { Jarn } from '../jarn.ts'
import { describeUncleanExit } from '../lifecycle/exit-markers.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import { installDiskPressure } from './disk-pressure.ts'
import { openKeyValueStore } from './key-value-store.ts'
import { configurePrivacyGate } from './privacy-gate.ts'
import { SealedKeyValueStore } from './sealed-key-value-store.ts'

export function installStorage(jarn: Jarn): void {
  const { application, network, secrets } = jarn.platform
  const { userData, logs } = application.paths
  jarn.store = new SealedKeyValueStore({
    store: openKeyValueStore('jarn-desktop'),
    secrets,
    sessionScope: sessionScopeOf(jarn.config.supabaseUrl),
  })
  configurePrivacyGate({ folder: userData, notice: postIslandNotice })
  const unclean = describeUncleanExit(jarn.exitMarkers.openExitMarker())
  if (unclean) console.warn(`[jarn-desktop] ${unclean}`)
  for (const note of jarn.exitMarkers.takeCleanExits()) console.log('[jarn-desktop] clean exit:', note)
  installDiskPressure({
    path: userData,
    logsPath: logs,
    notify: postIslandNotice,
    clearChromiumCache: network.clearCaches,
  })
}
