import type { SpokenKind, SpokenLine } from '../../../../../shared/loop/outcome.ts'
import type { Situation } from '../../../../../shared/loop/situation.ts'
import { pastOfProgress } from '../../../../../shared/loop/wording/past-tense.ts'
import { restates } from '../../../../../shared/loop/wording/restates.ts'
import { speakable } from '../../../../../shared/loop/wording/speakable.ts'
import { spokenFullAnswer } from '../../../../../shared/speech/full-answer.ts'
import { spokenBudget } from '../../../../../shared/speech/spoken-budget.ts'
import type { Confirmations } from '../confirmations.ts'
import type { AskLog, LoopDeps, LoopRunInput } from '../deps.ts'
import type { AskState } from '../state.ts'
import type { Stops } from '../stops.ts'

/** The part of an ask that its speakers use. */
export interface SpeechContext {
  input: LoopRunInput
  situation: Situation
  deps: LoopDeps
  state: AskState
  stops: Stops
  log: AskLog
  confirmations: Confirmations
}

/** Returns whether a line was spoken. The length budget defaults to the kind's own. */
export type Say = (kind: SpokenKind, text: string, step?: string, budget?: SpokenKind) => boolean

/** The name that stands for a window, tab or session id in a spoken line. */
function idName({ sessions, windows, tabs }: Situation, id: string): string | undefined {
  const session = sessions.find((row) => row.id === id)
  if (session) return session.project || session.cwd?.split(/[/\\]/).findLast(Boolean) || session.title
  return windows.find((row) => row.id === id)?.app || tabs.find((row) => row.id === id)?.title
}

/** The text with names in place of ids. */
export const withNames = (situation: Situation, text: string): string =>
  speakable(text, (id) => idName(situation, id))

const isNarration = (kind: SpokenKind) => kind === 'ack' || kind === 'step'
/** "Added eggs" restates "Adding eggs". */
const inPast = (line: string) => pastOfProgress(line) ?? line

export function createSay({ situation, deps, state, stops, log }: SpeechContext, onSpoken: () => void): Say {
  return (kind, given, step, budget = kind) => {
    if (stops.hard.aborted || state.ended) return false
    const shown = withNames(situation, given)
    if (!shown) return false
    if (kind === 'ack' && state.spoken.some((line) => line.kind === 'ack')) return false

    // `speakable` joins the lines of a text, but lists, tables and code blocks are recognised by their lines.
    const text =
      budget === 'answer' ? withNames(situation, spokenFullAnswer(given)) : spokenBudget(shown, budget)
    if (
      isNarration(kind) &&
      state.spoken.some((line) => isNarration(line.kind) && restates(inPast(text), inPast(line.text)))
    ) {
      return false
    }

    const line: SpokenLine = {
      at: deps.now(),
      kind,
      text,
      ...(shown !== text && { shown }),
      ...(step && { step }),
    }
    state.spoken.push(line)
    onSpoken()
    try {
      deps.say(line)
    } catch {
      // The line is logged all the same.
    }
    log({ t: 'spoken', at: line.at, line })
    return true
  }
}
