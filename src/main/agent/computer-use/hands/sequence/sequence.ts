import type { JsonObject } from '../../../../../shared/util/json.ts'
import type { Run } from '../run.ts'

/** The state of one sequence of acts. */
export interface Sequence {
  readonly run: Run
  /** The app that the sequence was written for. */
  readonly app: string
  /** The text that was last typed into a field that a button or Return would submit. */
  filledText?: string
  /** The name of the field that holds the `filledText`. */
  filledField?: string | undefined
  /** The `filledText` that a press has already sent, or that belongs to no form of a page. */
  submittedText?: string
  inputEmitted: boolean
  zoomFrameRef?: string
  domSnapshot?: JsonObject
}

export interface StepFailure {
  ok: false
  code: string
  hint: string
}

export type StepResult = StepFailure | { ok: true; verified: boolean; note?: string }

export const DONE: StepResult = { ok: true, verified: true }

export const failure = (code: string, hint: string): StepFailure => ({ ok: false, code, hint })

/** Observes again. The rest of the sequence must not run in another app or behind a system dialog. */
export async function refreshRows(
  { run, app }: Sequence,
  how: 'fresh' | 'observe' = 'fresh',
): Promise<StepFailure | undefined> {
  const { capture, app: front } = await run.screen[how]()
  if (!capture.ok) return failure('capture_failed', 'The screen could not be read again.')
  if (capture.systemDialog) return failure('system_dialog', capture.systemDialog.line)
  return front === app ? undefined : failure('front_changed', `${front} is in front now, not ${app}.`)
}
