import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { PttMode } from '../../shared/ipc/ptt.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { asPttTrigger, PTT_TRIGGER_LABEL, type PttTrigger } from '../../shared/voice/ptt-trigger.ts'
import { signedOutOwnsPress } from '../account/sign-in-prompt.ts'
import type { Apps } from '../desktop/apps/install.ts'
import type { Helper } from '../desktop/helper/install.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { USER_PAGES } from '../ipc/own-pages.ts'
import { isAway } from '../lifecycle/poll.ts'
import type { PermissionServices } from '../permissions/permissions.ts'
import type { Storage } from '../storage/install.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import { createPttHold, type PttHold } from './hold/hold.ts'
import { createOnboardingCapture } from './hold/onboarding-capture.ts'
import { createPresses } from './hold/presses.ts'
import { handleTap } from './hold/tap.ts'
import type { VoiceSlot } from './hold/voice-slot.ts'
import { shouldReportDeadShortcut } from './key-monitor/health.ts'
import { createKeyMonitor, type KeyMonitor } from './key-monitor/monitor.ts'
import { createScouts } from './key-monitor/scouts.ts'
import { defaultPttTriggerFor, pttTriggerForPlatform, readKeyboards } from './key-monitor/triggers.ts'
import { createReportOnce } from './report-once.ts'

const fromUser = { callers: USER_PAGES }

const TRIGGER_KEY = 'pttTrigger'

export interface PushToTalkDeps {
  platform: Platform
  storage: Storage
  surfaces: Surfaces
  helper: Helper
  apps: Apps
  permissions: PermissionServices
  voiceSlot: VoiceSlot
  setup: {
    state(): { active: boolean }
    getStageWindow(): AppWindow | null
    /** After the setup, the character waits beside the notch for the first press. */
    leaveNotchSeat(): void
  }
  redrawTray(): void
  /** Opens the island with the keyboard in its field. */
  openNotch(): void
}

