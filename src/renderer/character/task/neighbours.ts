// What a task needs of the page's other areas. `window/app.ts` hands them in.

import type { SpeechTag } from '../../../shared/speech/speech-tag.ts'

type Jarn = Window['jarn']

export type ControllerBridge = Pick<Jarn, 'islandShow' | 'islandUpdate' | 'endGuide' | 'frontmostApp'> & {
  loop: Pick<Jarn['loop'], 'run' | 'stop' | 'hold' | 'confirm' | 'onEvent'>
  route: Pick<Jarn['route'], 'call' | 'abort'>
}

/**
 * TaskVoice decides whether a line may be said before it calls either speaker. It ignores what
 * they return, hence `unknown`. `speechContractOn` decides whether an untagged line gets a default
 * tag.
 */
export interface SpeechOutput {
  speak(line: string, voiceStyle: string | undefined, tag: SpeechTag | undefined): unknown
  speakLoopLine(line: string, options: { ack: boolean; ask?: string }): unknown
  voiceSpeaking(): boolean
  stopVoice(): void
  speechContractOn(): boolean
  taskNarrationEnabled(): boolean
  setTaskNarration(on: boolean): void
  retireVoiceGoalOnStop(): void
}

export interface ScreenTimeline {
  markScreenTimelineTask(kind: 'start' | 'end', taskId: string): void
}
