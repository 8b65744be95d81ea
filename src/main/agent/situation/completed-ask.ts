import type { LoopRequest } from '../../../shared/loop/request.ts'
import type { Situation, ThreadEntry } from '../../../shared/loop/situation.ts'

const FOLLOWED_MAX = 3

/** The ask that this one completes by its reply to a question. */
export const completedAsk = ({ ask, thread = [] }: Situation): ThreadEntry | undefined =>
  thread.find(({ ask_id, status }) => ask_id === ask.follows && status === 'needs_user')

/** The words of an ask after those of the asks that it follows, because "at three" alone doesn't tell what is wanted. */
export function wordsWithFollowed(
  { said, follows }: Pick<LoopRequest, 'said' | 'follows'>,
  thread: readonly ThreadEntry[],
): string {
  const words = [said]
  for (let id = follows; id && words.length <= FOLLOWED_MAX; ) {
    const followed = thread.find(({ ask_id }) => ask_id === id)
    if (followed) words.unshift(followed.said)
    id = followed?.follows
  }
  return words.join('\n')
}
