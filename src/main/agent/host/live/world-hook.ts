import { aliasesToLearn } from '../../../../shared/ranking/facts.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { World } from '../../../world/install.ts'
import { entriesOf } from '../../loop/action-log/entries.ts'
import type { AskHook, FinishedAsk } from '../base/deps.ts'
import type { AskFootprints } from './footprints.ts'
import { trajectoryOf } from './trajectory.ts'

const OVERLAPPING_ASKS_MAX = 16

type LearningWorld = Pick<World, 'sync' | 'openAccount' | 'facts' | 'learn' | 'recordTrajectory'>

/** A plan that was refused is in the log as it was received, and can have any shape. */
function referentsOf({ entries }: FinishedAsk) {
  return entriesOf(entries, 'plan')
    .flatMap(({ plan }) => objectsOf(asObject(plan?.interpretation)?.referents))
    .map(({ phrase, id, from, confidence }) => ({
      phrase: textOr(phrase, ''),
      id: textOr(id, ''),
      from: textOr(from, ''),
      confidence: textOr(confidence, ''),
    }))
}

/** Opens the account's world before an ask, and afterwards stores the ask's working path and its new aliases. */
export function worldHook(
  world: LearningWorld,
  footprints: Pick<AskFootprints, 'of'>,
  remembers: () => boolean,
): AskHook {
  const accountOfAsk = new Map<string, string | undefined>()

  function learnAliases(ask: FinishedAsk): void {
    const { ask_id, said } = ask.request
    const earlier = ask.situation.thread.filter((row) => row.ask_id !== ask_id).map((row) => row.said)
    const isKnown = (id: string) => world.facts().some((fact) => fact.id === id)
    for (const { phrase, id } of aliasesToLearn(said, earlier, referentsOf(ask), isKnown))
      world.learn(phrase, id)
  }

  return {
    async beforeAsk({ ask_id }) {
      await world.sync()
      setNewest(accountOfAsk, ask_id, world.openAccount(), OVERLAPPING_ASKS_MAX)
    },
    afterAsk(ask) {
      const { ask_id } = ask.request
      // An ask can end after another user has signed in.
      if (!remembers() || accountOfAsk.get(ask_id) !== world.openAccount()) return
      const trajectory = trajectoryOf(ask.entries, footprints.of(ask_id).openedApps)
      if (trajectory) world.recordTrajectory(trajectory)
      learnAliases(ask)
    },
  }
}
