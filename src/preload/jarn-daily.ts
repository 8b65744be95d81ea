/*
 * Builds the object through which a page reaches the daily features: heads-ups, meetings,
 * routines, the clipboard list, timers and notification settings. The methods pass their arguments
 * to `invokeOp` and return its result, while `onHeadsUp` and `onClipboardChanged` hand a listener
 * to `onDomainEvent`. All of it runs under the `background` domain, with channel names from the
 * shared `DAILY_IPC` and `NOTIFY_IPC` tables. No list is kept here, so a page asks for the current
 * one and then follows the events.
 */
import type { ClipboardFilter, ClipboardItem } from '../shared/daily/clipboard.ts'
import type { HeadsUp, MeetingToPrepare } from '../shared/daily/meetings.ts'
import type { NotifySettings } from '../shared/daily/notifications.ts'
import type { JobStep } from '../shared/daily/routines.ts'
import { DAILY_IPC, NOTIFY_IPC } from '../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

export function createJarnDaily({ invokeOp, onDomainEvent }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    prioritize: () => invokeOp(background, DAILY_IPC.prioritize),

    listHeadsUps: () => invokeOp(background, DAILY_IPC.headsUpsList),
    // The listener gets an array of heads-ups, not a single one, so it has to cope with several at
    // once.
    onHeadsUp: (listener: (headsUps: HeadsUp[]) => void) =>
      onDomainEvent(background, DAILY_IPC.headsUpEvent, listener),
    dismissHeadsUp: (key: string) => invokeOp(background, DAILY_IPC.headsUpDismiss, key),
    // A meeting can be joined by its URL alone. `key` is then passed on as undefined.
    joinMeeting: (url: string, key?: string) => invokeOp(background, DAILY_IPC.joinMeeting, url, key),
    prepMeetingBrief: (meeting: MeetingToPrepare) =>
      invokeOp(background, DAILY_IPC.prepMeetingBrief, meeting),
    /** Sets how many minutes before a meeting the user is told, if given, and returns what is in force. */
    headsUpMinutes: (minutes?: number) => invokeOp(background, DAILY_IPC.headsUpMinutes, minutes),

    listRoutines: () => invokeOp(background, DAILY_IPC.routinesList),
    // `enabled` is passed on as undefined when left out and is not turned into false, which keeps
    // a call without a wanted state distinct from a request to switch the routine off.
    toggleRoutine: (presetId: string, enabled?: boolean) =>
      invokeOp(background, DAILY_IPC.routineToggle, presetId, enabled),
    runRoutine: (presetId: string) => invokeOp(background, DAILY_IPC.routineRun, presetId),
    setRoutineTime: (presetId: string, time: string) =>
      invokeOp(background, DAILY_IPC.routineTime, presetId, time),
    stepJob: (jobId: string, step: JobStep) => invokeOp(background, DAILY_IPC.jobStep, jobId, step),

    listClipboard: (filter?: ClipboardFilter) => invokeOp(background, DAILY_IPC.clipboardList, filter),
    onClipboardChanged: (listener: (items: ClipboardItem[]) => void) =>
      onDomainEvent(background, DAILY_IPC.clipboardChangedEvent, listener),
    pinClipboard: (id: string, pinned: boolean) => invokeOp(background, DAILY_IPC.clipboardPin, id, pinned),
    copyClipboard: (id: string) => invokeOp(background, DAILY_IPC.clipboardCopy, id),
    removeClipboard: (id: string) => invokeOp(background, DAILY_IPC.clipboardRemove, id),
    clearClipboard: () => invokeOp(background, DAILY_IPC.clipboardClear),

    quickTimer: (presetId: string, label?: string) =>
      invokeOp(background, DAILY_IPC.timerQuick, presetId, label),
    // The three actions are checked by the compiler only. Neither the string nor the minutes are
    // tested here at run time, and either length may be given without the other.
    pomodoro: (action: 'start' | 'skip' | 'stop', options?: { workMin?: number; breakMin?: number }) =>
      invokeOp(background, DAILY_IPC.timerPomodoro, action, options),
    timerState: () => invokeOp(background, DAILY_IPC.timerState),

    notifySettings: () => invokeOp(background, NOTIFY_IPC.getSettings),
    setNotifySettings: (settings: NotifySettings) => invokeOp(background, NOTIFY_IPC.setSettings, settings),
  }
}
