/** Short replies in German, French, Spanish, Italian and Portuguese, without accents, by their English meaning. */
const REPLIES = {
  yes: `ja|jawohl|klar|genau|gerne?|mach das|ja mach das|oui|ouais|d'accord|vas-y|si|claro|hazlo|certo|va bene|sim`,
  no: 'nein|ne|nee|lieber nicht|nicht jetzt|non|pas maintenant|ahora no|non adesso|nao|agora nao',
  stop: 'stopp?|halt|hor auf|aufhoren|schluss|arrete|arretez|basta|para|alto|fermati|ferma',
  wait: 'warte|moment|einen moment|warte mal|attends|attendez|un moment|espera|un momento|aspetta|espere',
  thanks:
    'danke(?: schon| sehr)?|vielen dank|merci(?: beaucoup)?|(?:muchas )?gracias|grazie(?: mille)?|obrigad[oa]',
  bye: 'tschuss|auf wiedersehen|bis spater|au revoir|adios|hasta luego|arrivederci|ciao|tchau',
}
const PLEASE = "(?:,? (?:bitte|danke|s'il (?:te|vous) plait|merci|por favor|gracias|per favore|grazie|jarn))?"
const PATTERNS = Object.entries(REPLIES).map(
  ([english, forms]) => [english, new RegExp(`^(?:${forms})${PLEASE}[.!]*$`)] as const,
)

/** Returns "yes", "stop" or the like for a reply that says no more than that in another language, else the reply. */
export function replyInEnglish(reply: string): string {
  const text = reply.trim().toLowerCase().normalize('NFD').replace(/\p{M}/gu, '').replaceAll('’', "'")
  return PATTERNS.find(([, pattern]) => pattern.test(text))?.[0] ?? reply
}
