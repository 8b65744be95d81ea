import { candidatesOf, type InstantInputs } from './candidates.ts'
import { actOf, decideInstantDestination, rank } from './destination.ts'
import { NOT_A_NAME, nameWords, opensClauseOrQuestion } from './words.ts'

/** "Open the terminal" means the app or an open session. */
const TERMINAL_ASK =
  /^(?:open|start|launch)(?: up)? (?:(?:a|my)? ?new|an?|another) terminal(?: (?:window|tab|session))?(?: (?:in|at|for) (?<folder>.+))?$/
const FOLDER_WORD = /^(?:folder|directory|repo|repository|project)$/

export interface TerminalAct {
  kind: 'terminal'
  cwd?: string
}

/** Reads an ask for a new shell, such as "open a terminal in beacon". Null when the folder is not certain. */
export function parseTerminalAsk(words: readonly string[], inputs: InstantInputs): TerminalAct | null {
  const match = TERMINAL_ASK.exec(words.join(' '))
  if (!match) return null
  const named = nameWords(match.groups?.folder ?? '').filter((word) => !NOT_A_NAME.has(word))
  if (named.length === 0) return match[0].includes('new') ? { kind: 'terminal' } : null
  if (named.some(opensClauseOrQuestion)) return null
  const folder = named.length > 1 && FOLDER_WORD.test(named.at(-1)!) ? named.slice(0, -1) : named
  const decision = decideInstantDestination(rank(candidatesOf(inputs), folder, ['folder']))
  return 'dest' in decision ? { kind: 'terminal', cwd: actOf(decision.dest).act.target } : null
}
