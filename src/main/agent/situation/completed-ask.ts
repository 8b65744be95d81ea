import type { LoopRequest } from '../../../shared/loop/request.ts'
import type { Situation, ThreadEntry } from '../../../shared/loop/situation.ts'

const FOLLOWED_MAX = 3

/** The ask that this one completes by its reply to a question. */
export const completedAsk = ({ ask, thread = [] }: Situation): ThreadEntry | undefined =>
  thread.find(({ ask_id, status }) => ask_id === ask.follows && status === 'needs_user')

/** The asks that a reply completes, the first one first. Each but the last was answered by the next. */
export function followedAsks(follows: string | undefined, thread: readonly ThreadEntry[]): ThreadEntry[] {
  const found: ThreadEntry[] = []
  for (let id = follows; id && found.length < FOLLOWED_MAX; ) {
    const followed = thread.find(({ ask_id }) => ask_id === id)
    if (followed) found.unshift(followed)
    id = followed?.follows
  }
  return found
}

/** The words of an ask after those of the asks that it follows, because "at three" alone doesn't tell what is wanted. */
export const wordsWithFollowed = (
  { said, follows }: Pick<LoopRequest, 'said' | 'follows'>,
  thread: readonly ThreadEntry[],
): string => [...followedAsks(follows, thread).map((entry) => entry.said), said].join('\n')
