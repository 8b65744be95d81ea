import { contentTextOf } from '../../../../shared/loop/plan/content-text.ts'
import { upstreamOf } from '../../../../shared/loop/plan/dependencies.ts'
import { isFilePath } from '../../../../shared/loop/plan/ids.ts'
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import { closesApp, type LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { referencedIds } from '../../../../shared/loop/plan/references.ts'
import type { CheckSpec } from '../../../../shared/loop/plan/wire-plan.ts'
import { isActingTool } from '../../../../shared/loop/steps.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { claimsWork } from '../policy/claimed-work.ts'
import type { ReceiptData, ToolReceipt } from '../tool-contract.ts'

export const READ_ONLY_FILES_ACTIONS: readonly string[] = ['read', 'list', 'find']

const lowerText = (value: unknown): string => trimmedText(value).toLowerCase()

export const fileActionOf = (step: LoopStep): string =>
  lowerText(step.action || step.input.action) || (step.text && step.target ? 'write' : 'read')

export const isFileRead = (step: LoopStep): boolean =>
  step.tool === 'files' && READ_ONLY_FILES_ACTIONS.includes(fileActionOf(step))

function describesOwnResult(step: LoopStep, check: CheckSpec): boolean {
  const target = lowerText(step.target)
  const isUrl = /^https?:\/\//.test(target)
  const host = isUrl ? siteHost(target) : ''
  const checkTarget = lowerText(check.target)
  const value = lowerText(check.value).replace(/^(?:[a-z][a-z\d+.-]*:\/\/)?(?:www\.)?/, '')
  switch (check.kind) {
    case 'url_is':
      return (
        !!host &&
        !!value &&
        (host.includes(value.split('/')[0]!) || value.includes(host) || target.includes(value))
      )
    case 'front_is':
      return [lowerText(step.input.app), isUrl ? '' : target].some(
        (app) => app !== '' && (app === checkTarget || app === value),
      )
    case 'text_visible':
      return !!host && ['', 'front', target].includes(checkTarget)
    default:
      return false
  }
}

/** An open step would wait forever for its own result, so such conditions become checks of its outcome. */
export function relocateSelfOpenWaitFor(step: LoopStep): LoopStep {
  if (step.tool !== 'open' || step.after.length > 0) return step
  const own = step.wait_for.filter((check) => describesOwnResult(step, check))
  if (own.length === 0) return step
  return {
    ...step,
    wait_for: step.wait_for.filter((check) => !own.includes(check)),
    done_when: [...step.done_when, ...own],
  }
}

const changesFiles = (step: LoopStep): boolean => step.tool === 'files' && !isFileRead(step)

function acts(step: LoopStep): boolean {
  if (step.tool === 'session') return step.action !== 'read'
  return changesFiles(step) || step.tool === 'computer' || step.tool === 'open'
}

/** Makes these steps wait for the latest such change before them, unless they have dependencies or that forms a cycle. */
function afterLatest(
  change: (earlier: LoopStep, step: LoopStep) => boolean,
  steps: LoopStep[],
  follows: (step: LoopStep) => boolean,
): LoopStep[] {
  const sequenced = [...steps]
  for (const [index, step] of steps.entries()) {
    if (!follows(step) || step.after.length > 0) continue
    const latest = steps.slice(0, index).findLast((earlier) => change(earlier, step))
    if (latest && !upstreamOf(latest, sequenced).has(step.id))
      sequenced[index] = { ...step, after: [latest.id] }
  }
  return sequenced.every((step, index) => step === steps[index]) ? steps : sequenced
}

/** Makes a look without dependencies wait for the latest acting step before it. */
export const sequencePostActLooks = (steps: LoopStep[]): LoopStep[] =>
  afterLatest(acts, steps, ({ tool }) => tool === 'look')

const usesFiles = (step: LoopStep): boolean =>
  isFileRead(step) || (step.tool === 'open' && isFilePath(step.target ?? ''))

/** Whether the change may concern the file or folder that the step uses. Names and references can mean any path. */
function mayConcern({ target = '', input }: LoopStep, { target: used = '' }: LoopStep): boolean {
  const changed = [target, trimmedText(input.to) || target, ...listOf(input.also).map(trimmedText)]
  if (![used, ...changed].every(isFilePath)) return true
  return changed.some((path) => path.startsWith(used) || used.startsWith(path))
}

/** Makes reading or opening a file wait for the latest change before it that may concern that file. */
export const sequenceFileUses = (steps: LoopStep[]): LoopStep[] =>
  afterLatest((earlier, step) => changesFiles(earlier) && mayConcern(earlier, step), steps, usesFiles)

/** Makes a step wait for the steps of its plan whose output it quotes, unless that forms a cycle. */
export function awaitQuoted(steps: LoopStep[], interpretation?: PlanInterpretation): LoopStep[] {
  const waiting = [...steps]
  for (const [index, step] of steps.entries()) {
    const texts = [
      step.target,
      step.text,
      step.input,
      contentTextOf(step, interpretation),
      step.wait_for,
      step.done_when,
    ]
    const quoted = new Set(referencedIds(texts))
    const missing = waiting.filter(
      (other) =>
        quoted.has(other.id) &&
        other.id !== step.id &&
        !upstreamOf(step, waiting).has(other.id) &&
        !upstreamOf(other, waiting).has(step.id),
    )
    if (missing.length > 0)
      waiting[index] = { ...step, after: [...step.after, ...missing.map(({ id }) => id)] }
  }
  return waiting
}

/** Makes an answer which says that something was done wait for the plan's changes, since one of them may fail. */
export const holdClaims = (steps: LoopStep[]): LoopStep[] =>
  steps.map((step) => {
    if (step.tool !== 'answer' || !claimsWork(step.text)) return step
    const upstream = upstreamOf(step, steps)
    const changes = steps.filter(
      (other) =>
        isActingTool(other.tool) &&
        (other.tool !== 'open' || closesApp(other)) &&
        other.effect !== 'read' &&
        !upstream.has(other.id) &&
        !upstreamOf(other, steps).has(step.id),
    )
    return changes.length > 0 ? { ...step, after: [...step.after, ...changes.map(({ id }) => id)] } : step
  })

export const normalizeStepEffect = (step: LoopStep): LoopStep =>
  isFileRead(step) && step.effect !== 'read' ? { ...step, effect: 'read' } : step

function readsBack(step: LoopStep): boolean {
  if (step.tool === 'session') return step.action === 'read'
  if (step.tool === 'files') return ['read', 'list'].includes(fileActionOf(step))
  return step.tool === 'answer' || step.tool === 'look'
}

/** Whether the step starts a coding agent, which works on its own and tells when it ends. */
const startsAgent = ({ input }: LoopStep) => textOr(input.agent, 'shell') !== 'shell'

/** Whether only a command's output tells how it ended. Of one that still runs, the user is told later. */
function endsUnknown(step: LoopStep, { is_running: isRunning, exit_code: code }: ReceiptData = {}): boolean {
  if (step.tool !== 'session' || !step.text || step.done_when.length > 0 || isRunning) return false
  return step.action === 'start' ? !startsAgent(step) : step.action === 'send' && code === null
}

/** Whether the plan runs a command in a session and never reads back what it did. */
export function uncheckedCommand(
  steps: readonly LoopStep[],
  receipts: ReadonlyMap<string, ToolReceipt>,
): boolean {
  const command = steps.findIndex((step) => endsUnknown(step, receipts.get(step.id)?.data))
  return command >= 0 && !steps.slice(command + 1).some(readsBack)
}
