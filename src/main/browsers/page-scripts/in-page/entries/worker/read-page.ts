import { SECURE_ROLE, type WorkerPageRead, type WorkerPageRow } from '../../../contract.ts'
import { stored } from '../../page-state.ts'
import frameSnapshot from '../frame-snapshot.ts'
import dialogs from './dialogs.ts'
import identify from './identify.ts'

const HREF_MAX = 200

/** Leaves out a query, which may hold the key to an account: a click on the link is as good. */
function hrefOf(nodeId: string): string | undefined {
  const element = stored('jarn.bridge.registry')?.byId.get(nodeId)
  const href = element instanceof HTMLAnchorElement && !element.search ? element.href : ''
  return /^https?:/.test(href) && href.length <= HREF_MAX ? href : undefined
}

/** Lists the controls of the whole page, also those that are scrolled out of view, and its text. */
export default function readPage(request: {
  nonce: string
  maxRows: number
  maxText: number
}): WorkerPageRead {
  const { nodes } = frameSnapshot({ frameId: 'row', maxNodes: request.maxRows, maxDepth: Infinity })
  const rows = nodes
    .filter(({ role }) => role !== 'heading')
    .map(({ nodeId, role, label, rect, value, checked, disabled }): WorkerPageRow => {
      const isBeside = rect.x + rect.w <= 0 || rect.x >= innerWidth
      return {
        nodeId,
        role: role === SECURE_ROLE ? 'password' : role,
        label,
        inViewport: !isBeside && rect.y + rect.h > 0 && rect.y < innerHeight,
        ...(value && { value }),
        ...(checked !== undefined && { checked }),
        ...(role === 'link' && { href: hrefOf(nodeId) }),
        ...(disabled && { disabled }),
      }
    })
  return {
    ...identify(request),
    rows,
    // biome-ignore lint/performance/useDomNodeTextContent: hidden text is not part of what the page shows.
    text: (document.body?.innerText ?? '').slice(0, request.maxText),
    dialogs: dialogs(),
  }
}
