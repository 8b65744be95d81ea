import type { GuideEvent } from '../../../../shared/loop/events.ts'
import { isAppIdentityQuestion } from '../../learning/app-question.ts'
import { localBriefFor } from '../../learning/local-brief.ts'
import { createLearnCache, webBriefFor, webNotesBlock } from '../../learning/web-notes.ts'
import type { CoachRun } from '../run.ts'

/** What the backend is told of the application beside the screen. The notes from the web arrive during the lesson. */
export class Briefing {
  readonly #run: Pick<CoachRun, 'jarn' | 'stale'>
  readonly #ask: string
  #facts = ''
  #webNotes = ''
  #apps: string[] = []

  constructor({ jarn, stale }: CoachRun, { text }: GuideEvent) {
    this.#run = { jarn, stale }
    this.#ask = text
  }

  async gather({ app, openedByJarn }: { app: string; openedByJarn: boolean }): Promise<void> {
    const { jarn } = this.#run
    const howTo = (ask: string, frontApp: string) =>
      jarn.atlasKnowledgeForAsk({ ask, frontApp, frontUrl: '', purpose: 'howto' }).then(({ block }) => block)
    const [installed, running, workspaces, atlasBlock] = await Promise.all([
      jarn.installedApps().catch(() => []),
      jarn.runningAppsDetailed().catch(() => []),
      jarn.workspacesList().catch(() => []),
      howTo(this.#ask, app).catch(() => ''),
    ])
    this.#apps = [app, ...installed]
    this.#facts = localBriefFor({
      targetApp: app,
      installed,
      running: running.map(({ name }) => name),
      front: app,
      openedByJarn,
      workspaces,
      atlasBlock,
    })
    const lookup = { cache: createLearnCache(window.localStorage), atlasBlock: async () => atlasBlock }
    webBriefFor(this.#ask, app, { ...lookup, lookup: jarn.learnBackground }).then(
      (notes) => {
        this.#webNotes = webNotesBlock(notes)
      },
      (error: unknown) => console.error('[jarn-learn] the web notes failed', error),
    )
  }

  get text(): string {
    return [this.#facts, this.#webNotes].filter(Boolean).join('\n\n')
  }

  /** The facts that answer a question such as "What is Linear?", or "" when the question is for the learner. */
  answerTo(question: string): string {
    return isAppIdentityQuestion(question, this.#apps) && this.#facts
  }
}
