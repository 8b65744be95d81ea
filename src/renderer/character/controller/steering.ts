import { LOCAL_OPEN_RE } from '../../../shared/asks/ask-shapes.ts'
import { userTurnsOfAsk } from '../../../shared/asks/ask-turns.ts'
import { CORRECTION_LEAD_RE } from '../../../shared/asks/corrections/leads.ts'
import { latestLineOf, writeEnvelope } from '../../../shared/asks/envelope.ts'
import { scanKnownAlias } from '../../../shared/asks/mentions/apps.ts'
import { CONTRAST_RE, FRAGMENT_RE, isInterruptWord, STEER_RE } from '../../../shared/replies/short-lines.ts'
import { extractUrlsFromText } from '../../../shared/speech/urls.ts'
import { wordCount } from '../../../shared/speech/word-count.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trackTyped } from '../../shared/analytics/track.ts'
import { isExplicitBackgroundDelegation } from '../ask-kinds/background/marker.ts'
import type { Coach } from '../coach/coach.ts'
import { asksToRepeat } from '../spoken-turns/bind-bare-reply.ts'
import { asksForNothing } from '../spoken-turns/passing-words.ts'
import type { CurrentTask } from '../task/current-task.ts'
import type { IslandMirror } from '../task/island/mirror.ts'
import type { StartOptions } from './loop/loop-ask.ts'

const STEER_MAX_CHARS = 300
const STEER_MAX_WORDS = 9

/** A line that adds to the task under way, such as "and also open Notes". */
const ADDITION_RE = phrase`
  ^(?:(?:oh|ok|okay),? )?(?:and|also|plus|then|after that|afterwards|(?:when|once) (?:you're|that's|it's) done),? \w`
/** "Don't use Chrome" is about the task, although it names an app. */
const FORBIDS_RE = phrase`^(?:don't|do not) `

/** "Wait, I don't want Anna on it" refuses a part of the task, so it is no correction that could be folded in. */
const OBJECTION_RE = phrase`
  ^(?:wait|hold on|hang on|sorry|oops)[,.!]? (?:I (?:don't|changed|still|need|want)|(?:please )?(?:don't|do not)|keep|leave|skip) \w`

/** "No, it's fine" and "sorry, say that again" change nothing. */
const steersRunningTask = (ask: string) =>
  ![asksForNothing, asksToRepeat].some((matches) => matches(latestLineOf(ask))) &&
  looksLikeSteer(ask, [STEER_RE, CORRECTION_LEAD_RE, OBJECTION_RE, FRAGMENT_RE, CONTRAST_RE])

function looksLikeSteer(ask: string, forms: readonly RegExp[]): boolean {
  const line = latestLineOf(ask)
  if (isInterruptWord(line) || wordCount(line) > STEER_MAX_WORDS) return false
  const namesTarget =
    LOCAL_OPEN_RE.test(line) || extractUrlsFromText(line, 1).length > 0 || scanKnownAlias(line)
  return (!namesTarget || FORBIDS_RE.test(line)) && forms.some((form) => form.test(line))
}

interface SteeringDeps {
  task: CurrentTask
  island: IslandMirror
  coach: Pick<Coach, 'claims' | 'takeCommand' | 'takeSteer'>
  start(ask: string, options: StartOptions): void
  stop(): void
}

/** Applies what the user says about the task that is under way. */
export function createSteering({ task, island, coach, start, stop }: SteeringDeps) {
  function nudge(text: string, mode: 'voice' | 'typed' = 'voice'): void {
    const steer = text.trim().slice(0, STEER_MAX_CHARS)
    if (!steer || !task.active) return
    const line = latestLineOf(steer)
    if (coach.takeCommand(line)) return
    if (isInterruptWord(line)) {
      stop()
      return
    }
    if (isExplicitBackgroundDelegation(line)) {
      start(steer, { source: mode })
      return
    }
    const isTaken = coach.takeSteer(line, mode)
    trackTyped('task_nudged', { mode, pending: isTaken ? 0 : 1 })
    if (isTaken) return
    // The loop takes no input while it runs. The ask is restarted with the steer, and follows what it did so far.
    start(writeEnvelope([...userTurnsOfAsk(task.ask), line]), {
      source: mode,
      follows: task.loopAskId ?? undefined,
      shownAs: task.shownAs,
    })
    island.narrate(`Adjusting: ${line}`)
  }

  return {
    nudge,
    isMidTaskSteer(text: string): boolean {
      const line = latestLineOf(text)
      const isAboutTask = coach.claims(line) || isInterruptWord(line) || ADDITION_RE.test(line)
      return task.active && (isAboutTask || steersRunningTask(text))
    },

    /** Serves the live voice model's steering tool, and returns the line that the model is told. */
    nudgeOrStart(text: string, options: StartOptions): string {
      const steer = text.trim()
      if (!steer) return 'failed: empty steer'
      if (task.active) {
        nudge(steer)
        return 'noted, folding it into the running task'
      }
      if (looksLikeSteer(steer, [STEER_RE])) return 'noted'
      start(steer, options)
      return `no task was running, started it: ${steer}`
    },
  }
}
