import type { IslandState } from '../../../../shared/island/state.ts'
import type { LoopEvent, SayEvent } from '../../../../shared/loop/events.ts'
import type { SpokenKind } from '../../../../shared/loop/outcome.ts'
import { isHandleId } from '../../../../shared/loop/plan/ids.ts'
import { movesToTrash, spokenConfirm } from '../../../../shared/loop/wording/confirm/spoken.ts'
import { confirmVerbOf } from '../../../../shared/loop/wording/confirm/verb.ts'
import {
  FIRST_TASK_COACHING_DONE_KEY,
  FIRST_TASK_COACHING_KEY,
} from '../../../reporting/analytics/install-flags.ts'
import type { KeyValueStore } from '../../../storage/key-value-store.ts'
import type { ActionLogEntry } from '../../loop/action-log/entries.ts'

/** "opened Notes", "Notes is in front (w3)", but no address and no path */
const OPENED_RE =
  /^(?:opened (?:a new )?)?(?!it\b|the link\b)([^/\n:]+?)(?: window| is in front\b.*| already shows\b.*| in .*)?$/
/** They name a place on the screen only to the planner. */
const HANDLES = new Set(['front'])
const CONFIRM_LEAD = 'I always check before a step like this.'

export const FIRST_TASK_COACHING_COPY = {
  firstMouse: "I'm using the mouse now. You can stop me at any time.",
  coda: 'That was your first task. Ask me anything, any time.',
  formatFirstTaskConfirmLine: (action: string, target?: string) =>
    `${CONFIRM_LEAD} Okay to ${action}${target ? `: ${target}` : ''}?`,
  firstQuestion: "When I'm not sure, I ask.",
  formatOpeningWindowLine: (name: string) => `Opening ${name}.`,
}

interface CoachingDeps {
  settings: KeyValueStore
  /** Returns whether the character window received the event. */
  deliver(event: LoopEvent): boolean
  updateIsland(patch: IslandState): void
}

const sayEvent = (ask_id: string, kind: SpokenKind, text: string): SayEvent => ({
  ask_id,
  kind: 'say',
  line: { at: Date.now(), kind, text, shown: text },
})

/** Sends the loop's events to the character window. During the user's first task it explains what Jarn does. */
export function createCoachedSender({ settings, deliver, updateIsland }: CoachingDeps) {
  const copy = FIRST_TASK_COACHING_COPY
  const mouseExplained = new Set<string>()
  const isCoaching = () =>
    settings.get(FIRST_TASK_COACHING_KEY) === true && !settings.get(FIRST_TASK_COACHING_DONE_KEY)

  function explainStep(askId: string, line: string): void {
    deliver(sayEvent(askId, 'step', line))
    updateIsland({ workingLabel: line, intent: line })
  }

  function coached(event: LoopEvent): LoopEvent {
    if (event.kind === 'confirm') {
      // A card's own question may be the only place that shows the command which a yes would run.
      if (event.question) return { ...event, question: `${CONFIRM_LEAD} ${event.question}` }
      if (movesToTrash(event)) return { ...event, question: `${CONFIRM_LEAD} ${spokenConfirm(event)}` }
      const target =
        event.target && !HANDLES.has(event.target) && !isHandleId(event.target) ? event.target : undefined
      return { ...event, question: copy.formatFirstTaskConfirmLine(confirmVerbOf(event.effect).verb, target) }
    }
    // The page takes the question itself from the ask's outcome.
    if (event.kind === 'question') explainStep(event.ask_id, copy.firstQuestion)
    if (event.kind === 'answer') {
      settings.set(FIRST_TASK_COACHING_KEY, false)
      settings.set(FIRST_TASK_COACHING_DONE_KEY, true)
      deliver(sayEvent(event.ask_id, 'answer', copy.coda))
      updateIsland({ sessionPeek: copy.coda })
    }
    return event
  }

  return {
    sendLoopEvent: (event: LoopEvent): boolean => deliver(isCoaching() ? coached(event) : event),

    onEntry(entry: ActionLogEntry): void {
      if (!isCoaching()) return
      // A step's own event comes after it, when the mouse has moved.
      const usesMouse = entry.t === 'plan' && entry.plan?.steps.some(({ tool }) => tool === 'computer')
      if (usesMouse && !mouseExplained.has(entry.ask_id)) {
        mouseExplained.add(entry.ask_id)
        explainStep(entry.ask_id, copy.firstMouse)
      }
      // The step event does not name the app that was opened.
      if (entry.t !== 'step' || entry.result.tool !== 'open' || entry.result.error) return
      const name = OPENED_RE.exec(entry.result.out ?? '')?.[1]
      if (name) explainStep(entry.ask_id, copy.formatOpeningWindowLine(name))
    },
  }
}
