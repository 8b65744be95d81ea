import type { AnswerSection } from '../../../shared/answers/records.ts'
import type { CtoNote } from '../../../shared/island/records.ts'

export interface NextStepOffer {
  /** The ask that runs when the offer is accepted. */
  ask: string
  /** The question that is said and shown. */
  line: string
}

/** What the controller shows, as the character's page reads it. */
export interface GuideState {
  phase: 'idle' | 'thinking' | 'ask' | 'step' | 'finished'
  active: boolean
  thinking: boolean
  /** The coach step on show. */
  step?: { say: string }
  question?: { question: string; choices: string[] }
  teach?: {
    demoAsk: string
    title: string
    answer: string
    sections: AnswerSection[]
    silent: boolean
    readInFull?: true
    ctoNote?: CtoNote
  }
  /** `listed` has what the answer's card lists beside the text, a line for each. */
  finished?: { message: string; ok: boolean; listed?: string }
  nextStep?: NextStepOffer & { createdAt: number }
}

const NOTHING_ON_SHOW = { step: undefined, question: undefined, teach: undefined, finished: undefined }

export const IDLE: GuideState = { phase: 'idle', active: false, thinking: false, ...NOTHING_ON_SHOW }
export const THINKING: GuideState = { phase: 'thinking', active: true, thinking: true, ...NOTHING_ON_SHOW }

export const asking = (question: string, choices: string[]): GuideState => ({
  ...IDLE,
  phase: 'ask',
  active: true,
  question: { question, choices },
})

export const finished = (message: string, ok: boolean, listed?: string): GuideState => ({
  ...IDLE,
  phase: 'finished',
  finished: { message, ok, ...(listed && { listed }) },
})
