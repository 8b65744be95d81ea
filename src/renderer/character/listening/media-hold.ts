import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'

interface MediaHoldDeps {
  jarn: Pick<Window['jarn'], 'mediaPauseForVoice' | 'mediaHoldForAnswer' | 'mediaResumeAfterVoice'>
  voiceOpen(): boolean
  /** A hands-free conversation goes on, in which the user speaks again after each answer. */
  inConversation(): boolean
}

/** Keeps the user's media paused for as long as the voice is being taken. */
export function createMediaHold({ jarn, voiceOpen, inConversation }: MediaHoldDeps) {
  function hold(): Promise<unknown> {
    if (voiceOpen()) return jarn.mediaPauseForVoice()
    return inConversation() ? jarn.mediaHoldForAnswer() : jarn.mediaResumeAfterVoice()
  }
  return {
    syncMediaHold: () => withoutWaiting(hold),
    dispose: () => withoutWaiting(() => jarn.mediaResumeAfterVoice(true)),
  }
}
