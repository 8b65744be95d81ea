/*
 * Puts the two dry-run functions on the page's window object and subscribes to debug asks and
 * annotations. The returned function ends both subscriptions, but the two functions stay on the
 * page.
 */
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'
import { handleDebugAnnotate } from '../../../explain/debug-annotate.ts'
import type { AskIntake } from '../../../intake/ask-intake.ts'
import type { DryRunSources, DryRuns } from './dry-runs.ts'

interface DebugDeps extends DryRunSources {
  controller: GuideController
  intake: AskIntake
}

/** What the debug server sends to this page and calls in it. The dry runs' code is loaded at their first use. */
export function mountDebug({ controller, intake, ...sources }: DebugDeps): () => void {
  const { page } = sources
  // Each call builds the dry runs anew from the same sources; the import itself is evaluated only
  // once.
  const load = async () => (await import('./dry-runs.ts')).createDryRuns(sources)
  const globals: DryRuns = {
    __jarnAnswerDry: async (input) => (await load()).__jarnAnswerDry(input),
    __jarnClickDry: async (input) => (await load()).__jarnClickDry(input),
  }
  Object.assign(page, globals)

  return releaseAll(
    page.jarn.loop.onDebugAsk((text, heard) =>
      heard ? intake.submitAsk(text, { heard }) : intake.submitTypedAsk(text),
    ),
    page.jarn.onDebugAnnotate((payload) =>
      console.log(`[jarn-beats] debug: ${handleDebugAnnotate(controller.explanations, payload)}`),
    ),
  )
}
