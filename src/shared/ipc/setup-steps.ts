import type { SetupAnswer, SetupQuestion, SetupRunView } from '../coding/setup-steps.ts'
import './ipc.ts'

declare module './ipc.ts' {
  interface BackgroundOps {
    /** The user's reply to a question. `claimed` is false when the reply is about something else. */
    'jarn:setupSteps:answer': (id: string, reply: string) => SetupAnswer
    /** The island shows the question. */
    'jarn:setupSteps:presented': (id: string) => { visible: boolean }
    /** The island has taken the question down unanswered. */
    'jarn:setupSteps:dismissed': (id: string) => void
    /** The checklist of the steps that run, or null. */
    'jarn:setupSteps:run': () => SetupRunView | null
  }
  interface BackgroundEvents {
    'jarn:setupSteps:question': (question: SetupQuestion) => void
    /** After every change. Null takes the checklist down. */
    'jarn:setupSteps:runChanged': (run: SetupRunView | null) => void
  }
}
