import { IPC_DOMAIN } from '../../shared/ipc.ts'
import type { Jarn } from '../jarn.ts'
import { setPrivacyGate } from '../storage/privacy-gate.ts'
import { registerDomainOp } from './domain-channels.ts'
import { keepInvokeHandlers } from './kept-handlers.ts'
import { registerAppIcons } from './registry-app-icon.ts'
import { registerFrontApp } from './registry-front-app.ts'

/** What answers pages on behalf of the whole application; the areas that are still to come add their lines here. */
export function installRegistry(jarn: Jarn): void {
  const { platform, apps, input } = jarn
  const { images, messages, os, power } = platform
  registerAppIcons({ messages, os, fileIcon: images.fileIcon })
  registerDomainOp(messages, IPC_DOMAIN.settings, 'jarn:privacy:set', (_event, patch) =>
    setPrivacyGate(Object(patch)),
  )
  // What follows, the agent's tools can also ask without a page.
  jarn.keptHandlers = keepInvokeHandlers(messages)
  registerFrontApp({ messages, power, apps, userInputIdle: input.userInputIdle })
}
