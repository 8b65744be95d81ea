/*
 * Connects the ways of starting a spoken turn, and the facts about audio devices, to the lifecycle
 * of the app. Push-to-talk and the reader of the facts are created at once, while the key monitor,
 * the device listeners and the knock handling begin in start callbacks. The caller gets back the
 * push-to-talk functions and a way to refresh the facts.
 */
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { asObject } from '../../shared/util/json.ts'
import type { Account } from '../account/install.ts'
import type { WorkspaceServices } from '../desktop/workspaces/install.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { USER_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import { createAudioInputFacts } from './devices/input-facts.ts'
import { installLidAudioGate } from './devices/lid-audio-gate.ts'
import { knockBusyReason } from './knock/gestures.ts'
import { registerKnockIpc } from './knock/knock-ipc.ts'
import { createPushToTalk, type PushToTalkDeps } from './push-to-talk.ts'

interface VoiceDeps extends PushToTalkDeps {
  lifecycle: Lifecycle
  account: Account
  workspaces: WorkspaceServices
}

/** What opens a spoken turn (the keys, the island's button, a knock), and the facts about the audio devices. */
export function installVoice(deps: VoiceDeps) {
  const { platform, lifecycle, storage, surfaces, helper, account, workspaces, setup } = deps
  const { messages, os, power, screen } = platform
  // `start` and `stop` are split off and left out of the returned object, so its users cannot run
  // them outside the lifecycle.
  const { start, stop, ...ptt } = createPushToTalk(deps)
  const { readAudioInputFacts, refreshAudioInputFacts } = createAudioInputFacts(os)

  lifecycle.onStart('ptt', start)
  lifecycle.onCleanUp('will-quit', 'ptt', stop)

  lifecycle.onStart('audio devices', () => {
    registerDomainOp(
      messages,
      IPC_DOMAIN.voice,
      'jarn:audio:inputFacts',
      { callers: USER_PAGES },
      (_event, options) => readAudioInputFacts({ fresh: asObject(options)?.fresh === true }),
    )
    // The promise is not awaited, so a slow look at the devices does not hold up the start.
    void readAudioInputFacts()
    // Closing or opening the lid either changes the displays or makes the machine sleep and wake.
    screen.on('displays-changed', refreshAudioInputFacts)
    power.on('resume', refreshAudioInputFacts)
    installLidAudioGate(platform)
  })

  lifecycle.onStart('knock', () => {
    const knock = registerKnockIpc({
      platform,
      helper,
      storage: storage.settings,
      getCharacterWindow: surfaces.getCharacterWindow,
      getIslandWindow: surfaces.getIslandWindow,
      showIsland: surfaces.showIsland,
      notice: postIslandNotice,
      // The session is looked up at each call, so a sign-in or sign-out after the start counts.
      isSignedIn: async () => (await account.auth.getCurrentSession()) !== null,
      listWorkspaces: workspaces.listWorkspaces,
      // Also read at each call, since an ask, the setup or the picker can begin and end at any
      // time while knocks are handled.
      busy: () =>
        knockBusyReason({
          guideBusy: surfaces.isGuideActive(),
          setupActive: setup.state().active,
          pickerOpen: workspaces.workspacePickerActive(),
        }),
    })
    // Registered in here because `knock` exists only once this callback has run.
    lifecycle.onCleanUp('before-quit', 'knock', () => knock.stop())
  })

  return { ...ptt, refreshAudioInputFacts }
}
