import type { Jarn } from '../jarn.ts'
import { registerAppIcons } from './registry-app-icon.ts'
import { registerFrontApp } from './registry-front-app.ts'

/** What answers pages on behalf of the whole application; the areas that are still to come add their lines here. */
export function installRegistry(jarn: Jarn): void {
  const { platform, apps, input } = jarn
  const { images, messages, os, power } = platform
  registerAppIcons({ messages, os, fileIcon: images.fileIcon })
  registerFrontApp({ messages, power, apps, userInputIdle: input.userInputIdle })
}
