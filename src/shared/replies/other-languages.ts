/** Words for "okay", which may only take note of something. */
const OKAY = "in ordnung|d'accord|vale|va bene"
/** Short replies in German, French, Spanish, Italian and Portuguese, without accents, by their English meaning. */
const REPLIES = {
  // Before the yes, which they are too.
  okay: OKAY,
  yes: `ja|jawohl|klar|genau|gerne?|einverstanden|mach das|oui|ouais|bien sur|vas-y|si|claro|hazlo|certo|sim|${OKAY}`,
  no: 'no|nein|nee?|non|claro que no|nao',
  'not now':
    '(?:(?:no|nein|nee?|non|nao) )?(?:lass es|laisse tomber|(?:lieber|bitte|noch) nicht|nicht jetzt|pas (?:maintenant|encore)|(?:ahora|todavia) no|non adesso|agora nao)',
  stop: 'stopp?|halt|hor (?:bitte |sofort )?auf(?: damit)?|aufhoren|lass das|abbrechen|schluss|arrete(?: ca|-toi)?|arretez(?: ca)?|basta(?: ya)?|para(?: ya)?|alto|fermati|ferma',
  wait: 'warte|moment(?: mal)?|einen moment|warte mal|attends|attendez|un moment|espera|un momento|aspetta|espere',
  thanks:
    'danke(?: schon| sehr)?|vielen dank|merci(?: beaucoup)?|(?:muchas )?gracias|grazie(?: mille)?|obrigad[oa]',
  bye: 'tschuss|auf wiedersehen|bis spater|au revoir|adios|hasta luego|arrivederci|ciao|tchau',
}
/** What may follow a yes, by its English meaning. */
const ORDERS = {
  'send it':
    "(?:schick|send)e?(?:'?s| es| sie| das)?(?: ab| los)?|abschicken|senden|envo(?:ie|yez)(?:-l(?:e|a|es))?|envia(?:l[oa])?|mandal[oa]|invia(?:l[oa])?",
  'delete it':
    "(?:losch|entfern)e?(?:'?s| es| sie| das)?|loschen|weg damit|supprimez?(?:-l(?:e|a|es))?|borra(?:l[oa]s?)?|elimina(?:l[oa]s?)?|cancellal[oa]",
  'pay it':
    "(?:bezahl|kauf|bestell|buch)e?(?:'?s| es| sie| das)?|bezahlen|kaufen|bestellen|buchen|pa(?:ie|ye|yez)|achetez?(?:-l(?:e|a|es))?|paga(?:l[oa])?|compra(?:l[oa])?",
}
const PLEASE = "(?: (?:bitte|danke|s'il (?:te|vous) plait|merci|por favor|gracias|per favore|grazie|jarn))?"
const PATTERNS = Object.entries(REPLIES).map(
  ([english, forms]) => [english, new RegExp(`^(?:${forms})(?: (?:${forms}))*${PLEASE}$`)] as const,
)
const YES_AND_ORDER = Object.entries(ORDERS).map(
  ([english, forms]) =>
    [`yes, ${english}`, new RegExp(`^(?:${REPLIES.yes}) (?:bitte )?(?:${forms})${PLEASE}$`)] as const,
)

/**
 * Returns "yes", "okay", "stop", "yes, send it" or the like for a reply that says no more than that in another language, else
 * the reply.
 */
export function replyInEnglish(reply: string): string {
  const text = reply
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replaceAll('’', "'")
    .replace(/[\s,.!]+/g, ' ')
    .trim()
  return [...PATTERNS, ...YES_AND_ORDER].find(([, pattern]) => pattern.test(text))?.[0] ?? reply
}
