// What the controller needs of the page's other areas. `window/create-controller.ts` hands them in.

import type { GuideEvent } from '../../../shared/loop/events.ts'
import type { SpeechTag } from '../../../shared/speech/speech-tag.ts'

type Jarn = Window['jarn']

export type ControllerBridge = Pick<Jarn, 'islandShow' | 'islandUpdate' | 'endGuide' | 'frontmostApp'> & {
  loop: Pick<Jarn['loop'], 'run' | 'stop' | 'confirm' | 'onEvent'>
}

export interface SpeechOutput {
  speak(line: string, voiceStyle: string | undefined, tag: SpeechTag | undefined): unknown
  speakLoopLine(line: string, options: { ack: boolean; ask?: string }): unknown
  voiceSpeaking(): boolean
  stopVoice(): void
  speechContractOn(): boolean
  taskNarrationEnabled(): boolean
  setTaskNarration(on: boolean): void
  retireVoiceGoalOnStop(): void
  normalizeSpeechKey?(line: string): string
  isShortAckPhrase?(line: string): boolean
}

/** Walkthroughs, tours and drawn explanations. */
export interface Coach {
  /** Runs the guide of a finished loop ask and ends the task itself. Returns false when it cannot start. */
  startGuide(guide: GuideEvent): boolean
  /** Offers a steer to the live walkthrough. Returns false when none is live. */
  takeSteer(text: string, mode: 'voice' | 'typed'): boolean
  /** Moves on from a step that waits for the user. Returns false when none waits. */
  resolveStepNext(): boolean
  /** Returns true when a drawing is still speaking; it then calls `end` when it is done. */
  holdSessionEndForExplanation(end: () => void): boolean
}

export interface ScreenTimeline {
  markScreenTimelineTask(kind: 'start' | 'end', taskId: string): void
}
