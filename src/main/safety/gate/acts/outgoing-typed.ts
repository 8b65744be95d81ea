import type { Outgoing } from '../../outflow/outflow.ts'
import { webAddress } from '../../outflow/places.ts'
import type { GateControl } from '../facts/vocabulary.ts'

/** The browser's own field, whose text goes to a search engine. */
const ADDRESS_BAR =
  /^(?:address(?: bar| field| and search.*)?|(?:enter )?url|smart search field|search .*enter (?:an )?(?:address|web ?site name).*)$/i

/** Where a text goes that is typed while a browser shows this page. */
export function outgoingOfTyped(text: string, page: string, control?: GateControl): Outgoing | undefined {
  if (!webAddress(page)) return undefined
  const label = control?.label ?? ''
  const isAddressBar = ADDRESS_BAR.test(label)
  // A link that is typed into a page's own field goes to that page.
  if (webAddress(text) && (isAddressBar || !label)) return { to: 'address', address: text }
  return isAddressBar ? { to: 'search', text } : { to: 'page', address: page, text }
}
