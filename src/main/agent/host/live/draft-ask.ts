import { isUntouchedFor, type UserIdle } from '../../../desktop/focus/user-idle.ts'
import type { HandedDraft } from '../../../tasks/task-updates.ts'
import type { AskHook } from '../base/deps.ts'

const LOOK_EVERY_MS = 250

interface DraftAskDeps {
  userIdle: UserIdle
  /** Returns the finished draft that Jarn has started this ask for, or undefined for any other ask. */
  takeHandedDraft(said: string): HandedDraft | undefined
  /** Stops an ask for what the user does now. Returns whether it was running. */
  leaveToUser(askId: string): boolean
}

/**
 * Ends the ask that pastes a finished draft when the user comes back before it has done anything: it would take the
 * keyboard from them. The draft then waits for the next pause.
 */
export function draftAskHook({ userIdle, takeHandedDraft, leaveToUser }: DraftAskDeps): AskHook {
  let watched: { askId: string; draft: HandedDraft; timer: NodeJS.Timeout } | undefined

  function endWatch(): void {
    clearInterval(watched?.timer)
    watched = undefined
  }

  function look(): void {
    if (!watched) return
    const { askId, draft } = watched
    const idle = userIdle()
    if (idle.source === 'none' || isUntouchedFor(idle, Date.now() - draft.at)) return
    endWatch()
    if (leaveToUser(askId)) draft.takeBack()
  }

  return {
    beforeAsk({ ask_id, said }) {
      endWatch()
      const draft = takeHandedDraft(said)
      if (draft) watched = { askId: ask_id, draft, timer: setInterval(look, LOOK_EVERY_MS).unref() }
    },
    beforeActing(askId) {
      if (askId !== watched?.askId) return
      look()
      endWatch()
    },
    onEntry(entry) {
      if (entry.t === 'end' && entry.ask_id === watched?.askId) endWatch()
    },
  }
}
