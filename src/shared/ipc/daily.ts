/*
 * Names and types the background domain's operations and events for timers, reminders, meetings,
 * routines, the clipboard, notifications, operation reports and result checks. The constants hold
 * the names, and the declaration at the end ties them to argument and result types. A page's
 * request goes out as an op name with arguments, and the main process reports changes through the
 * events. Both use the domain's one channel, so these strings are names inside an envelope and not
 * channels of their own.
 */
import type { ClipboardCopyResult, ClipboardFilter, ClipboardItem } from '../daily/clipboard.ts'
import type {
  HeadsUp,
  HeadsUpSetting,
  JoinResult,
  MeetingToPrepare,
  PrepBriefResult,
} from '../daily/meetings.ts'
import type { NotifyOpened, NotifySettings, ReminderRequest, ReminderResult } from '../daily/notifications.ts'
import type {
  DeliveryState,
  OperationOutcome,
  OperationReport,
  OperationsSnapshot,
} from '../daily/operations.ts'
import type { PrioritizeResult } from '../daily/priorities.ts'
import type { JobStep, RoutinePresetView, RoutineResult, RoutineRunResult } from '../daily/routines.ts'
import type { JobCommandResult } from '../daily/scheduled-job.ts'
import type {
  TimerCancelResult,
  TimerEntry,
  TimerRequest,
  TimerSelector,
  TimerSetResult,
} from '../daily/timers/entry.ts'
import type { PomodoroView, TimerSnapshot } from '../daily/timers/quick.ts'

/**
 * `as const` is needed here and below: an interface accepts a computed key only if its type is a
 * literal, and a plain string would not compile.
 */
export const TIMER_IPC = {
  set: 'jarn:timer:set',
  cancel: 'jarn:timer:cancel',
  list: 'jarn:timer:list',
  reminderCreate: 'jarn:reminder:create',
} as const

/**
 * The two names that end in `Event` are sent by the main process and belong in `BackgroundEvents`;
 * the others are ops.
 */
export const DAILY_IPC = {
  prioritize: 'jarn:daily:prioritize',
  prepMeetingBrief: 'jarn:daily:prepMeetingBrief',
  joinMeeting: 'jarn:daily:joinMeeting',
  headsUpsList: 'jarn:daily:headsUps:list',
  headsUpDismiss: 'jarn:daily:headsUps:dismiss',
  headsUpEvent: 'jarn:daily:headsUp',
  headsUpMinutes: 'jarn:daily:headsUps:minutes',
  routinesList: 'jarn:daily:routines:list',
  routineToggle: 'jarn:daily:routines:toggle',
  routineRun: 'jarn:daily:routines:run',
  routineTime: 'jarn:daily:routines:time',
  jobStep: 'jarn:daily:jobs:step',
  clipboardList: 'jarn:daily:clipboard:list',
  clipboardPin: 'jarn:daily:clipboard:pin',
  clipboardCopy: 'jarn:daily:clipboard:copy',
  clipboardRemove: 'jarn:daily:clipboard:remove',
  clipboardClear: 'jarn:daily:clipboard:clear',
  clipboardChangedEvent: 'jarn:daily:clipboard:changed',
  timerQuick: 'jarn:daily:timer:quick',
  timerPomodoro: 'jarn:daily:timer:pomodoro',
  timerState: 'jarn:daily:timer:state',
} as const

/**
 * `speak` and `opened` are events to the page, the other three are ops.
 */
export const NOTIFY_IPC = {
  getSettings: 'jarn:notify:getSettings',
  setSettings: 'jarn:notify:setSettings',
  takeSpoken: 'jarn:notify:takeSpoken',
  speak: 'jarn:notify:speak',
  opened: 'jarn:notify:opened',
} as const

export const OPERATIONS_IPC = {
  get: 'jarn:operations:get',
  publish: 'jarn:operations:publish',
  deliver: 'jarn:operations:deliver',
  acknowledge: 'jarn:operations:acknowledge',
  update: 'jarn:operations:update',
} as const

/**
 * `changed` is the event here; the rest are ops.
 */
export const RESULT_CHECKS_IPC = {
  quiet: 'jarn:resultChecks:quiet',
  mentioned: 'jarn:resultChecks:mentioned',
  mark: 'jarn:resultChecks:mark',
  changed: 'jarn:resultChecks:changed',
} as const

/** Whether this is a bad moment to bring something up. A meeting is not looked for on a locked screen. */
interface ResultCheckQuiet {
  locked: boolean
  /**
   * False proves nothing while `locked` is true, because no meeting was looked for then.
   */
  inMeeting: boolean
  reasons: string[]
}

