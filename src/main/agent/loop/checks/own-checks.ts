/*
 * Derives the checks that a step must pass from the step and the receipt of its tool, and adjusts
 * planned checks to what really happened. ownChecks picks the rules by tool; an empty list means
 * that the step has nothing to prove this way. Throughout, what the receipt reports, such as an id
 * or a real path, goes before what the step named. hostedCheck and writtenFileCheck take a planned
 * check and return it unchanged unless the receipt shows that it should be read elsewhere.
 */
import { closesApp, type LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { CheckSpec } from '../../../../shared/loop/plan/wire-plan.ts'
import { SITUATION_ID } from '../../../../shared/loop/situation.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { namesSameApp } from '../../names/similarity.ts'
import { looksLikeUrl, urlKey } from '../../names/url-key.ts'
import { fileActionOf } from '../plan/shape-steps.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import { closeTabsOf } from './close-tabs.ts'
import { dataText } from './reading.ts'

const check = (kind: string, target = '', value = ''): CheckSpec[] => [{ kind, target, value }]

function openChecks(step: LoopStep, receipt: ToolReceipt): CheckSpec[] {
  if (closesApp(step)) return check('task_state', step.id, 'closed')
  // A search's target is its words, and the receipt names the address that was opened for them.
  const target = step.input.search ? dataText(receipt, 'url') : (step.target ?? '')
  const isUrl = looksLikeUrl(target)
  // An address is no name for something in front, and an unread receipt cannot vouch for the
  // target, so in both cases only an id or app from the receipt gives a front check.
  const opened =
    dataText(receipt, 'id') || dataText(receipt, 'app') || (isUrl || receipt.data?.unread ? '' : target)
  const inFront = opened ? check('front_is', opened) : []
  if (!isUrl || receipt.data?.link === true) return inFront
  const landed = dataText(receipt, 'url')
  // A landing elsewhere on the same host is accepted: for a.test/docs that ended on
  // a.test/docs/intro, the latter is checked. On another host, the planned address stays the one
  // to check.
  const sameHost = landed !== '' && urlKey(landed)?.host === urlKey(target)?.host
  return [...inFront, ...check('url_is', 'front', sameHost ? landed : target)]
}

function sessionChecks(step: LoopStep, receipt: ToolReceipt): CheckSpec[] {
  const id = dataText(receipt, 'id')
  const state = dataText(receipt, 'task_state')
  if (step.action === 'focus') return check('front_is', id || step.target)
  if (step.action !== 'send' && step.action !== 'start') return []
  // The order matters from here: a new session that has the focus is proved by being in front,
  // then a reported serving or read state counts, and session_got is the last resort.
  if (step.action === 'start' && id && receipt.data?.focused === true) return check('front_is', id)
  if (state === 'serving' || state === 'read') return check('task_state', step.id, state)
  if (step.action === 'send') return check('session_got', id || step.target)
  if (receipt.data?.handoff_verified === true) return check('task_state', step.id, 'started')
  return check('session_got', dataText(receipt, 'path') || id || step.target)
}

function fileChecks(step: LoopStep, receipt: ToolReceipt): CheckSpec[] {
  const path = dataText(receipt, 'path')
  const action = fileActionOf(step)
  if (action === 'write' || action === 'edit') return check('file_is', path || step.target, 'changed')
  if (action === 'trash') return check('file_is', path || step.target, 'gone')
  // These actions get a check only when the receipt gives a path; the step's target does not stand
  // in for it.
  return path && ['mkdir', 'move', 'rename', 'screenshot'].includes(action)
    ? check('file_is', path, 'exists')
    : []
}

/** The file for which the step's last action waited. What a step does after a download must be seen by itself. */
function downloadOf({ input }: LoopStep, receipt: ToolReceipt): string {
  // With a wait_download followed by a click, the click is last and no file check results.
  const last = objectsOf(input.do).at(-1)
  return last?.wait_download ? dataText(receipt, 'downloadedPath') : ''
}

/** The checks that prove a step's effect whatever the plan asks for. */
export function ownChecks(step: LoopStep, receipt: ToolReceipt): CheckSpec[] {
  switch (step.tool) {
    case 'open':
      return openChecks(step, receipt)
    case 'session':
      return sessionChecks(step, receipt)
    case 'files':
      return fileChecks(step, receipt)
    case 'service':
      return step.effect === 'read' ? [] : check('service_readback', step.id)
    case 'run':
      return check('command_ok', step.id)
    case 'computer': {
      const download = downloadOf(step, receipt)
      // A step can close tabs and end on a download, so both checks may apply.
      return [
        ...(closeTabsOf(step) ? check('task_state', step.id, 'closed') : []),
        ...(download ? check('file_is', download, 'exists') : []),
      ]
    }
    case 'guide':
    case 'delegate':
      return step.action === 'status' || step.action === 'changes'
        ? []
        : check('task_state', step.id, 'started')
    case 'answer':
      return check('artifact_is', step.id)
    case 'memory_write':
      return step.action === 'save' ? check('memory_has', dataText(receipt, 'id') || step.text) : []
    default:
      return []
  }
}

/** For an app that runs inside another app, the check to read on the host app instead. */
export function hostedCheck(planned: CheckSpec, receipt: ToolReceipt): CheckSpec {
  // Only checks on what is in front or which window exists move to the host. A target that is a
  // situation id already points at one exact thing, so it is left alone, as is a name that is not
  // the hosted app's. The receipt's title fills an empty value, so that the host's window can
  // still be told apart.
  const hosted = dataText(receipt, 'hosted')
  const host = dataText(receipt, 'app')
  const target = planned.target.trim()
  if (!hosted || !host || (planned.kind !== 'front_is' && planned.kind !== 'window_exists')) return planned
  if (SITUATION_ID.test(target) || !namesSameApp(target, hosted)) return planned
  return { kind: planned.kind, target: host, value: planned.value || dataText(receipt, 'title') }
}

/** For the file that a step wrote, the check to read on its real path: it may have got an ending or another folder. */
export function writtenFileCheck(step: LoopStep, planned: CheckSpec, receipt: ToolReceipt): CheckSpec {
  const path = dataText(receipt, 'path')
  const writes = step.tool === 'files' && ['write', 'edit', 'mkdir'].includes(fileActionOf(step))
  // Only a check on the step's own target is redirected; one that names another file keeps its
  // target.
  return writes && path && planned.kind === 'file_is' && planned.target === step.target?.trim()
    ? { ...planned, target: path }
    : planned
}
