/*
 * Builds the objects through which a page reaches the main process and exposes each under its own
 * name. `installBridge` reads the boot arguments, creates one client, and hands it to the theme,
 * the objects and the clock. Sharing that client matters: its trace context and event
 * subscriptions live inside it, so a second client would not see a context set on the first.
 * Values known at boot are passed in directly, so a page can read them without asking.
 */
import type { PageEndpoint } from '../platform/page-endpoint.ts'
import { type BootArgs, parseBootArgs } from '../shared/ipc/boot-args.ts'
import { createIpcClient, type IpcClient } from './client.ts'
import { alignPageClock } from './clock.ts'
import { createJarn } from './jarn.ts'
import { createJarnBrowserPage } from './jarn-browser-page.ts'
import { createJarnConnectors } from './jarn-connectors.ts'
import { createJarnDaily } from './jarn-daily.ts'
import { createJarnIsland } from './jarn-island.ts'
import { createJarnMemory } from './jarn-memory.ts'
import { createJarnModelTier } from './jarn-model-tier.ts'
import { createJarnOnboarding } from './jarn-onboarding.ts'
import { createJarnOverlay } from './jarn-overlay.ts'
import { createJarnPhone } from './jarn-phone.ts'
import { createJarnPrivacy } from './jarn-privacy.ts'
import { createJarnQuick } from './jarn-quick.ts'
import { createJarnSetup } from './jarn-setup.ts'
import { createJarnStage } from './jarn-stage.ts'
import { createJarnUpdate } from './jarn-update.ts'
import { createJarnWindows } from './jarn-windows.ts'
import { createJarnPip } from './task-view.ts'
import { followTheme } from './theme.ts'

/** Every page gets all of them and uses those that it needs. */
export function createBridgeObjects(
  client: IpcClient,
  page: PageEndpoint,
  sentryEnabled: boolean,
  {
    sttStreamUrl = '',
    voiceCallsUrl = '',
    setup,
  }: Partial<Pick<BootArgs, 'sttStreamUrl' | 'voiceCallsUrl' | 'setup'>> = {},
) {
  // The keys are the names that pages see, so renaming one breaks the pages that use it.
  // `jarnSpeech` and `jarnSentry` hold plain boot values and don't follow later changes.
  return {
    jarn: createJarn(client, page.systemName),
    jarnIsland: createJarnIsland(client),
    jarnOnboarding: createJarnOnboarding(client),
    jarnSetup: createJarnSetup(client, setup),
    jarnStage: createJarnStage(client),
    jarnPhone: createJarnPhone(client),
    jarnPrivacy: createJarnPrivacy(client),
    jarnQuick: createJarnQuick(client),
    jarnConnectors: createJarnConnectors(client),
    jarnDaily: createJarnDaily(client),
    jarnMemory: createJarnMemory(client),
    jarnBrowserPage: createJarnBrowserPage(client),
    jarnModelTier: createJarnModelTier(client),
    jarnUpdate: createJarnUpdate(client),
    jarnWindows: createJarnWindows(client),
    jarnOverlay: createJarnOverlay(client),
    jarnPip: createJarnPip(client),
    jarnSpeech: { sttStreamUrl, voiceCallsUrl },
    jarnSentry: { enabled: sentryEnabled },
  }
}

/**
 * Derived from the function, so an object added there is typed here without a second list.
 */
export type BridgeObjects = ReturnType<typeof createBridgeObjects>

/** Exposes the bridge objects before any of the page's scripts run. */
export function installBridge(page: PageEndpoint): void {
  const boot = parseBootArgs(page.bootArguments)
  const client = createIpcClient(page)
  // Gets the boot theme so that a page has one before the main process has answered.
  followTheme(client, boot.theme)
  // A missing flag counts as off, because only a literal true enables it. Boot values that are
  // absent fall back to the defaults of `createBridgeObjects`.
  const objects = createBridgeObjects(client, page, boot.sentryEnabled === true, boot)
  for (const [name, api] of Object.entries(objects)) page.expose(name, api)
  page.fixZoom()
  alignPageClock(client)
}
