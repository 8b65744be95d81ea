/*
 * Builds the samples of a crew of workers, one still at work and one ended. `showing` wraps the
 * crews in a sample with a fixed diff and a list of clicks.
 */
import { sampleCrew, sampleWorker } from '../../../src/renderer/island/crews/crew.testing.ts'
import type { CrewRun } from '../../../src/shared/crews/crew.ts'
import type { Sample } from './sample.ts'

/**
 * The click on `[data-tour="live"]` comes first, and the clicks of a sample follow it. The hunk
 * header counts two lines on each side: the import that changes and the `start()` that stays. Keep
 * the counts in step with the lines when editing the diff.
 */
const showing = (crews: CrewRun[], ...clicks: string[]): Sample => ({
  crews,
  diff: 'diff --git a/src/app.ts b/src/app.ts\n@@ -1,2 +1,2 @@\n-import { start } from "./old"\n+import { start } from "./new"\n start()\n',
  clicks: ['[data-tour="live"]', ...clicks],
})

/**
 * Shared by both ended samples, which differ only in their clicks.
 */
const ENDED = sampleCrew({
  status: 'partial',
  workers: [
    sampleWorker('Research', { state: 'completed', artifacts: ['report.md', 'sizes.csv', 'a.png', 'b.png'] }),
    sampleWorker('Build', { state: 'failed', progress: 'The build needs a newer compiler.' }),
  ],
  outcome: 'Alder is the fastest of the three and has the smallest bundle. The prototype does not build yet.',
  changes: { files: 3, state: 'unapplied' },
  writerId: 'build',
  doneCard: true,
})

/**
 * The extra click of the last sample depends on a label that begins with "2 Jarns".
 */
export const CREWS: Record<string, Sample> = {
  'crew at work': showing([
    sampleCrew({
      unshown: 'call',
      budgetAsk: { at: '2026-03-02T11:58:00.000Z' },
      workers: [
        sampleWorker('Research', { progress: 'Reading the release notes of Alder 4' }),
        sampleWorker('Build', {
          state: 'waiting_for_input',
          progress: 'Which port should the prototype use?',
        }),
        sampleWorker('Docs', {
          state: 'waiting',
          taskId: undefined,
          skipped: ['Drag the file into the page'],
        }),
        sampleWorker('Tests', { state: 'paused', progress: 'Paused before the browser tests' }),
      ],
    }),
  ]),
  'crew ended': showing([ENDED]),
  'crew ended changes': showing([ENDED], 'section[aria-label^="2 Jarns"] button[aria-expanded]'),
}
