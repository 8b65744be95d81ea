import { oneLine } from '../../util/one-line.ts'
import { trimEndChars } from '../../util/trim-chars.ts'
import { capitalised } from '../../util/words.ts'
import { backgroundTaskJobName } from './check-in.ts'

/** A longer goal is a brief for the worker, which nobody wants to hear. */
const MAX_GOAL_CHARS = 120

/** Says that work has started. Both texts may be empty. */
export function backgroundAckLine(projectName: string, goal: string): string {
  const said = trimEndChars(oneLine(goal), ' .!?')
  const work = said.length > MAX_GOAL_CHARS ? backgroundTaskJobName({ goal }) : capitalised(said)
  return [
    `On it in the background${projectName && ` for ${projectName}`}.`,
    work && `${work}.`,
    "I'll tell you when it's done.",
  ]
    .filter(Boolean)
    .join(' ')
}

/** Says that an ask was added to a task that already runs. */
export const backgroundJoinLine = (projectName: string): string =>
  `I'm already on that${projectName && ` in ${projectName}`}, and added what you just said.`
