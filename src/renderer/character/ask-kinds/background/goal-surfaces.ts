import { imperativeOf } from '../../../../shared/asks/imperative.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

/** Apps that are named by an everyday word count only after "in" or before "app". */
const DESK_APP_RE = phrase`
  \b(?:keynote|textedit|finder|photoshop|illustrator|garageband|imovie|final cut|powerpoint|excel|apple (?:notes|mail)|microsoft word)\b|
  \b(?:in|using) (?:numbers|pages|notes|preview|reminders|calendar|mail|photos|word)\b|
  \b(?:numbers|pages|notes|preview|reminders|calendar|mail|photos) app\b`
const DESK_MAKE_RE = phrase`^(?:make|create|build|draft|write|design|put together)\b.{0,120}?(?:${DESK_APP_RE})`
const CODE_WORK_RE = phrase`
  \b(?:code|codebase|repo|repository|tests?|bugs?|refactor|implement|function|component|endpoint|api|script|parser|commit|
  pull request|branch)\b`

export const isCodeWork = (goal: string): boolean => CODE_WORK_RE.test(goal)

/** Whether a goal is work in a desktop app, as opposed to work on code that merely mentions one. */
export function isDeskAppGoal(goal: string): boolean {
  const text = imperativeOf(goal)
  const opening = text.split(/[?.!;]|, (?:and|then|but)\b| and then /, 1)[0]!
  return (DESK_MAKE_RE.test(text) && !isCodeWork(opening)) || (DESK_APP_RE.test(text) && !isCodeWork(text))
}
