import type { AnswerLink } from '../../../../shared/answers/records.ts'
import type { IslandState } from '../../../../shared/island/state.ts'
import { type AnswerConfirm, actionLabel, answerConfirm, MAX_LABEL } from './labels.ts'
import type { PromptDoc } from './prompt-doc.ts'

/** One button of the answer card. */
export interface AnswerAction {
  kind:
    | 'close'
    | 'cancel'
    | 'decline'
    | 'connect'
    | 'paste-key'
    | 'allow'
    | 'explain-more'
    | 'open'
    | 'copy'
    | 'do-it'
  label: string
  hint?: string
  /** Submitted as a new ask when the action runs. */
  ask?: string
  /** What a "copy" action copies. */
  text?: string
  url?: string
  /** The action needs a second tap. */
  confirm?: AnswerConfirm
  parkId?: string
  service?: string
}

export interface ActionPair {
  primary?: AnswerAction
  secondary?: AnswerAction
}

const CLOSE: AnswerAction = { kind: 'close', label: 'Close' }
const CANCEL: AnswerAction = { kind: 'cancel', label: 'Cancel', hint: 'Keep things as they are' }
const EXPLAIN_MORE: AnswerAction = { kind: 'explain-more', label: 'Explain more', ask: 'Explain more' }

const openAsk = (name: string, url: string) => `Open ${name} at ${url}`

export function linkAction({ label, url }: AnswerLink): AnswerAction {
  // The label was written by a model, so it stays out of what is sent as the user's own ask.
  return { kind: 'open', label, hint: url, url, ask: `Open ${url}` }
}

/** Returns the buttons of an armed action. */
export function confirmingActions(primary: AnswerAction): Required<ActionPair> {
  if (!primary.confirm) return { primary, secondary: CLOSE }
  const { label, question } = primary.confirm
  const hint = `${question.replace(/\?$/, '')}. This runs now.`
  return { primary: { ...primary, label, hint }, secondary: CANCEL }
}

export function promptDocActions(doc: PromptDoc): Required<ActionPair> {
  const primary: AnswerAction = {
    kind: 'copy',
    label: 'Copy',
    hint: 'Copy the full prompt',
    text: doc.answer,
  }
  if (!doc.openUrl) return { primary, secondary: CLOSE }
  const tool = doc.targetLabel.trim()
  const label = `Open in ${tool}`
  const secondary: AnswerAction = {
    kind: 'open',
    label: tool && label.length <= MAX_LABEL ? label : 'Open',
    hint: `Open ${tool || 'the tool'} with this prompt`,
    url: doc.openUrl,
    ask: openAsk(tool || doc.title || 'prompt', doc.openUrl),
  }
  return { primary, secondary }
}

/** Chooses the card's buttons. A parked ask comes first, since nothing goes on without it. */
export function actionsOf(mirror: IslandState, promptDoc: PromptDoc | undefined): ActionPair {
  const { answerAction, answerDemoAsk: ask, answerHasMore } = mirror
  if (answerAction) {
    return {
      primary: answerAction,
      secondary: { kind: 'decline', label: 'Not now', parkId: answerAction.parkId },
    }
  }
  if (promptDoc) return promptDocActions(promptDoc)
  return {
    primary: ask
      ? { kind: 'do-it', label: actionLabel(ask), hint: ask, ask, confirm: answerConfirm(ask) }
      : undefined,
    secondary: answerHasMore ? EXPLAIN_MORE : undefined,
  }
}
