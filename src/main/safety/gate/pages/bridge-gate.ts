/*
 * Decides whether an act of the browser bridge may run: null lets it go on, an object refuses it.
 * A credential page is refused first, then the loop gate judges the act, and last the button's own
 * label may still hold it. Consent goes into the judgement and skips the label check.
 */
import type { BridgeGate, BridgeGateRequest } from '../../../browsers/bridge/contract.ts'
import type { Outgoing } from '../../outflow/outflow.ts'
import { labelHold } from '../acts/label-hold.ts'
import { detectPromptFacts } from '../acts/prompt-facts.ts'
import { enforcedOutcome, heldByLabel } from '../enforced-outcome.ts'
import { isCommitEffect } from '../facts/vocabulary.ts'
import type { LoopGate } from '../loop-gate.ts'
import { ASKED_EACH_TIME } from '../rules/decide.ts'
import { controlFactsForNode } from './bridge-nodes.ts'
import { isCredentialDomainOrPage } from './credential-pages.ts'
import { validateNavigationUrl } from './navigation.ts'

/** A click sends nothing that was not typed before. */
function outgoingOf({
  act,
  text,
  url,
}: Pick<BridgeGateRequest, 'act' | 'text' | 'url'>): Outgoing | undefined {
  if (!url || act === 'click') return undefined
  // Text goes to the page, even when it is empty. Without text, the address itself is what leaves.
  return text === undefined ? { to: 'address', address: url } : { to: 'page', address: url, text }
}

const CREDENTIAL_PAGE = 'gate-deny: this is a sign-in or credential page, which only the user may operate.'

/** Puts the debugging bridge's acts to the loop gate, with the facts of their own tab, which may not be in front. */
export const createBridgeGate = (
  loopGate: () => Pick<LoopGate, 'mode' | 'judge' | 'passed'>,
): BridgeGate => ({
  validateNavigationUrl,
  async enforceBridgeGate({ site, act, node, text, url = node?.url, tabFilled, opts }) {
    const refused = { ok: false, connected: true } as const
    // Stands before the consent is looked at, so a yes does not open such a page.
    if (node && isCredentialDomainOrPage(node.url))
      return { ...refused, denied: true, error: CREDENTIAL_PAGE }
    const gate = loopGate()
    const host = URL.parse(url ?? '')?.hostname
    const decided = await gate.judge({
      site,
      act,
      control: node && controlFactsForNode({ ...node, type: node.inputType }),
      content: text === undefined ? undefined : { text },
      outgoing: outgoingOf({ act, text, url }),
      prompt: node && act === 'click' ? detectPromptFacts(node.label, []) : undefined,
      consented: opts.consented,
      typed: opts.typed,
      filled: tabFilled,
      url,
      url_host: host,
      observed: host,
    })
    // In watch mode the ruling is only logged, and null leaves the decision to the label check
    // below.
    const enforced = gate.mode === 'enforce' ? decided : null
    // The consent is the answer.
    if (opts.consented && enforced && ASKED_EACH_TIME.includes(enforced.why)) {
      // The gate asked in spite of the consent and may have kept the commit as pending. This call
      // records it in the ledger and lets out a text that was held.
      gate.passed()
      return null
    }
    // An allowed read is no approval: if the gate takes "Pay now" for a read, the name still holds
    // the button.
    const isApproved = opts.consented || (enforced?.decision === 'allow' && isCommitEffect(enforced.effect))
    // A button that is named like a commit is held even when the gate sees none.
    const named =
      node && act === 'click' && !isApproved && labelHold({ tag: node.role, label: node.label }, [])
    const outcome = enforcedOutcome(enforced, node?.label, 'this action') ?? (named && heldByLabel(named))
    if (!outcome) return null
    // Only a denial brings its own error. A hold on "Pay now" with the danger "money" reads:
    // Confirm required (money) on "Pay now".
    return 'error' in outcome
      ? { ...refused, denied: true, error: outcome.error }
      : { ...refused, ...outcome, error: `Confirm required (${outcome.danger}) on "${outcome.label}".` }
  },
})
