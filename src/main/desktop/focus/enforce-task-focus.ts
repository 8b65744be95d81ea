import { type AppRef, labelOf } from './same-app.ts'
import type { TaskFocusPin } from './task-focus-pin.ts'
import { judgeTaskFocus, type TaskFocusRefusal, taskFocusRefusal } from './task-focus-verdict.ts'

const REACTIVATE_SETTLE_MS = 350
/** Text that is refused in one app more often than this ends the task. */
export const TASK_FOCUS_REFUSAL_CAP = 3

interface EnforceTaskFocusDeps {
  pin: TaskFocusPin
  /** The input writes text. */
  textInput: boolean
  /** The input has passed the check of the window that was observed. */
  guarded: boolean
  frontmost(): Promise<AppRef>
  activate(target: AppRef): Promise<unknown>
  isJarn(app: AppRef): boolean
  wait(ms: number): Promise<unknown>
  /** One record shared by all checks of the same input. */
  once: { reactivated?: boolean }
  log(line: string): void
  /** The user is using the computer right now. */
  userActive?(): boolean
  settleMs?: number
}

/** Allows a task's input (null) only into the task's app, and reactivates that app once. */
export async function enforceTaskFocus(deps: EnforceTaskFocusDeps): Promise<TaskFocusRefusal | null> {
  const { pin, textInput, guarded, isJarn, once, settleMs = REACTIVATE_SETTLE_MS } = deps
  const log = (line: string) => deps.log(`[jarn-focus] task pin${line}`)
  if (!pin.armed()) return null

  async function judge() {
    const front = await deps.frontmost()
    const facts = { isJarn: isJarn(front), reactivated: once.reactivated === true }
    const verdict = judgeTaskFocus(pin.snapshot(), front, facts, { textInput, guarded })
    return { front, ...facts, verdict }
  }

  let { front, isJarn: isOwn, verdict } = await judge()
  if (verdict.kind === 'refuse' && verdict.reason !== 'wrong-app' && textInput) {
    const count = pin.noteUnchosenRefusal(front)
    const app = labelOf(front) || 'another app'
    log(`: text refused in "${app}" (not chosen by this task), ${count} in a row`)
    const refusal = taskFocusRefusal(verdict)
    if (count <= TASK_FOCUS_REFUSAL_CAP) return refusal
    const home = labelOf(verdict.target) || 'the app I was working in'
    const focusStopLine = `Something keeps taking the front away from ${home}, so I stopped. Close or hide ${app} and ask me again.`
    return { ...refusal, focusStopLine }
  }

  if (verdict.kind === 'reactivate') {
    const { target } = verdict
    const app = labelOf(front) || '?'
    if (!isOwn && deps.userActive?.()) {
      log(`: "${app}" is in front and the user is using it; not taking the front, the input waits`)
      return taskFocusRefusal({ kind: 'refuse', reason: 'wrong-app', target, front })
    }
    once.reactivated = true
    log(`: "${app}" is in front, bringing "${labelOf(target)}" back before the input`)
    await deps.activate(target).catch(() => {})
    await deps.wait(settleMs)
    ;({ front, verdict } = await judge())
  }

  if (verdict.kind !== 'refuse') return null
  const { reason, target } = verdict
  log(` refused ${JSON.stringify({ reason, front: front.name, target: target?.name ?? null })}`)
  return taskFocusRefusal(verdict)
}
