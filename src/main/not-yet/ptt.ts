/*
 * Answers push-to-talk queries as if no key is held and the monitor is still starting, while a
 * request for the voice slot is granted.
 */
import type { PttHealth } from '../../shared/voice/ptt-notice.ts'

/** Push-to-talk. */
export const ptt = {
  pttHeld: () => false,
  getPttHealth: (): PttHealth => ({ alive: false, reason: 'starting' }),
  pttMonitorAlive: () => false,
  fnEverObserved: () => false,
  shouldReportDeadShortcut: () => false,
  /** Nothing else uses the voice slot yet, so playback always gets it. */
  voiceSlot: {
    currentVoiceSlot: () => ({ owner: 'free', slotGenId: 0 }),
    // Grants the same id 0 that `currentVoiceSlot` reports, so the two agree.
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
}
