import type { Outgoing } from '../../outflow/outflow.ts'
import { webAddress } from '../../outflow/places.ts'
import { isAddressLabel } from '../facts/address-bar.ts'
import type { GateControl } from '../facts/vocabulary.ts'

/**
 * Where a text goes that is typed while a browser shows this page. The browser's own field sends it to a search engine.
 * `inPage` is set when the page has a field of that name.
 */
export function outgoingOfTyped(
  text: string,
  page: string,
  control?: GateControl,
  inPage = false,
): Outgoing | undefined {
  if (!webAddress(page)) return undefined
  const label = control?.label ?? ''
  const isAddressBar = isAddressLabel(label) && !inPage
  // A link that is typed into a page's own field goes to that page.
  if (webAddress(text) && (isAddressBar || !label)) return { to: 'address', address: text }
  return isAddressBar ? { to: 'search', text } : { to: 'page', address: page, text }
}
