/*
 * Measures how long the ask recognisers take together on a single ask. Ordinary sentences are
 * filled up to 200 characters and awkward repeated fragments to 8,000, and each resulting text
 * goes through the whole list. An ask counts with its fastest run, and a group of asks with its
 * slowest ask. The two figures carry their limits in milliseconds for whoever collects them.
 */
import type { Figure } from '../../../../scripts/figure.ts'
import { askForms } from '../../../shared/asks/ask-forms.ts'
import { destinationOf } from '../../../shared/asks/destination.ts'
import { parseAccountQualifier } from '../../../shared/asks/mentions/accounts.ts'
import { scanKnownAlias } from '../../../shared/asks/mentions/apps.ts'
import { isAppFeatureAsk } from '../../../shared/asks/mentions/features.ts'
import { normalizeAsk } from '../../../shared/asks/normalize-ask.ts'
import { choiceIndexOf } from '../../../shared/replies/choices.ts'
import { matchIn, SMALL_TALK_PHRASES } from '../../../shared/replies/small-talk.ts'
import { looksLikeSecret } from '../../../shared/safety/secret-shape.ts'
import { shouldSurfaceCtoGuidance } from '../advisor/relevance.ts'
import { askShapes } from '../diagnostics/ask-shapes.ts'
import { localKeyboardIntent } from '../local-asks/keyboard.ts'
import { parseTimerAsk } from '../local-asks/timers/ask.ts'
import { bindBareReply } from '../spoken-turns/bind-bare-reply.ts'
import { startsFreshGoal } from '../spoken-turns/turn-kinds.ts'
import { forgetMachineAsk } from './background/machines.ts'
import { backgroundTriggerOf, parseBackgroundProjectAsk } from './background/parse.ts'
import { detectConnectorAsk } from './connectors/detect.ts'
import { classifyPersonalDataAsk } from './personal-data.ts'
import { classifyGitReadAsk, commitQuestionGitText } from './repos/git-read.ts'
import { classifyGhReadAsk } from './repos/pull-request-read.ts'
import { isRepoQuestion } from './repos/repo-question.ts'
import { isWebSearchFollowUp, wantsWebSearch } from './web-search.ts'

const EARLIER = 'open the red folder and print the report'

/**
 * Recognisers that need more than the ask are wrapped with fixed arguments, while the others are
 * called with the ask alone and use their defaults, such as no earlier pull request numbers.
 * Results are thrown away. Some refuse long text at once, as `classifyGitReadAsk` does above 300
 * characters, so they add little to the hostile figure.
 */
const RECOGNISERS: ((ask: string) => unknown)[] = [
  looksLikeSecret,
  (ask) => normalizeAsk(ask, { pendingOriginal: EARLIER, pendingQuestion: 'Which one?' }),
  destinationOf,
  scanKnownAlias,
  parseAccountQualifier,
  isAppFeatureAsk,
  askShapes,
  askForms,
  (ask) => localKeyboardIntent(ask, 'darwin'),
  parseTimerAsk,
  (ask) => choiceIndexOf(ask, 3),
  (ask) => matchIn(ask, SMALL_TALK_PHRASES),
  startsFreshGoal,
  (ask) => bindBareReply(ask, { lastAsk: EARLIER, lastAnswerValue: 4 }),
  (ask) => shouldSurfaceCtoGuidance({ ask }),
  detectConnectorAsk,
  classifyGitReadAsk,
  classifyGhReadAsk,
  commitQuestionGitText,
  isRepoQuestion,
  parseBackgroundProjectAsk,
  backgroundTriggerOf,
  forgetMachineAsk,
  classifyPersonalDataAsk,
  wantsWebSearch,
  (ask) => isWebSearchFollowUp(ask, EARLIER),
]

/**
 * Each sentence is shorter than 200 characters and ends in a space, so it is repeated with a gap
 * and cut off within the second copy.
 */
const ORDINARY = [
  'Hey Jarn, could you open the latest report in Google Drive with my work account and tell me what changed? ',
  'No, I meant the blue one from yesterday, the one that Anna sent about the pull requests in the billing repo. ',
  "What's the status of my Jira tickets this week, and how many of them are still waiting for a review from Ben? ",
]
/** Each begins like a phrase that a recogniser knows, again and again, and never completes it. */
const HOSTILE = [
  ...[
    ' ',
    '.',
    '?',
    ',',
    '\n',
    '-',
    'a',
    '1',
    'a.',
    'a@',
    'a-',
    '1,',
    '[a]',
    'a. ',
    ', ',
    'hey ',
    'um, ',
    'no, ',
    'please ',
  ],
  ...[
    'can you ',
    'do it ',
    'open chrome and ',
    'google mail ',
    'find a in ',
    'what does ',
    'my a at ',
    'as a@b.c ',
  ],
  ...[
    'in the background ',
    'have an agent ',
    'search github for ',
    'translate ',
    'press cmd ',
    'what commits. ',
  ],
]
/**
 * Every opening is combined with every hostile unit. The empty one leaves the unit at the very
 * start, and the others lead a recogniser past its first words before the repetition begins.
 */
const OPENINGS = ['', 'open ', 'no, ', 'what is ', 'in the background, run codex for ']

/**
 * Rounds the number of copies up, then cuts: "hey " at length 10 becomes three copies, 12
 * characters, and ends as "hey hey he".
 */
const filled = (unit: string, length: number) => unit.repeat(Math.ceil(length / unit.length)).slice(0, length)

/** The best of a few runs, so that compiling the patterns and a busy machine don't count. */
function timeOf(ask: string): number {
  const times = [1, 2, 3, 4].map(() => {
    const start = performance.now()
    // The whole list is timed as one block, so a slow recogniser shows up only in the total and
    // has to be tracked down separately.
    for (const recognise of RECOGNISERS) recognise(ask)
    return performance.now() - start
  })
  return Math.min(...times)
}

export default async function measureRecognisers(): Promise<Figure[]> {
  const ordinary = ORDINARY.map((ask) => filled(ask, 200))
  // The opening, the filling and the final "x" add up to exactly 8,000 characters, which
  // `classifyGhReadAsk` still accepts; one more and it would skip its work. The "x" also keeps a
  // run of spaces or marks from reaching the end of the text, where a pattern ending in `$` could
  // match without backing off.
  const hostile = OPENINGS.flatMap((opening) =>
    HOSTILE.map((unit) => `${opening}${filled(unit, 7999 - opening.length)}x`),
  )
  const slowest = (asks: string[]) => Math.max(...asks.map(timeOf))
  return [
    { name: 'all recognisers on an ask of 200 characters', value: slowest(ordinary), unit: 'ms', limit: 2 },
    {
      name: 'all recognisers on a hostile ask of 8,000 characters',
      value: slowest(hostile),
      unit: 'ms',
      limit: 20,
    },
  ]
}
