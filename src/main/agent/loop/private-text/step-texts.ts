import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { SessionRow } from '../../../../shared/loop/situation.ts'
import { hasUntrusted } from '../../../../shared/safety/untrusted.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { textsIn } from '../../../../shared/util/texts-in.ts'
import { agentName, agentOfRow } from '../../../coding/agent-programs.ts'
import { isTerminalTarget } from '../../../desktop/focus/app-keys.ts'
import { githubSource } from '../../../projects/import/github-source.ts'
import type { Outgoing, ReadText } from '../../../safety/outflow/outflow.ts'
import { isFileRead } from '../plan/shape-steps.ts'
import type { ToolReceipt } from '../tool-contract.ts'

/** These return what the model itself wrote, or nothing that was read. */
const WITHOUT_READS = ['answer', 'guide', 'memory_write']
const WEB_SEARCH = 'web_search'
/** Their whole output was read. That of other tools has what was read in a block for untrusted data, beside Jarn's own words. */
const READERS = ['docs_fetch', 'history_search', 'look', 'screen_history', 'tools_search']
const FAILED_COMMANDS = ['command_failed', 'timeout']
/** Their tools search the user's own data, and send nothing. A draft is read by the user before they send it. */
export const ON_THIS_COMPUTER = ['calendar', 'contacts', 'files', 'mail', 'notes', 'reminders']

const isWebSearch = ({ tool, target, action, input }: LoopStep) =>
  tool === 'service' && [target?.trim(), input.tool, action?.trim()].includes(WEB_SEARCH)

/** "linear" for "linear_get_issue", because a service already has the texts that another of its tools returned. */
const serviceOf = ({ target, input }: LoopStep): string =>
  (target?.trim() || textOr(input.tool, '')).split('_', 1)[0]!

/** Whether a receipt only tells what Jarn did, or why it did nothing. */
function isOwnReceipt(step: LoopStep, { ok, out = '', error = '', data }: ToolReceipt): boolean {
  const { tool } = step
  if (hasUntrusted(out)) return false
  if (tool === 'run') return !ok && !FAILED_COMMANDS.includes(error)
  // The hands tell what they saw.
  if (tool === 'computer') return !data?.receipts
  return !ok || !(READERS.includes(tool) || isFileRead(step))
}

/** What the model learns from a step's result. */
export function readByStep(step: LoopStep, receipt: ToolReceipt): ReadText | undefined {
  const { tool, target = '' } = step
  const { out, data } = receipt
  if (!out || WITHOUT_READS.includes(tool)) return undefined
  const isOwn = isOwnReceipt(step, receipt)
  if (tool === 'docs_fetch') return { text: out, from: textOr(data?.url, target), kind: 'public', isOwn }
  if (isWebSearch(step)) return { text: out, from: WEB_SEARCH, kind: 'public', isOwn }
  if (tool === 'service') return { text: out, from: serviceOf(step) || tool, isOwn }
  const from = data?.from || target || tool
  const isPrinted = tool === 'run' || tool === 'session' || isTerminalTarget(from, '')
  const text = [out, data?.part?.comments].filter(Boolean).join('\n')
  return { text, from, kind: isPrinted ? 'printed' : 'private', isOwn }
}

/** What a step may write into an app, a file or a service. The others name the addresses that they read. */
export const writtenByStep = ({ tool, text, input }: LoopStep): string =>
  ['open', 'docs_fetch', 'look'].includes(tool) ? '' : textsIn([text, input])

/** A coding agent sends what it is told to its model. */
function sentToSession(
  { action, target, text = '', input }: LoopStep,
  rows: readonly SessionRow[],
): Outgoing[] {
  if (!text.trim() || (action !== 'start' && action !== 'send')) return []
  const row = rows.find(({ id }) => id === target)
  const agent =
    action === 'send' && row ? agentOfRow(row) : agentOfRow({ kind: textOr(input.agent ?? input.kind, '') })
  return [agent ? { to: 'service', name: agentName(agent), text } : { to: 'command', line: text }]
}

/** A stored command gets its values at once. Its id holds its kind. */
function sentByAppCommand(id: string, values: string): Outgoing[] {
  if (!values) return []
  if (id.includes(':webroute:')) return [{ to: 'service', name: id.split(':')[0]!, text: values }]
  return id.includes(':cli:') ? [{ to: 'command', line: values }] : []
}

/** What a step sends to the outside. What the computer tool types is judged when it is typed. */
export function sentByStep(step: LoopStep, sessions: readonly SessionRow[]): Outgoing[] {
  const { tool, target = '', text = '', input, effect } = step
  switch (tool) {
    case 'open':
      return [input.search ? { to: 'search', text: target } : { to: 'address', address: target }]
    case 'docs_fetch':
      return [target, text, textOr(input.url, '')].map((address) => ({
        to: 'address',
        address: address.includes('://') ? address : `https://${address.trim()}`,
      }))
    case 'projects': {
      const source = step.action === 'import' && githubSource(target)
      return source ? [{ to: 'address', address: source.address }] : []
    }
    case 'run':
      return [{ to: 'command', line: text.trim() || target }]
    case 'computer':
      return sentByAppCommand(textOr(input.command, ''), textsIn(input.params))
    case 'session':
      return sentToSession(step, sessions)
    case 'service':
      if (isWebSearch(step)) return [{ to: 'search', text: textsIn(input) }]
      if (ON_THIS_COMPUTER.includes(serviceOf(step))) return []
      // The service's own card shows what a write sends.
      return effect === 'read' ? [{ to: 'service', name: serviceOf(step), text: textsIn(input) }] : []
    default:
      return []
  }
}
