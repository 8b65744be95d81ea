import { getDeviceId } from '../analytics/device-id.ts'
import type { Jarn } from '../jarn.ts'
import { createEdgeAccess, setClientAppVersion } from './call-frame.ts'
import type { EdgeCallSpec } from './calls.ts'
import { installDeviceAttribution, installMainFetchDeviceAttribution } from './device-header.ts'
import { createEdgeJsonClient } from './function-client.ts'
import { registerAnswerIpc, registerRouteIpc } from './page-calls.ts'
import { registerEdgeProxyIpc } from './page-proxy.ts'

const ANSWER_SPEC: EdgeCallSpec = { fn: 'desktop-answer', timeoutMs: 60_000, maxReplyBytes: 4_000_000 }

/** Lets pages call the backend; they never hold the user's token. */
export function installBackend(jarn: Jarn): void {
  const { platform, config, store, account } = jarn
  const { messages, network, application } = platform
  setClientAppVersion(application.version)
  let deviceId = ''
  void getDeviceId(store).then((id) => {
    deviceId = id
  })
  installDeviceAttribution(network, config.supabaseUrl, () => deviceId)
  installMainFetchDeviceAttribution(config.supabaseUrl, () => deviceId)

  const access = createEdgeAccess(config, account.auth)
  registerRouteIpc(messages.handle, access)
  registerAnswerIpc(messages.handle, {
    ...access,
    answers: createEdgeJsonClient(access, ANSWER_SPEC),
    takeStagingGrant: () => false,
  })
  registerEdgeProxyIpc(messages.handle, {
    ...access,
    voiceSlot: jarn.ptt.voiceSlot,
    locale: () => Intl.DateTimeFormat().resolvedOptions().locale,
    getDeviceId: () => getDeviceId(store),
  })
}
