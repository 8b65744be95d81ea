import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { Account } from '../account/install.ts'
import { createSignedOutGate } from '../account/sign-in-prompt.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { TASK_PAGES, USER_PAGES } from '../ipc/own-pages.ts'
import { handlePlainChannel } from '../ipc/plain-channels.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Storage } from '../storage/install.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { createEdgeAccess, type EdgeClientDeps, setClientAppVersion } from './call-frame.ts'
import { createComputerConfigCache } from './computer-config.ts'
import { createComputerTurnClient } from './computer-turns.ts'
import { installDeviceAttribution, installMainFetchDeviceAttribution } from './device-header.ts'
import { createFrameStore } from './frame-store.ts'
import { forgetModelTier, setModelTier } from './model-tier.ts'
import { registerAnswerIpc, registerRouteIpc } from './page-calls.ts'
import type { HandleChannel } from './page-channel.ts'
import { registerEdgeProxyIpc } from './page-proxy.ts'
import type { VoiceSlot } from './page-speech.ts'

interface BackendDeps {
  platform: Platform
  lifecycle: Lifecycle
  config: DesktopConfig
  storage: Storage
  account: Account
  voiceSlot: VoiceSlot
  stagingGrants: Pick<Parameters<typeof registerAnswerIpc>[1], 'takeStagingGrant'>
}

export type Backend = ReturnType<typeof installBackend>

/** Calls to the backend as the signed-in user. Pages call through it and never hold the user's token. */
export function installBackend({
  platform,
  lifecycle,
  config,
  storage,
  account,
  voiceSlot,
  stagingGrants,
}: BackendDeps) {
  const { messages, network, application, os } = platform
  const access = createEdgeAccess(config, account.auth)
  const signedOutGate = createSignedOutGate({ open: account.openSignIn, log: console.log })
  /** For calls that the user asked for: opens the sign-in if the user is signed out. */
  const askAccess: EdgeClientDeps = {
    ...access,
    async getAccessToken() {
      const token = await access.getAccessToken()
      if (!token) signedOutGate('ask')
      return token
    },
  }

  const frameStore = createFrameStore()
  let computerConfig: ReturnType<typeof createComputerConfigCache> | undefined
  const turnClient = createComputerTurnClient({
    ...askAccess,
    frames: frameStore,
    initialEdgeCaps: () => computerConfig?.edgeCaps(),
  })

  lifecycle.onAccountChange('model tier', forgetModelTier)
  lifecycle.onStart('backend', () => {
    setClientAppVersion(application.version)
    let deviceId = ''
    getDeviceId(storage.sealed).then(
      (id) => {
        deviceId = id
      },
      (error) => console.warn('[jarn-desktop] backend calls go without a device id:', error),
    )
    installDeviceAttribution(network, config.supabaseUrl, () => deviceId)
    installMainFetchDeviceAttribution(config.supabaseUrl, () => deviceId)

    computerConfig = createComputerConfigCache({ ...access, store: storage.sealed })
    void computerConfig.refresh()

    registerDomainOp(
      messages,
      IPC_DOMAIN.settings,
      'jarn:modelTier:set',
      { callers: TASK_PAGES },
      (_event, tier) => setModelTier(tier),
    )
    const handle: HandleChannel = (channel, handler) =>
      handlePlainChannel(messages, channel, { callers: USER_PAGES }, handler)
    registerRouteIpc(handle, askAccess)
    registerAnswerIpc(handle, { ...askAccess, takeStagingGrant: stagingGrants.takeStagingGrant })
    registerEdgeProxyIpc(handle, {
      ...access,
      voiceSlot,
      languages: () => [...os.languages(), Intl.DateTimeFormat().resolvedOptions().locale],
      getDeviceId: () => getDeviceId(storage.sealed),
    })
  })
  return { access, askAccess, frameStore, turnClient }
}
