/*
 * Sets up the areas of the application one after another, from a single ordered list. becomeReady
 * hands the same Jarn object to each installer and waits for it before calling the next, so an
 * area can build on what earlier ones have finished. An installer that fails is logged and
 * reported, and the list goes on. The order of the list is therefore the order of dependencies,
 * and a new area belongs after those that it uses.
 */
import { installAccount } from '../account/install.ts'
import { installBackend } from '../backend/install.ts'
import { installAccessibility } from '../desktop/accessibility/install.ts'
import { installApps } from '../desktop/apps/install.ts'
import { installGuards } from '../desktop/guards/install.ts'
import { installHelper } from '../desktop/helper/install.ts'
import { installInput } from '../desktop/input/install.ts'
import { installMenuServices } from '../desktop/menus/install.ts'
import { installWindows } from '../desktop/windows/install.ts'
import { installWorkspaces } from '../desktop/workspaces/install.ts'
import type { Installer, Jarn } from '../jarn.ts'
import { reportError } from '../logging/error-reports.ts'
import { installPermissionServices } from '../permissions/install.ts'
import { installAnalytics } from '../reporting/analytics/install.ts'
import { installDiagnostics } from '../reporting/install.ts'
import { installStorage } from '../storage/install.ts'
import { installSurfaces } from '../surfaces/install.ts'
import { installUpdates } from '../updates/install.ts'
import { installBanner } from './install-banner.ts'
import { installChannels } from './install-channels.ts'
import { installFirstRun } from './install-first-run.ts'
import { registerIpcHandlers } from './install-handlers.ts'
import { installLogging } from './install-logging.ts'
import { installMenus } from './install-menus.ts'

/** What is set up once the application is ready, a line an area, each after those that it needs. */
const installers: readonly Installer[] = [
  installLogging,
  installStorage,
  installBanner,
  installChannels,
  installSurfaces,
  installHelper,
  installInput,
  installWindows,
  installApps,
  installAccessibility,
  installMenuServices,
  installGuards,
  installWorkspaces,
  installAccount,
  installBackend,
  installAnalytics,
  installPermissionServices,
  installDiagnostics,
  registerIpcHandlers,
  installMenus,
  installFirstRun,
  installUpdates,
]

/**
 * Resolves even when installers have failed, so the caller can't tell from the promise that an
 * area is missing.
 */
export async function becomeReady(jarn: Jarn): Promise<void> {
  for (const install of installers) {
    try {
      await install(jarn)
    } catch (error) {
      // The other areas still serve the user.
      console.error(`[jarn-desktop] ${install.name} failed:`, error)
      // The function's own name identifies the area, for example installStorage, so renaming an
      // installer changes what the reports say.
      reportError(error, { where: 'startup.install_failed', data: { installer: install.name } })
    }
  }
}
