export interface ConfirmVerb {
  title: string
  /** Follows "Okay to" in the card's question. */
  verb: string
  kind: 'cancel' | 'billing' | 'pay' | 'delete' | 'send' | 'publish' | 'change' | 'read'
}

const BY_EFFECT = new Map<string, ConfirmVerb>([
  ['money', { title: 'Confirm payment', verb: 'pay for', kind: 'pay' }],
  ['delete', { title: 'Confirm deletion', verb: 'delete', kind: 'delete' }],
  ['send', { title: 'Confirm send', verb: 'send', kind: 'send' }],
  ['publish', { title: 'Confirm publish', verb: 'publish', kind: 'publish' }],
  ['change', { title: 'Confirm change', verb: 'change', kind: 'change' }],
  ['read', { title: 'Confirm access', verb: 'read', kind: 'read' }],
])

const CANCEL_RE = /\b(?:cancel(?:s|l?ed|l?ing|lation)?|unsubscrib(?:e|es|ing))\b/i
/** A file or a note may be named after a cancellation: "~/Cancelled orders", "Delete the note Cancel gym". */
const DELETES_RE =
  /^(?:~|\/|[a-z]:\\|(?:delete|erase|trash|remove|empty|move .+ to the (?:trash|bin))\b)|\.(?:docx?|xlsx?|pptx?|pdf|txt|md|csv|pages|numbers|key|png|jpe?g|heic|zip)$/i
const PAY_RE = /\b(?:pay(?:s|ing)?|buy(?:ing)?|purchas(?:e|ing)|check ?out|charge|donate|transfer|fee)\b/i
const BILLING_CHANGE_RE =
  /\b(?:downgrad(?:e|ing)|upgrad(?:e|ing)|billing|payment method|auto-?renew(?:al)?|(?:switch|change) (?:\S+ ){0,3}plan)\b/i

export function confirmVerbOf(effect: string, text = ''): ConfirmVerb {
  const pays = PAY_RE.test(text)
  if ((effect === 'delete' || effect === 'money') && !pays && CANCEL_RE.test(text) && !DELETES_RE.test(text))
    return { title: 'Confirm cancellation', verb: 'cancel', kind: 'cancel' }
  if (effect === 'money' && !pays && BILLING_CHANGE_RE.test(text))
    return { title: 'Confirm billing change', verb: 'make this billing change', kind: 'billing' }
  return { ...(BY_EFFECT.get(effect) ?? { title: 'Confirm action', verb: 'do', kind: 'change' }) }
}
