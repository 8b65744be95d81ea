import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'

interface MediaHoldDeps {
  jarn: Pick<Window['jarn'], 'mediaPauseForVoice' | 'mediaResumeAfterVoice'>
  voiceOpen(): boolean
}

/** Keeps the user's media paused for as long as the voice is being taken. */
export function createMediaHold({ jarn, voiceOpen }: MediaHoldDeps) {
  return {
    syncMediaHold: () =>
      withoutWaiting(() => (voiceOpen() ? jarn.mediaPauseForVoice() : jarn.mediaResumeAfterVoice())),
    dispose: () => withoutWaiting(() => jarn.mediaResumeAfterVoice(true)),
  }
}
