import { configureBootSnapshot } from '../ipc/boot-snapshot.ts'
import { rebindDomainChannels } from '../ipc/domain-channels.ts'
import type { Jarn } from '../jarn.ts'
import { sentryEnabled } from '../logging/error-reports.ts'
import { openKeyValueStore } from '../storage/key-value-store.ts'
import { readTheme, registerThemeIpc } from '../surfaces/theme.ts'
import { installTraceIpc } from '../telemetry/trace/ipc.ts'

/** Tracing wraps the endpoint first, so that every handler registered later runs inside its ask. */
export function installChannels(jarn: Jarn): void {
  const { application, messages, windows } = jarn.platform
  const store = openKeyValueStore('jarn-desktop')
  installTraceIpc(messages)
  rebindDomainChannels(messages)
  configureBootSnapshot({ theme: () => readTheme(store), sentryEnabled, setup: jarn.setup.state })
  registerThemeIpc({ messages, store, application, windows })
}
