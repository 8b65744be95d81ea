import type { Situation, ThreadEntry } from '../../../shared/loop/situation.ts'

/** The ask that this one completes by its reply to a question. */
export const completedAsk = ({ ask, thread = [] }: Situation): ThreadEntry | undefined =>
  thread.find(({ ask_id, status }) => ask_id === ask.follows && status === 'needs_user')