/** Connects the key monitor, the hold and the pages. */
export function createPushToTalk(deps: PushToTalkDeps) {
  const { platform, surfaces, helper, permissions, voiceSlot, setup } = deps
  const { application, messages, os, power } = platform
  const { getCharacterWindow, liveCharacter } = surfaces
  const { settings } = deps.storage
  const { getFrontmostAppInfo } = deps.apps
  const { onboarding, ptt } = IPC_DOMAIN
  const reportOnce = createReportOnce()
  const stopHelperMic = (reason: string) => monitor.stopHelperMic(reason)
  const capture = createOnboardingCapture({ getCharacterWindow, getStageWindow: setup.getStageWindow })
  const scouts = createScouts({ os, helper })
  /** The armed trigger that the tray's menu names. */
  let trayTrigger: PttTrigger | undefined

  /** Returns true when the microphone is refused, and a card says so. Nothing could be heard in such a hold. */
  function asksForMicrophone(): boolean {
    // The press ends a visit to System Settings, during which no card is shown.
    permissions.resumePermissionCardAfterSettings()
    return permissions.getPermissionState().microphone === 'denied' && permissions.surfaceMicPermissionCard()
  }

  /** Returns true when the press opened a card instead. Otherwise macOS may now ask for the microphone. */
  function takesPress(gesture: string): boolean {
    setup.leaveNotchSeat()
    if (signedOutOwnsPress(setup.state().active)) {
      console.log('[jarn-desktop] ptt: signed out; the press opens the sign-in card, no turn')
      surfaces.showNotchSignIn()
      return true
    }
    if (asksForMicrophone()) return true
    void permissions.askMicOnUserGesture(gesture)
    return false
  }

  /** On a Mac the helper can't tell whether it may record, and an attempt could raise the system's prompt. */
  const helperMicAllowed = () =>
    process.env.JARN_PTT_HELPER_MIC !== '0' &&
    (os.name !== 'darwin' || platform.permissions.mediaStatus('microphone') === 'granted')

  const hold: PttHold = createPttHold({
    voiceSlot,
    getCharacterWindow,
    showIsland: surfaces.showIsland,
    updateIsland: surfaces.updateIsland,
    monitorStatus: () => ({ alive: monitor.isPttMonitorAlive(), parked: monitor.isParked() }),
    restartMonitor: (why) => monitor.restartMonitorAfterWake(why),
    stopHelperMic,
    reportOnce,
  })
  const presses = createPresses({
    hold,
    capturing: capture.capturing,
    onCapturedHold: capture.onCapturedHold,
    onConfirmedDown: () => takesPress('push-to-talk press'),
    onTap: () =>
      runSteps('a tap of the keys', () =>
        handleTap({
          settings,
          armedTrigger: monitor.getArmedTrigger,
          getFrontmostAppInfo,
          liveCharacter,
          notice: postIslandNotice,
          island: surfaces,
          openNotch: deps.openNotch,
        }),
      ),
    stopHelperMic,
  })
  const monitor: KeyMonitor = createKeyMonitor({
    os,
    helper,
    presses,
    getCharacterWindow,
    helperMicAllowed,
    onMods: capture.onMods,
    onChange(health) {
      hold.noteMonitorStatus()
      emitDomainEvent(surfaces.getIslandWindow(), ptt, 'ptt:health', health)
      if (monitor.getArmedTrigger() === trayTrigger) return
      trayTrigger = monitor.getArmedTrigger()
      deps.redrawTray()
    },
    recheckGrants() {
      // Each check starts a process, and only the user can grant a permission.
      if (!isAway(power)) runSteps('re-checking the grants', () => permissions.refreshPermissionState(true))
    },
    setupRunning: () => setup.state().active,
    notice: postIslandNotice,
    reportOnce,
  })

  hold.onHoldChange(({ action }) => {
    if (action !== 'start') monitor.rearmForMicrophone()
  })

  function setTrigger(trigger: PttTrigger): void {
    settings.set(TRIGGER_KEY, trigger)
    if (trigger === monitor.getPttTrigger()) return
    monitor.rearmForTrigger(trigger)
    scouts.followTrigger(trigger)
  }

  function registerOps(): void {
    registerDomainOp(messages, ptt, 'jarn:ptt:health', fromUser, monitor.getPttHealth)
    registerDomainOp(messages, ptt, 'jarn:ptt:pillToggle', fromUser, (_event, mode) => {
      if (!hold.source()) {
        if (asksForMicrophone()) return hold.status()
        void permissions.askMicOnUserGesture('click to talk')
      }
      return hold.handlePillTogglePtt(mode === 'guide' ? 'guide' : 'act')
    })
    registerDomainOp(messages, ptt, 'jarn:shortcut:set', fromUser, (_event, value) => {
      const trigger = pttTriggerForPlatform(asPttTrigger(value), os.name)
      if (trigger === value) setTrigger(trigger)
      return { ok: trigger === value, trigger: monitor.getPttTrigger() }
    })
    registerDomainOp(messages, onboarding, 'jarn:onboarding:pttCapture', fromUser, ({ sender }, on) =>
      capture.setCapture(on === true ? sender : undefined),
    )
    registerDomainOp(messages, onboarding, 'jarn:onboarding:pttScouts', fromUser, ({ sender }, on) => {
      if (on !== true) return scouts.stopPttScouts()
      sender.on('destroyed', scouts.stopPttScouts)
      scouts.syncPttScouts(
        (event) => emitDomainEvent(sender, onboarding, 'onboarding:pttScout', event),
        monitor.getPttTrigger(),
      )
    })
  }

  function watchSystem(): void {
    power.on('suspend', monitor.onSuspend)
    power.on('resume', () => monitor.onWake('wake'))
    power.on('unlock-screen', () => monitor.onWake('unlock-screen'))
    permissions.onPermissionChange((grant, value) => {
      if (value === 'granted' && grant === 'ax') monitor.unpark('Accessibility was granted')
      if (value === 'granted' && grant === 'input') monitor.unpark('Input Monitoring was granted')
    })
    application.on('window-created', (window) =>
      window.on('focus', () => {
        if (window === setup.getStageWindow()) presses.releaseOpenPttHold('a setup window took focus')
      }),
    )
  }

  async function chooseFirstTrigger(): Promise<void> {
    const keyboards = await readKeyboards(os)
    // The next start reads them again.
    if (keyboards && !settings.has(TRIGGER_KEY)) setTrigger(defaultPttTriggerFor(keyboards, os.name))
  }

  const defaultTrigger = defaultPttTriggerFor([], os.name)
  return {
    start(): void {
      registerOps()
      watchSystem()
      const saved = asPttTrigger(settings.get(TRIGGER_KEY))
      monitor.startPttMonitor(saved)
      if (!saved) runSteps('choosing the push-to-talk keys', chooseFirstTrigger)
    },
    stop(): void {
      monitor.stopPttMonitor()
      scouts.stopPttScouts()
    },

    pttHeld: presses.inProgress,
    /** Acts as if the key monitor had reported the keys. */
    debugEmitPttEdge: (phase: 'down' | 'up' | 'cancel', mode: PttMode) =>
      phase === 'down' ? presses.down(mode) : presses[phase](),
    onHoldChange: hold.onHoldChange,
    settlePillOrActivePttHold: hold.settlePillOrActivePttHold,
    flashOnboardingVoice: hold.flashOnboardingVoice,
    getPttHealth: monitor.getPttHealth,
    pttMonitorAlive: monitor.isPttMonitorAlive,
    fnEverObserved: monitor.fnEverObserved,
    shouldReportDeadShortcut,
    triggers: {
      defaultTrigger,
      getPttTrigger: monitor.getPttTrigger,
      getArmedTrigger: monitor.getArmedTrigger,
      labelOf: (trigger: string) => PTT_TRIGGER_LABEL[asPttTrigger(trigger) ?? defaultTrigger],
      tokenOf: (trigger: string) => trigger.replace('-', '_'),
    },
  }
}
