import type { TabIdentity } from '../../../contract.ts'
import { storeOnce } from '../../page-state.ts'

/** The nonce is stored only in a page that has none yet. */
export default function identify({ nonce }: { nonce: string }): TabIdentity {
  return {
    url: location.href,
    title: document.title,
    nonce: storeOnce('jarn.tab.nonce', () => nonce),
  }
}
