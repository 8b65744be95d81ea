import { isUntouchedFor, type UserIdle } from '../../../desktop/focus/user-idle.ts'
import type { Lifecycle } from '../../../lifecycle/lifecycle.ts'
import type { HandedDraft } from '../../../tasks/task-updates.ts'
import type { AskHook } from '../base/deps.ts'

const LOOK_EVERY_MS = 250
/** The user may have come back to stop the ask, by Escape or with the mouse. */
const STOP_WITHIN_MS = 2000

interface DraftAskDeps {
  lifecycle: Pick<Lifecycle, 'onCleanUp'>
  userIdle: UserIdle
  /** Returns the finished draft that Jarn has started this ask for, or undefined for any other ask. */
  takeHandedDraft(said: string): HandedDraft | undefined
  /** Stops an ask for what the user does now. Returns whether it was running. */
  leaveToUser(askId: string): boolean
}

/**
 * Ends the ask that pastes a finished draft when the user comes back before it has done anything: it would take the
 * keyboard from them. The draft then waits for the next pause, as it does when another ask replaces this one or Jarn
 * quits. After a stop by the user, it is not pasted any more.
 */
export function draftAskHook({ lifecycle, userIdle, takeHandedDraft, leaveToUser }: DraftAskDeps): AskHook {
  /** The ask, until it acts or ends. */
  let watched: { askId: string; draft: HandedDraft; timer: NodeJS.Timeout } | undefined

  function endWatch(): void {
    clearInterval(watched?.timer)
    watched = undefined
  }

  function takeBack(): void {
    const draft = watched?.draft
    endWatch()
    draft?.takeBack()
  }

  function isUserBack({ at }: HandedDraft): boolean {
    const idle = userIdle()
    return idle.source !== 'none' && !isUntouchedFor(idle, Date.now() - at)
  }

  function leave(): void {
    if (watched && leaveToUser(watched.askId)) takeBack()
  }

  function look(): void {
    if (!watched || !isUserBack(watched.draft)) return
    clearInterval(watched.timer)
    watched.timer = setTimeout(leave, STOP_WITHIN_MS).unref()
  }

  lifecycle.onCleanUp('finish', 'agent', leave)

  return {
    beforeAsk({ ask_id, said }) {
      takeBack()
      const draft = takeHandedDraft(said)
      if (draft) watched = { askId: ask_id, draft, timer: setInterval(look, LOOK_EVERY_MS).unref() }
    },
    beforeActing(askId) {
      if (askId !== watched?.askId) return
      if (isUserBack(watched.draft)) leave()
      endWatch()
    },
    onUserStop(askId) {
      if (askId === watched?.askId) endWatch()
    },
    onEntry(entry) {
      if (entry.t !== 'end' || entry.ask_id !== watched?.askId) return
      // The user's own stop has ended the watch before.
      if (entry.status === 'stopped') takeBack()
      else endWatch()
    },
  }
}
