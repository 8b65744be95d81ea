import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { InputPreparationDeps } from '../agent/host/input-ipc.ts'
import { registerClipboardWrite, registerInputPreparation } from '../agent/host/input-ipc.ts'
import { InputReadiness } from '../desktop/accessibility/input-readiness.ts'
import type { Apps } from '../desktop/apps/install.ts'
import { registerFrontApp } from '../desktop/focus/front-app-ipc.ts'
import { writeClipboardForUser } from '../desktop/input/user-copy.ts'
import type { Perception } from '../desktop/perception/install.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import type { KeptHandlers } from '../ipc/kept-handlers.ts'
import { keepInvokeHandlers } from '../ipc/kept-handlers.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { axControlAllowed, setPrivacyGate } from '../storage/privacy-gate.ts'

interface HandlersDeps {
  platform: Platform
  lifecycle: Lifecycle
  apps: Apps
  perception: Perception
  connectors: Pick<InputPreparationDeps, 'warmConnectors'>
  prewarmLoop(): void
}

/**
 * The handlers that belong to no single area. Returns the kept handlers: every handler that this start or a later
 * one registers can also be called from the main process, without a page.
 */
export function installHandlers(deps: HandlersDeps): KeptHandlers {
  const { platform, lifecycle, apps, perception, connectors, prewarmLoop } = deps
  const { clipboard, messages, power } = platform
  const readiness = new InputReadiness({
    allowed: axControlAllowed,
    frontReady: () => perception.live.front() !== null,
    start: perception.live.start,
    live: perception.live.isRunning,
  })
  let kept: KeptHandlers | undefined

  lifecycle.onStart('handlers', () => {
    registerDomainOp(
      messages,
      IPC_DOMAIN.settings,
      'jarn:privacy:set',
      { callers: TASK_PAGES },
      (_event, patch) => setPrivacyGate(Object(patch)),
    )
    registerInputPreparation({
      messages,
      startScreenPrefetch: perception.prefetch.start,
      warmConnectors: connectors.warmConnectors,
      prewarmLoop,
      prepareInput: async (intent) => readiness.prepare(intent),
    })
    registerClipboardWrite({
      messages,
      writeClipboardForUser: (text) => writeClipboardForUser(text, clipboard),
    })
    kept = keepInvokeHandlers(messages)
    registerFrontApp({
      messages,
      power,
      apps,
      userInputIdle: perception.userIdle,
    })
  })
  return {
    async call(channel, arg) {
      if (!kept) throw new Error(`no handler kept for ${channel}`)
      return kept.call(channel, arg)
    },
  }
}
