import type { Platform } from '../../platform/platform.ts'
import type { LiveSetupState } from '../../shared/ipc/boot-args.ts'
import { registerLocalChoices } from '../account/local-choices.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { isDevBuild } from '../config/development-build.ts'
import { configureBootSnapshot } from '../ipc/boot-snapshot.ts'
import { rebindDomainChannels } from '../ipc/domain-channels.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { sentryEnabled } from '../logging/error-reports.ts'
import type { Storage } from '../storage/install.ts'
import { registerDevBadgeIpc } from '../surfaces/dev-badge.ts'
import { readTheme, registerThemeIpc } from '../surfaces/theme.ts'
import { installTraceIpc } from '../telemetry/trace/ipc.ts'

interface ChannelsDeps {
  platform: Platform
  lifecycle: Lifecycle
  config: DesktopConfig
  storage: Storage
  setup: { state(): LiveSetupState }
}

export function installChannels({ platform, lifecycle, config, storage, setup }: ChannelsDeps): void {
  const { application, messages, windows } = platform
  const store = storage.settings
  // Not in the start: tracing must wrap the endpoint before any area registers a handler.
  installTraceIpc(messages)
  rebindDomainChannels(messages)
  configureBootSnapshot({
    theme: () => readTheme(store),
    sentryEnabled,
    setup: setup.state,
    sttStreamUrl: config.sttStreamUrl,
    voiceCallsUrl: `${config.realtimeUrl}/v1/realtime/calls`,
  })
  lifecycle.onStart('theme', () => registerThemeIpc({ messages, store, application, windows }))
  if (isDevBuild(platform))
    lifecycle.onStart('dev badge', () => registerDevBadgeIpc({ messages, store, windows }))
  lifecycle.onStart('local choices', () => registerLocalChoices({ messages, store, windows }))
}