/**
 * These tables are merged with the entries that other areas add to the background domain, so a
 * name must be unique there: declaring it again with another type does not compile.
 */
declare module './ipc.ts' {
  interface BackgroundOps {
    [TIMER_IPC.set]: (request: TimerRequest) => TimerSetResult
    [TIMER_IPC.cancel]: (which?: TimerSelector) => TimerCancelResult
    [TIMER_IPC.list]: () => TimerEntry[]
    [TIMER_IPC.reminderCreate]: (request: ReminderRequest) => ReminderResult
    [DAILY_IPC.prioritize]: () => PrioritizeResult
    [DAILY_IPC.prepMeetingBrief]: (meeting: MeetingToPrepare) => PrepBriefResult
    [DAILY_IPC.joinMeeting]: (url: string, key?: string) => JoinResult
    [DAILY_IPC.headsUpsList]: () => HeadsUp[]
    [DAILY_IPC.headsUpDismiss]: (key: string) => boolean
    /** Sets the minutes when they are given, and looks into the calendar again. */
    [DAILY_IPC.headsUpMinutes]: (minutes?: number) => HeadsUpSetting
    [DAILY_IPC.routinesList]: () => RoutinePresetView[]
    [DAILY_IPC.routineToggle]: (presetId: string, enabled?: boolean) => RoutineResult
    [DAILY_IPC.routineRun]: (presetId: string) => RoutineRunResult
    /** `time` is a time of day, such as "08:30". */
    [DAILY_IPC.routineTime]: (presetId: string, time: string) => RoutineResult
    [DAILY_IPC.jobStep]: (jobId: string, step: JobStep) => JobCommandResult
    [DAILY_IPC.clipboardList]: (filter?: ClipboardFilter) => ClipboardItem[]
    [DAILY_IPC.clipboardPin]: (id: string, pinned: boolean) => boolean
    [DAILY_IPC.clipboardCopy]: (id: string) => ClipboardCopyResult
    [DAILY_IPC.clipboardRemove]: (id: string) => boolean
    [DAILY_IPC.clipboardClear]: () => void
    [DAILY_IPC.timerQuick]: (presetId: string, label?: string) => TimerSetResult
    /**
     * One op serves the three actions, and the type accepts `options` with each of them. Either
     * length may be given alone, as in `{ workMin: 50 }`.
     */
    [DAILY_IPC.timerPomodoro]: (
      action: 'start' | 'skip' | 'stop',
      options?: { workMin?: number; breakMin?: number },
    ) => PomodoroView
    [DAILY_IPC.timerState]: () => TimerSnapshot
    [NOTIFY_IPC.getSettings]: () => NotifySettings
    /**
     * Takes just the fields to change, but the result is typed as the full settings.
     */
    [NOTIFY_IPC.setSettings]: (next: Partial<NotifySettings>) => NotifySettings
    [NOTIFY_IPC.takeSpoken]: () => string[]
    [OPERATIONS_IPC.get]: () => OperationsSnapshot
    /**
     * The result can be null instead of an outcome, so test for that before reading it.
     */
    [OPERATIONS_IPC.publish]: (report: OperationReport) => OperationOutcome | null
    [OPERATIONS_IPC.deliver]: (ids: readonly string[], state: DeliveryState) => number
    [OPERATIONS_IPC.acknowledge]: (operationId: string) => number
    [RESULT_CHECKS_IPC.quiet]: (options?: { selfMicOpen?: boolean }) => ResultCheckQuiet
    [RESULT_CHECKS_IPC.mentioned]: () => string[]
    /**
     * Works in both directions: `mentioned` set to false is a valid request too.
     */
    [RESULT_CHECKS_IPC.mark]: (ids: readonly string[], mentioned: boolean) => boolean
  }
  interface BackgroundEvents {
    [DAILY_IPC.headsUpEvent]: (headsUps: HeadsUp[]) => void
    /**
     * The payload does not say which `ClipboardFilter` applies, so a page that listed with one
     * cannot tell from the event whether these items match it.
     */
    [DAILY_IPC.clipboardChangedEvent]: (items: ClipboardItem[]) => void
    [NOTIFY_IPC.speak]: (line: string) => void
    [NOTIFY_IPC.opened]: (notice: NotifyOpened) => void
    /**
     * Carries the same type as `get` returns, so a page can read once and then replace its copy
     * with each event.
     */
    [OPERATIONS_IPC.update]: (snapshot: OperationsSnapshot) => void
    [RESULT_CHECKS_IPC.changed]: (mentioned: string[]) => void
  }
}
