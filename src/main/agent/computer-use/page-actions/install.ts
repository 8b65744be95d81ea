import type { Platform } from '../../../../platform/platform.ts'
import { handlePlainChannel } from '../../../ipc/plain-channels.ts'
import type { Lifecycle } from '../../../lifecycle/lifecycle.ts'
import type { Surfaces } from '../../../surfaces/install.ts'
import { createTaskSurfaces } from '../../../surfaces/task-surfaces.ts'
import { createPageActions, type PageActionsDeps } from './page-actions.ts'

interface InstallDeps extends Omit<PageActionsDeps, 'os'> {
  platform: Platform
  lifecycle: Lifecycle
  surfaces: Surfaces
}

export function installPageActions({
  platform,
  lifecycle,
  surfaces,
  apps,
  input,
  guards,
}: InstallDeps): void {
  const { handleOpenApp, handleInputType, handleInputKey } = createPageActions({
    os: platform.os,
    apps,
    input,
    guards,
  })
  const { requireTaskSurface } = createTaskSurfaces(surfaces)
  const handlers = [
    ['jarn:openApp', handleOpenApp],
    ['jarn:input:type', handleInputType],
    ['jarn:input:key', handleInputKey],
  ] as const

  lifecycle.onStart('page actions', () => {
    for (const [channel, handle] of handlers) {
      handlePlainChannel(platform.messages, channel, (event, value) => {
        requireTaskSurface(event)
        return handle(value)
      })
    }
  })
}
