/*
 * Creates the Connections window's controls at once and returns them, but registers its message
 * handlers only when the lifecycle runs its start step. No actual window exists until one is asked
 * for.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { registerConnectionsWindowOps } from './ops.ts'
import { type ConnectionsWindowDeps, createConnectionsWindow } from './window.ts'

interface ConnectionsWindowInstallDeps {
  platform: Platform
  lifecycle: Lifecycle
  surfaces: Omit<ConnectionsWindowDeps, 'platform'>
}

export function installConnectionsWindow({ platform, lifecycle, surfaces }: ConnectionsWindowInstallDeps) {
  const window = createConnectionsWindow({ ...surfaces, platform })
  lifecycle.onStart('connections-window', () => registerConnectionsWindowOps(platform.messages, window))
  return window
}
