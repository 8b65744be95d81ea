import type { SpeechTag } from '../../../shared/speech/speech-tag.ts'

/** What a speaker is told about a line. */
export interface LineOptions {
  /** The line comes from the agent loop. */
  loopLine?: boolean
  /** The line is the loop's acknowledgement. */
  loopAck?: boolean
  /** The voice may retell the line in its own words. */
  conversational?: boolean
  /** The ask that the line answers. */
  ask?: string
  readInFull?: boolean
  /** The task cannot go on without the user, so the line must not be dropped as a caption. */
  needsThePerson?: boolean
}

export function spokenLineOptions(tag: SpeechTag | undefined): LineOptions | undefined {
  return tag?.taskState === 'needs-help' || tag?.taskState === 'failed' ? { needsThePerson: true } : undefined
}
