import type { SystemName } from '../../../../platform/operating-system.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { BUNDLED_CARDS } from '../../../app-knowledge/skill-cards/bundled-cards.ts'
import {
  cardCovers,
  cardText,
  isCardNamed,
  searchCards,
  skillIndex,
} from '../../../app-knowledge/skill-cards/find-cards.ts'
import { loadCards } from '../../../app-knowledge/skill-cards/parse-card.ts'
import type { SkillCard } from '../../../app-knowledge/skill-cards/skill-card.ts'
import { createSkillLedger } from '../../../app-knowledge/skill-cards/skill-ledger.ts'
import { parseActions } from '../../computer-use/keys/grammar/parse.ts'
import type { SkillDeps } from '../../computer-use/tool/skill-step.ts'

/**
 * The cards with Control for Command. On Windows a chord with Command is replaced by what it does in most Mac
 * applications, and that is not what it does in those of the cards.
 */
const windowsCards = (): unknown[] =>
  JSON.parse(JSON.stringify(BUNDLED_CARDS), (field, value) =>
    field === 'key' ? value.replace('cmd+', 'ctrl+') : value,
  )

/** The skill cards, with what this run of Jarn has learned of their verbs. */
export function createLoopSkills(os: { name: SystemName }, knownParams: SkillDeps['knownParams']) {
  const { cards, errors } = loadCards(os.name === 'win32' ? windowsCards() : BUNDLED_CARDS, parseActions)
  for (const error of errors) console.warn(`[jarn-loop] a skill card was left out: ${error}`)
  const ledger = createSkillLedger()
  const current = () => ledger.apply(cards)

  /** The cards of the applications that ran at the last ask. */
  let open: ReadonlySet<string> = new Set()
  const concerns = (text: string) => (card: SkillCard) => open.has(card.id) || isCardNamed(card, text)

  /** The cards of the running applications, and of those that the ask names. */
  function rows(said: string, running: Parameters<typeof skillIndex>[1]): Situation['skills'] {
    open = new Set(cards.filter((card) => running.some((app) => cardCovers(card, app))).map(({ id }) => id))
    return skillIndex(current().filter(concerns(said)), running)
  }

  return {
    rows,
    /** The texts of the cards that fit a goal, the best first. Others would only share a word such as "search". */
    search: (goal: string): string[] => searchCards(current(), goal).filter(concerns(goal)).map(cardText),
    forSteps: { cards: current, knownParams, record: ledger.recordReceipt } satisfies SkillDeps,
  }
}
