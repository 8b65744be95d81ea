/*
 * Connects the problem report to the rest of the application by registering a start step with the
 * lifecycle. The configuration call sits inside that step's callback, so it happens when the
 * lifecycle runs the step.
 */
import type { Platform } from '../../platform/platform.ts'
import type { Account } from '../account/install.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Storage } from '../storage/install.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { configureDiagReporting } from './problem-report/ops.ts'

interface DiagnosticsDeps {
  platform: Platform
  lifecycle: Lifecycle
  config: DesktopConfig
  storage: Storage
  account: Account
  surfaces: Surfaces
}

/** The problem report. */
export function installDiagnostics(deps: DiagnosticsDeps): void {
  const { platform, lifecycle, config, storage, account, surfaces } = deps

  lifecycle.onStart('diagnostics', () =>
    configureDiagReporting({
      messages: platform.messages,
      config,
      platform,
      getCharacterWindow: surfaces.getCharacterWindow,
      // Wrapped so that the session is looked up at each call and the method keeps `auth` as its
      // `this`.
      getCurrentSession: () => account.auth.getCurrentSession(),
      getDeviceId: () => getDeviceId(storage.sealed),
    }),
  )
}
