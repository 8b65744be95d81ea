import type { AppWindow } from '../platform/windows.ts'
import type { PttHealth } from '../shared/ptt-notice.ts'

/**
 * What the areas that aren't built yet answer: one honest neutral answer an operation. Whoever builds an area
 * deletes its lines here and adds its field to `Jarn`.
 */
export const notYet = {
  /** Push-to-talk. */
  ptt: {
    stopPttMonitor() {},
    stopPttScouts() {},
    pttHeld: () => false,
    getPttHealth: (): PttHealth => ({ alive: false, reason: 'starting' }),
    pttMonitorAlive: () => false,
    fnEverObserved: () => false,
    shouldReportDeadShortcut: () => false,
    /** Nobody else speaks or listens, so playback always gets the voice. */
    voiceSlot: {
      currentVoiceSlot: () => ({ owner: 'free', slotGenId: 0 }),
      acquireVoiceSlot: () => ({ granted: true, slotGenId: 0 }),
      releaseVoiceSlot() {},
      isVoiceSlotChunkValid: () => true,
    },
    triggers: {
      getPttTrigger: () => 'fn',
      getArmedTrigger: () => undefined,
      labelOf: (trigger: string) => trigger,
      tokenOf: (trigger: string) => trigger,
      defaultTrigger: 'fn',
    },
  },
  /** Rings, pointers and everything else that is drawn over the screen. */
  overlay: {
    destroyAllOverlayWindows() {},
    getOverlayWindow: (): AppWindow | null => null,
    ensureOverlayWindow: (): AppWindow | null => null,
    createPickOverlayWindow(): AppWindow {
      throw new Error('There are no overlays yet')
    },
    destroyExtraOverlay(window: AppWindow) {
      window.destroy()
    },
    stopRingTracker() {},
    hlClear() {},
    hideSettingsPointer() {},
    setCoachRingActive() {},
    stopSnow: () => false,
  },
  audio: { invalidateOutput() {} },
  /** Pictures of the screen and what they must not show. */
  perception: {
    isSensitiveApp: () => true,
    isPrivateWindow: () => true,
    captureWindow: async () => null,
    frontReady: () => false,
    startWarmUp: () => false,
    startScreenPrefetch() {},
  },
  loop: { prewarmLoop() {} },
  connectors: { warmConnectors: async () => {} },
  /** What the character will do beside standing there. */
  character: {
    ensureCharacterFollow() {},
    setOutlineCompanionPosition() {},
    exitTextInputMode() {},
    setCharacterEngaged() {},
    isTaskRecentlyActive: () => false,
  },
  /** The first-run setup. Without it, nobody waits to be taken through it. */
  setup: {
    state: () => ({ active: false, stage: 0, stageName: 'intro' as const }),
    isLiveSetupReplay: () => false,
    getStageWindow: (): AppWindow | null => null,
    isOnboardingOpen: () => false,
    onboardingDone: async () => true,
    openOnboardingWindow() {},
    onboardingFailureCount: () => 0,
    runFirstRun: async () => ({ kind: 'none' as const }),
    openStage() {},
    setStageCharacterGetter() {},
    markStageQuitting() {},
    bringSetupFront() {},
  },
  tasks: {
    killTaskProcesses() {},
    isDeskDisplayId: () => false,
    /** What the user develops at the moment. */
    getActiveWorkContext: async () => ({ terminals: [] }),
    backgroundMutationEnabled: () => false,
    taskRunning: () => false,
    backgroundBusy: () => false,
  },
  /** What is known of each application beforehand. */
  appKnowledge: {
    appVersion: async () => '',
    cachedAppVersion: () => '',
    packControls: () => [],
  },
  daily: {
    stopDailyClipboardHistory() {},
    clearDailyClipboardHistory() {},
  },
  /** Improves prompts for coding tools. */
  enhance: {
    runEnhance: async () => ({ success: false }),
  },
  /** Answers that a developer has prepared. */
  stagedAnswers: { takeStagingGrant: () => false },
  roadmap: { raiseRoadmapAuthGeneration() {} },
  speech: { setRealtimeVocabulary() {} },
  memory: { memoryAccountChanged: async () => {} },
}

export type NotYet = typeof notYet
