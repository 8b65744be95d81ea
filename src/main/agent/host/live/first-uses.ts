import { setImmediate as nextTurn } from 'node:timers/promises'
import { imperativeOf } from '../../../../shared/asks/imperative.ts'
import { parseJobAsk } from '../../../../shared/daily/job-asks/parse-job-ask.ts'
import { isPlanDayAsk } from '../../../../shared/daily/plan/plan-day-ask.ts'
import { wordsOf } from '../../../../shared/ranking/words.ts'
import { spokenFullAnswer } from '../../../../shared/speech/full-answer.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { isSuspect } from '../../../app-knowledge/suspect-text.ts'
import { wantsChange } from '../../../connectors/tools/choice/ask-words.ts'
import { loadSharp } from '../../../desktop/perception/images/bitmap.ts'
import { fastPlanOf } from '../../loop/planner/fast-plan.ts'
import { claimsWork } from '../../loop/policy/claimed-work.ts'
import { localTimezoneLabel } from '../../situation/pieces/time.ts'
import { matchPublicWebResearchAsk } from '../../situation/web-asks/research.ts'
import { toolKindsIn } from '../../tools/service/built-ins.ts'
import type { AskHook } from '../base/deps.ts'

/** By then the pages are loaded and the areas have started. */
const AFTER_START_MS = 10_000
const GAP_MS = 100
/** Calls that follow each other faster belong to the same ask. */
const ASK_GAP_MS = 2000

/** What an ask loads or compiles at its first use. Some of it is dropped again after a while. */
const FIRST_USES: readonly (() => unknown)[] = [
  () => localTimezoneLabel(Date.now()),
  // The first two uses of a regular expression compile it, and so do those for text beyond Latin-1.
  ...['What is new today?', 'What’s new today?'].flatMap((ask) =>
    [
      () => matchPublicWebResearchAsk(ask, {}),
      () => isPlanDayAsk(ask),
      () => wordsOf(ask),
      () => imperativeOf(ask),
      () => toolKindsIn(ask),
      () => isSuspect(ask),
      () => wantsChange(ask),
      () => parseJobAsk(ask),
      () => spokenFullAnswer(ask),
      () => claimsWork(ask),
    ].flatMap((use) => [use, use]),
  ),
  // A schema is compiled even if the value does not fit it.
  () => fastPlanOf({}),
  loadSharp,
]

async function attempt(use: () => unknown): Promise<void> {
  try {
    await use()
  } catch {
    // The ask meets the same failure and reports it.
  }
}

/** Blocks the main thread only for one of them at a time. */
async function makeFirstUses(rest: () => Promise<unknown>): Promise<void> {
  for (const use of FIRST_USES) {
    await attempt(use)
    await rest()
  }
}

/** Makes them again while the user types or speaks, once for each ask. */
export function firstUsesHook(): AskHook {
  let calledAt = 0
  return {
    prewarm() {
      const isDue = Date.now() - calledAt >= ASK_GAP_MS
      calledAt = Date.now()
      if (isDue) void makeFirstUses(nextTurn)
    },
  }
}

export async function makeFirstUsesAfterStart(): Promise<void> {
  await pause(AFTER_START_MS)
  await makeFirstUses(() => pause(GAP_MS))
}
