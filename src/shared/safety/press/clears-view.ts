import { oneLine } from '../../util/one-line.ts'

const VIEW_NOUN =
  'filters?|filter chips?|chips?|search(?:es)?|search (?:text|query|terms?|field|box|input)|sort(?:ing)?|sort order'
const DETERMINER = '(?: (?:the|this|applied|active|current))?'

const VIEW_FORM = new RegExp(
  `^(?:remove|clear|reset)(?: all(?=${DETERMINER} (?:filters|filter chips|chips|searches)\\b))?${DETERMINER} (?:${VIEW_NOUN})(?= *(?:[:(,–-]|$))(?<tail>.*)`,
  'i',
)
const DANGEROUS_TAIL =
  /&|\b(?:delete|remove|destroy|drop|erase|terminate|deactivate|close account|revoke|wipe|move to|trash|bin|empty|data|uninstall|cancel subscription|unsubscribe|buy|purchase|subscribe|upgrade|checkout|pay now|place order|confirm payment|renew)\b/i

/** "Clear status filter" clears a view, "Clear spam filter" a rule that the user made. */
const FACET_FORM = /^(?:remove|clear) (?<facet>\p{L}+) filter$/iu
const DATA_FACET =
  /^(?:data|all|spam|junk|mail|email|messages?|rules?|saved|custom|smart|content|files?|photos?|items?|selected|selection|keywords?|quer(?:y|ies))$/i

/** Whether a control of this label clears only filters, a search or a sort order, and nothing of the user's. */
export function clearsViewOnly(label: string): boolean {
  const words = oneLine(label)
  const tail = VIEW_FORM.exec(words)?.groups?.tail
  if (tail !== undefined) return !DANGEROUS_TAIL.test(tail)
  const facet = FACET_FORM.exec(words)?.groups?.facet
  return facet !== undefined && !DATA_FACET.test(facet)
}
