/*
 * Connects tracing, the boot snapshot and the theme to one platform; the snapshot and the theme
 * channel share a store.
 */
import type { Jarn } from '../jarn.ts'
import { sentryEnabled } from '../logging/error-reports.ts'
import { openKeyValueStore } from '../storage/key-value-store.ts'
import { installTraceIpc } from '../trace/ipc.ts'
import { configureBootSnapshot } from './boot-snapshot.ts'
import { rebindDomainChannels } from './domain-channels.ts'
import { readTheme, registerThemeIpc } from './theme.ts'

/** Tracing wraps the endpoint first, so that every handler registered later runs inside its ask. */
export function installChannels(jarn: Jarn): void {
  const { application, messages, windows } = jarn.platform
  const store = openKeyValueStore('jarn-desktop')
  installTraceIpc(messages)
  // Channels bound before the wrapping would otherwise keep bypassing it.
  rebindDomainChannels(messages)
  // The theme is passed as a function, so each snapshot reads it anew.
  configureBootSnapshot({ theme: () => readTheme(store), sentryEnabled, setup: jarn.setup.state })
  registerThemeIpc({ messages, store, application, windows })
}
