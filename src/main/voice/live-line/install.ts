/*
 * Connects the minting of client secrets to the running app. It supplies the account, device,
 * settings and speech facts a mint needs, answers the character page's requests for secrets, and
 * tells the spare pool when to prepare, renew or discard. The handlers and listeners are set up at
 * start, while the account listener is registered at once.
 */
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { MIC_KINDS, type MicKind } from '../../../shared/ipc/voice.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { Account } from '../../account/install.ts'
import type { Backend } from '../../backend/install.ts'
import type { DesktopConfig } from '../../config/configuration.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Storage } from '../../storage/install.ts'
import { getDeviceId } from '../../telemetry/analytics/device-id.ts'
import type { VoiceSlot } from '../hold/voice-slot.ts'
import { createClientSecrets } from './client-secrets.ts'

/** By then the stored session is loaded. */
const LAUNCH_PREWARM_DELAY_MS = 4000

interface LiveLineDeps {
  platform: Platform
  lifecycle: Lifecycle
  config: DesktopConfig
  releaseLocked: boolean
  storage: Storage
  account: Account
  backend: Backend
  voiceSlot: VoiceSlot
  speech: { voiceVocabulary(): readonly string[]; onNewTerms(listener: () => void): unknown }
  voice: { onHoldChange(listener: () => void): unknown }
}

/** The main process's part of the live voice line: the character page asks it for client secrets. */
export function installLiveLine(deps: LiveLineDeps) {
  const { platform, lifecycle, config, releaseLocked, storage, account, backend, voiceSlot, speech } = deps
  const { application, messages, os } = platform
  // Stays 'unknown' until the page reports its microphone.
  let micKind: MicKind = 'unknown'

  const secrets = createClientSecrets({
    env: process.env,
    releaseLocked,
    packaged: application.packaged,
    realtimeUrl: config.realtimeUrl,
    access: backend.access,
    voiceSlot,
    // A function rather than a fixed object, so a caller gets the vocabulary and microphone kind
    // as they are at that moment.
    lineFacts: () => ({ platform: os.name, vocabulary: speech.voiceVocabulary(), micKind }),
    getAuthUserId: async () => (await account.auth.getCurrentSession())?.user?.id,
    getDeviceId: () => getDeviceId(storage.sealed),
    // Being async turns a throw from the settings into a rejection, which the mint answers with
    // its default style.
    getVoiceStyle: async () => storage.settings.get('voiceStyle'),
  })

  lifecycle.onStart('live line', () => {
    const ipc = createDomainIpcShim(messages, IPC_DOMAIN.voice)
    const fromCharacter = { callers: ['character'] } as const
    ipc.handle('jarn:realtime:token', fromCharacter, (_event, options) => {
      // Anything but a literal true counts as false, so a request without options asks for a
      // hands-free line and competes for the voice slot.
      const { pttMode, forceFresh } = asObject(options) ?? {}
      return secrets.mintRealtimeClientSecret({
        pttMode: pttMode === true,
        forceFresh: forceFresh === true,
      })
    })
    ipc.handle('jarn:realtime:end', fromCharacter, secrets.endHandsFreeLine)
    ipc.handle('jarn:realtime:micKind', fromCharacter, (_event, kind) => {
      // A kind that is not in the list resets the value to 'unknown' instead of keeping the
      // previous one.
      micKind = MIC_KINDS.find((known) => known === kind) ?? 'unknown'
    })
    secrets.warmTokenEdge('launch')
    setTimeout(() => secrets.prewarmRealtimeOnActivation('launch'), LAUNCH_PREWARM_DELAY_MS).unref()
    // A spare was minted with the vocabulary of its time and would not know the new names.
    speech.onNewTerms(() => secrets.renewSpares('the user has new names'))
    // Safe to call on each change: the pool ignores it while a lasting spare exists or within 20 s
    // of the last activation.
    deps.voice.onHoldChange(() => void secrets.prewarmRealtimeOnActivation('push-to-talk'))
  })

  // Spares belong to the account that was signed in when they were minted. A pre-warm still on its
  // way is dropped as well.
  lifecycle.onAccountChange('live line', secrets.invalidateRealtimeTokenCache)
}
