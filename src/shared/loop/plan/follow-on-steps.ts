/** Steps that the loop adds by itself after a step has run. */
import { textOr } from '../../util/json.ts'
import { isWebLink } from './ids.ts'
import { channelOf, type LoopStep } from './loop-plan.ts'

interface Receipt {
  ok: boolean
  out?: string
  data?: { id?: unknown; url?: unknown; serving?: unknown }
}

const LINK_IN_TEXT = /https?:\/\/[^\s<>()[\]`]+/i
const LOCAL_LINK = /^https?:\/\/(?:(?:[\w-]+\.)*localhost|127(?:\.\d+){3}|0\.0\.0\.0|\[::1\])(?:[:/?#]|$)/i

function linkFrom(step: LoopStep, receipt: Receipt | null | undefined): string | null {
  if (!receipt?.ok) return null
  const url = textOr(receipt.data?.url, '')
  if (step.tool === 'session') return receipt.data?.serving === true && isWebLink(url) ? url : null
  if (isWebLink(url)) return url
  return LINK_IN_TEXT.exec(receipt.out ?? '')?.[0].replace(/[.,;:'"]+$/, '') ?? null
}

export function thenStep(
  kind: string,
  id: string,
  previous: LoopStep,
  receipt: Receipt | null | undefined,
): LoopStep | null {
  const step = (given: Pick<LoopStep, 'tool' | 'action' | 'target' | 'input' | 'effect'>): LoopStep => ({
    id,
    uses: [],
    after: [],
    wait_for: [],
    done_when: [],
    channel: channelOf(given),
    ...given,
  })
  if (kind === 'open_link') {
    const target = linkFrom(previous, receipt)
    if (!target) return null
    return step({
      tool: 'open',
      target,
      input: LOCAL_LINK.test(target) ? { new: true } : {},
      effect: 'change',
    })
  }
  if (kind !== 'read' || !receipt?.ok) return null
  if (previous.tool === 'open') return step({ tool: 'look', target: 'front', input: {}, effect: 'read' })
  const session = previous.tool === 'session' && (textOr(receipt.data?.id, '') || previous.target)
  return session
    ? step({ tool: 'session', action: 'read', target: session, input: {}, effect: 'read' })
    : null
}
