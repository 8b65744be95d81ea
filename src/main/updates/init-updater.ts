/*
 * Builds the update parts from one set of dependencies and sets the timers that drive them. The
 * status object is shared by the updater, the install gate and the banner answers, so a change
 * made by one is seen by the others. The gate needs installNow from the updater, and the banner
 * answers need installBlocker from the gate, which fixes the order of construction. The caller
 * gets back only the means to disarm an install on quit.
 */
import type { Platform } from '../../platform/platform.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { registerBannerAnswers } from './banner-answers.ts'
import { type BannerWindowDeps, createUpdateBanner } from './banner-window.ts'
import { createInstallGate, type GateProbes } from './install-gate.ts'
import { openLedger } from './ledger.ts'
import { lastRunVersion, trackVersionChange } from './run-version.ts'
import { createUpdateStatus } from './status.ts'
import { createUpdater, type UpdaterDeps } from './updater.ts'

/** Lets start-up finish first. */
const FIRST_CHECK_MS = 15_000
const CHECK_EVERY_MS = 4 * 60 * 60_000
const GATE_TICK_MS = 5000

interface UpdatesDeps
  extends Omit<UpdaterDeps, 'status' | 'ledger' | 'showBanner' | 'shutdown'>,
    Pick<BannerWindowDeps, 'hardenPageContents'> {
  platform: Platform
  shutdown: UpdaterDeps['shutdown'] & BannerWindowDeps['shutdown']
  store: KeyValueStore
  gate: GateProbes
}

/**
 * Starts the updater. Call it when the application is ready, after the login item has compared the running
 * version with the last one.
 */
export function initUpdater(deps: UpdatesDeps): { disarmInstallOnQuit(): void } {
  const { platform, store, gate } = deps
  const { application, messages, os, power } = platform
  // Read before trackVersionChange is handed the same store and the running version, since a later
  // read could already reflect this launch.
  const firstSession = lastRunVersion(store) === ''
  trackVersionChange(store, application.version)

  const banner = createUpdateBanner(deps)
  const status = createUpdateStatus(banner.broadcast)
  const ledger = openLedger(store)
  const { showBanner, hideBanner } = banner
  const updater = createUpdater({ ...deps, status, ledger, showBanner })
  const { installNow, check, disarmInstallOnQuit } = updater
  const { idleSeconds } = power
  const { installBlocker, updaterGateTick } = createInstallGate({
    status,
    gate,
    idleSeconds,
    firstSession,
    installNow,
    showBanner,
  })
  registerBannerAnswers({
    messages,
    status,
    ledger,
    updater,
    installBlocker,
    hideBanner,
    openDownloadPage: () => os.openAddress(deps.manualDownloadUrl),
  })

  // Without packaging the parts are still built, but nothing is started or scheduled. Each timer
  // is unreferenced, so none of them keeps the process alive.
  if (application.packaged) {
    updater.start()
    setTimeout(check, FIRST_CHECK_MS).unref()
    setInterval(check, CHECK_EVERY_MS).unref()
    setInterval(updaterGateTick, GATE_TICK_MS).unref()
  }
  return { disarmInstallOnQuit }
}
