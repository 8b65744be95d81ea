import type { CharacterState } from '../../../shared/island/character-state.ts'
import type { GuideState } from '../task/guide-state.ts'

export interface CharacterView extends Pick<GuideState, 'phase' | 'thinking' | 'active'> {
  recording?: boolean
  transcribing?: boolean
  /** The state of the live voice line. */
  voice?: string
  speaking?: boolean
  /** The finished state has been shown long enough. */
  settled?: boolean
  finishedOk?: boolean
  /** What the hands are doing, as the main process reports it. */
  activity?: 'typing' | 'navigating' | 'reading' | 'prompting'
}

export function characterState(view: CharacterView): CharacterState {
  const { voice, phase, finishedOk } = view
  if (view.recording || voice === 'listening') return 'listening'
  if (view.transcribing) return 'thinking'
  if (phase === 'finished' && !view.settled && finishedOk !== undefined)
    return finishedOk ? 'celebrating' : 'waiting'
  if (view.activity) return view.activity
  if (view.speaking || voice === 'speaking') return 'speaking'
  if (phase === 'ask') return 'waiting'
  if (view.thinking || voice === 'prompting') return 'prompting'
  return view.active ? 'reading' : 'idle'
}
