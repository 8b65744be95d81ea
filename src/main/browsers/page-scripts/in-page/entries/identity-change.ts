import { normalizeTitle, type TabIdentity } from '../../contract.ts'
import { stored } from '../page-state.ts'

/** Names the first part of the identity that differs; empty for the same page. */
export default function identityChange({ nonce, url, title }: TabIdentity): string {
  if (stored('jarn.tab.nonce') !== nonce) return 'nonce'
  if (location.href !== url) return 'url'
  return normalizeTitle(document.title) === title ? '' : 'title'
}
