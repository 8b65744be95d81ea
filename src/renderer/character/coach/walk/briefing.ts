/*
 * Gathers what is known about an application and joins it into one text. gather waits for the
 * local facts and the official steps but lets the web lookup run on, so text can be read at any
 * time and grows when the notes arrive. Before gather has stored its results, text is empty and
 * answerTo has no answer.
 */
import type { GuideEvent } from '../../../../shared/loop/events.ts'
import { isAppIdentityQuestion } from '../../learning/app-question.ts'
import { type LocalBriefInput, localBriefFor } from '../../learning/local-brief.ts'
import { officialStepsFor } from '../../learning/official-steps.ts'
import { createLearnCache, webBriefFor, webNotesBlock } from '../../learning/web-notes.ts'
import { howToNotes } from '../how-to-notes.ts'
import type { CoachRun } from '../run.ts'

/** What the backend is told of the application beside the screen. The notes from the web arrive during the lesson. */
export class Briefing {
  readonly #run: Pick<CoachRun, 'jarn' | 'stale'>
  readonly #ask: string
  readonly #isPrivate: true | undefined
  #computer: LocalBriefInput | undefined
  #officialSteps = ''
  #webNotes = ''

  constructor({ jarn, stale }: CoachRun, { text, isPrivate }: GuideEvent) {
    this.#run = { jarn, stale }
    this.#ask = text
    this.#isPrivate = isPrivate
  }

  async gather({ app, openedByJarn }: { app: string; openedByJarn: boolean }): Promise<void> {
    const { jarn } = this.#run
    // The calls run side by side, and a failed list counts as empty, so the lesson goes on with
    // fewer facts.
    const [installed, running, workspaces, atlasBlock, officialSteps] = await Promise.all([
      jarn.installedApps().catch(() => []),
      jarn.runningAppsDetailed().catch(() => []),
      jarn.workspacesList().catch(() => []),
      howToNotes(this.#run, this.#ask, app),
      officialStepsFor(this.#ask, app, jarn.getOfficialSteps).catch(() => ''),
    ])
    this.#officialSteps = officialSteps
    this.#computer = {
      targetApp: app,
      installed,
      running: running.map(({ name }) => name),
      front: app,
      openedByJarn,
      workspaces,
      atlasBlock,
    }
    // A private ask ends here, before the web lookup, and its web notes stay empty.
    if (this.#isPrivate) return
    const lookup = { cache: createLearnCache(window.localStorage), atlasBlock: async () => atlasBlock }
    // Not awaited, so a slow lookup does not hold up the lesson. The second handler keeps a
    // failure from becoming an unhandled rejection.
    webBriefFor(this.#ask, app, { ...lookup, lookup: jarn.learnBackground }).then(
      (notes) => {
        this.#webNotes = webNotesBlock(notes)
      },
      (error: unknown) => console.error('[jarn-learn] the web notes failed', error),
    )
  }

  get text(): string {
    // Built anew at each read, and empty parts are left out along with their blank lines.
    const facts = this.#computer && localBriefFor(this.#computer)
    return [facts, this.#officialSteps, this.#webNotes].filter(Boolean).join('\n\n')
  }

  /** The facts that answer a question such as "What is Linear?", or "" when the question is for the learner. */
  answerTo(question: string): string {
    if (!this.#computer) return ''
    const { targetApp, installed } = this.#computer
    const app = isAppIdentityQuestion(question, [targetApp, ...installed])
    // The notes were gathered for the lesson's app, and the question may be about another one, so
    // they are left out.
    return app && localBriefFor({ ...this.#computer, targetApp: app, atlasBlock: '' })
  }
}
