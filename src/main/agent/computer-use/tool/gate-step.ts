import { contentTextOf } from '../../../../shared/loop/plan/content-text.ts'
import type { PlanDestination } from '../../../../shared/loop/plan/interpretation.ts'
import { sendsToOwnAssistant } from '../../../../shared/loop/plan/own-assistant.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { conversationInTitle } from '../../../world/readers/slack/titles.ts'
import { deletionCount } from '../../loop/plan/card-texts.ts'
import { destinationWords } from '../../loop/plan/destination-words.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { tokens } from '../../names/similarity.ts'
import type { HandsGateStep } from '../../tools/hands-contract.ts'

const GATE_TEXT_MAX = 4000

/** "#travel" and "Mara" name a conversation. "This post" and "my wife" may stand nowhere on the screen. */
const isProperName = ({ kind, display }: PlanDestination) =>
  /^[#@]/.test(display) || (kind === 'person' && /^[\p{Lu}\p{Lo}]/u.test(display))

/**
 * Replaces the planner's name for a window or tab by its title, which the gate can compare with the screen. A conversation
 * keeps its own name, because the titles of others share the name of the workspace or the app.
 */
function stepDestination(destination: PlanDestination, { tabs, windows, front }: Situation): PlanDestination {
  const { id, display, kind } = destination
  const tab = tabs.find((row) => row.id === id)
  const title = (
    tab ? tab.title : front.window === id ? front.title : windows.find((row) => row.id === id)?.title
  )?.trim()
  if (!title) return destination
  const words = destinationWords(display)
  const isInTitle = tokens(title).some((word) => words.includes(word))
  const isConversation = kind === 'person' || kind === 'channel'
  if (isConversation && (isInTitle || isProperName(destination))) return destination
  // "This channel" is the one that was open when the ask began.
  const open = isConversation && words.length === 0 && conversationInTitle(title)
  if (open) return { ...destination, display: open }
  return tab || words.length === 0 || isInTitle ? { ...destination, display: title } : destination
}

export function gateStepOf(context: ToolRunContext, text: string): HandsGateStep {
  const { ask_id, step, interpretation, situation } = context
  const effect = context.plan_effect ?? step.effect
  const { stop_before, ordered } = interpretation?.constraints ?? {}
  return {
    ask_id,
    id: step.id,
    confirmed: context.confirmed === true,
    approved_text: [step.text, step.say].join(' '),
    count: deletionCount(step),
    own_assistant: sendsToOwnAssistant({ ...step, effect }, situation.windows, interpretation),
    effect,
    text: text.slice(0, GATE_TEXT_MAX),
    message: contentTextOf(step, interpretation),
    ...presentFields({
      stop_before,
      ordered: !stop_before && ordered,
      destination: interpretation?.destination && stepDestination(interpretation.destination, situation),
    }),
  }
}
