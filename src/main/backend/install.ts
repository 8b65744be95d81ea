import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { createSignedOutGate } from '../account/sign-in-prompt.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import type { Jarn } from '../jarn.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { createEdgeAccess, type EdgeClientDeps, setClientAppVersion } from './call-frame.ts'
import { installDeviceAttribution, installMainFetchDeviceAttribution } from './device-header.ts'
import { setModelTier } from './model-tier.ts'
import { registerAnswerIpc, registerRouteIpc } from './page-calls.ts'
import { registerEdgeProxyIpc } from './page-proxy.ts'

/** Lets pages call the backend; they never hold the user's token. */
export function installBackend(jarn: Jarn): void {
  const { platform, config, store, account } = jarn
  const { messages, network, application } = platform
  setClientAppVersion(application.version)
  let deviceId = ''
  getDeviceId(store).then(
    (id) => {
      deviceId = id
    },
    (error) => console.warn('[jarn-desktop] backend calls go without a device id:', error),
  )
  installDeviceAttribution(network, config.supabaseUrl, () => deviceId)
  installMainFetchDeviceAttribution(config.supabaseUrl, () => deviceId)

  const access = createEdgeAccess(config, account.auth)
  const signedOutGate = createSignedOutGate({ open: account.openSignIn, log: console.log })
  /** For what the user asks: whoever is signed out is led to the sign-in. */
  const askAccess: EdgeClientDeps = {
    ...access,
    async getAccessToken() {
      const token = await access.getAccessToken()
      if (!token) signedOutGate('ask')
      return token
    },
  }
  registerDomainOp(messages, IPC_DOMAIN.settings, 'jarn:modelTier:set', (_event, tier) => setModelTier(tier))
  registerRouteIpc(messages.handle, askAccess)
  registerAnswerIpc(messages.handle, { ...askAccess, ...jarn.stagedAnswers })
  registerEdgeProxyIpc(messages.handle, {
    ...access,
    voiceSlot: jarn.ptt.voiceSlot,
    locale: () => Intl.DateTimeFormat().resolvedOptions().locale,
    getDeviceId: () => getDeviceId(store),
  })
}
