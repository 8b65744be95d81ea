import { upstreamOf } from '../../../../shared/loop/plan/dependencies.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { CheckSpec } from '../../../../shared/loop/plan/wire-plan.ts'
import { isActingTool } from '../../../../shared/loop/steps.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { claimsWork } from '../policy/claimed-work.ts'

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

function acts(step: LoopStep): boolean {
  if (step.tool === 'session') return step.action !== 'read'
  if (step.tool === 'files') return !isFileRead(step)
  return step.tool === 'computer' || step.tool === 'open'
}

/** Makes a look without dependencies wait for the latest acting step before it, unless that forms a cycle. */
export function sequencePostActLooks(steps: LoopStep[]): LoopStep[] {
  const sequenced = [...steps]
  for (const [index, step] of steps.entries()) {
    if (step.tool !== 'look' || step.after.length > 0) continue
    const acting = steps.slice(0, index).findLast(acts)
    if (acting && !upstreamOf(acting, sequenced).has(step.id))
      sequenced[index] = { ...step, after: [acting.id] }
  }
  return sequenced.every((step, index) => step === steps[index]) ? steps : sequenced
}

/** Makes an answer which says that something was done wait for the plan's changes, since one of them may fail. */
export const holdClaims = (steps: LoopStep[]): LoopStep[] =>
  steps.map((step) => {
    if (step.tool !== 'answer' || !claimsWork(step.text)) return step
    const upstream = upstreamOf(step, steps)
    const changes = steps.filter(
      (other) =>
        isActingTool(other.tool) &&
        other.tool !== 'open' &&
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

/** Whether the plan starts a command in a session and never reads back what it did. */
export function uncheckedCommand(steps: readonly LoopStep[]): boolean {
  const start = steps.findIndex(
    (step) => step.tool === 'session' && step.action === 'start' && step.text && step.done_when.length === 0,
  )
  return start >= 0 && !steps.slice(start + 1).some(readsBack)
}
