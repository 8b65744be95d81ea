import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { ACTS_RAN, NEEDS_SIGN_IN } from '../../loop/policy/hands-output.ts'
import type { HandsReceipt } from '../../tools/hands-contract.ts'
import { OBSERVE_MEMBERS } from '../toolset/members.ts'
import { evaluateFinishChecks, type FinishInput, parseFinishInput } from './finish.ts'
import type { Run } from './run.ts'
import type { Ending } from './show-screen.ts'

const OUTPUT_SHOWN_MAX = 200
const READING_ACTS = [...OBSERVE_MEMBERS, 'wait_for', 'assert', 'dom_snapshot', 'highlight']

type RowsBefore = readonly (readonly GuideElement[])[]

const hasWorked = ({ action, error }: HandsReceipt) => !error && !READING_ACTS.includes(action)

/** How many acts of the run have worked. */
export const actsOf = ({ receipts }: Pick<Run, 'receipts'>): number => receipts.filter(hasWorked).length

/** The label of what the last act pressed, if it pressed anything. */
export const lastPressed = ({ receipts }: Run): string | undefined => receipts.findLast(hasWorked)?.pressed

const hasActed = (run: Run) => actsOf(run) > 0

/** The model stopped without saying whether it is done. Unless some act of it worked, that is a failure and not a partial success. */
export function unresolvedEnding(run: Run, summary: string): Ending {
  const { receipts } = run
  const refusal = receipts.findLast(({ error }) => error?.startsWith('gate-deny'))?.error
  if (refusal) return { status: 'failed', error: 'gate_denied', summary: `${summary} (${refusal})` }
  return hasActed(run) && !receipts.at(-1)?.error
    ? { status: 'done', summary, unresolved: true }
    : { status: 'failed', error: 'hands_unresolved', summary }
}

/** The model says that the task is not done, so the step fails even when some acts worked. */
function giveUpEnding(run: Run, summary: string, lacks: unknown): Ending {
  const ending = unresolvedEnding(run, summary)
  if (lacks === 'sign_in' && ending.error !== 'gate_denied')
    return { status: 'failed', error: NEEDS_SIGN_IN, summary }
  if (ending.error === 'gate_denied' || !hasActed(run)) return ending
  return { status: 'failed', error: 'hands_unresolved', summary: `${summary} ${ACTS_RAN}` }
}

/** Why the model's own script does not confirm the finish. The user is never asked to approve a mere check. */
async function scriptMiss({ deps, request }: Run, script: NonNullable<FinishInput['script']>) {
  const language = /^(?:javascript|jxa)$/i.test(script.language ?? '') ? 'JavaScript' : 'AppleScript'
  const result = await deps.computerAct.runAppScript(
    { language, source: script.source, ask: request.task },
    request.signal,
  )
  request.signal.throwIfAborted()
  if (!result.ok)
    return result.reason
      ? `the script was not run, because ${result.reason}`
      : `the script gave no result (${result.error})`
  const expected = script.expect.trim()
  return expected && result.output.includes(expected)
    ? undefined
    : `the script printed "${oneLine(result.output, OUTPUT_SHOWN_MAX)}"`
}

async function checksMiss(run: Run, checks: FinishInput['checks'], rowsBefore: RowsBefore) {
  if (checks.length === 0) return undefined
  const { capture, elements } = await run.screen.observe()
  // Without rows, every "gone" check would hold.
  if (!capture.ok || capture.systemDialog) return 'the screen could not be read'
  const { ok, read } = evaluateFinishChecks(checks, rowsBefore, elements)
  return ok ? undefined : read
}

/** `missed` is what the finish claimed and the screen does not show. A finish without a check is not verified. */
export async function judgeFinish(
  run: Run,
  input: JsonObject,
  rowsBefore: RowsBefore,
): Promise<{ ending: Ending; missed?: string; isVerified?: boolean }> {
  const { wrapUp: summary, checks, script } = parseFinishInput(input)
  if (input.unresolved === true) return { ending: giveUpEnding(run, summary, input.lacks) }
  const missed = (await checksMiss(run, checks, rowsBefore)) ?? (script && (await scriptMiss(run, script)))
  return missed
    ? {
        ending: { status: 'done', summary: `${summary} (not confirmed: ${missed})`, unresolved: true },
        missed,
      }
    : { ending: { status: 'done', summary }, isVerified: checks.length > 0 || !!script }
}
