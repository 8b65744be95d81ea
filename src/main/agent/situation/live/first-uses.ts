import { imperativeOf } from '../../../../shared/asks/imperative.ts'
import { isPlanDayAsk } from '../../../../shared/daily/plan/plan-day-ask.ts'
import { wordsOf } from '../../../../shared/ranking/words.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { loadSharp } from '../../../desktop/perception/images/bitmap.ts'
import { localTimezoneLabel } from '../pieces/time.ts'
import { matchPublicWebResearchAsk } from '../web-asks/research.ts'

/** By then the pages are loaded and the areas have started. */
const AFTER_START_MS = 10_000
const GAP_MS = 100

/** What an ask loads or compiles at its first use. Some of it is dropped again after a while. */
const FIRST_USES: readonly (() => unknown)[] = [
  () => localTimezoneLabel(Date.now()),
  // The first two uses of a regular expression compile it, and so do those for text beyond Latin-1.
  ...['What is new today?', 'What’s new today?'].flatMap((ask) => [
    () => matchPublicWebResearchAsk(ask, {}),
    () => isPlanDayAsk(ask),
    () => wordsOf(ask),
    () => imperativeOf(ask),
  ]),
  loadSharp,
]

async function attempt(use: () => unknown): Promise<void> {
  try {
    await use()
  } catch {
    // The ask meets the same failure and reports it.
  }
}

export function makeFirstUses(): void {
  for (const use of FIRST_USES) void attempt(use)
}

/** Blocks the main thread only for one of them at a time, and once. */
export async function makeFirstUsesAfterStart(): Promise<void> {
  await pause(AFTER_START_MS)
  for (const use of FIRST_USES) {
    await attempt(use)
    await pause(GAP_MS)
  }
}
