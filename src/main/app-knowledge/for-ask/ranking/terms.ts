import { wordSet } from '../../../../shared/util/words.ts'

/** Words that say nothing about what an ask is about. */
const STOP = wordSet(`
  the and but for with without into onto from over under about that this these those there here then than
  are was were been being does did done have has had can could will would shall should may might must
  you your yours our ours his her hers its their them they him she who whom whose what which when where why how
  not all any some each every both other another such only just also too very more most much many again please
  now way thing things something anything want need wants needs let lets like tell explain teach learn
  wie was wer wann warum ich mir mich mein meine meinen meiner dein deine der die das den dem des ein eine einen
  einem einer und oder aber mit ohne von vom zum zur auf aus bei nach ist sind war kann kannst soll muss bitte hier`)

/** Words of nearly every ask about an application. Alone they don't show that a command is meant. */
const WEAK = wordSet(`
  add app application apply bring button change click command create dialog display document edit file files find get
  give help key keyboard make menu move name new open option panel press put run search set setting settings show start
  stop switch time today tool turn use using view web window work`)

/** Removes an English ending, so that "created", "creates" and "create" give the same stem. */
export function stem(word: string): string {
  const { length } = word
  let root = word
  if (length > 5 && word.endsWith('ly')) root = word.slice(0, -2)
  else if (length > 5 && word.endsWith('ing')) root = word.slice(0, -3)
  else if (length > 4 && (word.endsWith('ed') || word.endsWith('es'))) root = word.slice(0, -2)
  else if (length > 3 && word.endsWith('s') && !word.endsWith('ss')) root = word.slice(0, -1)
  return root.length > 4 && root.endsWith('e') ? root.slice(0, -1) : root
}

const WEAK_STEMS: ReadonlySet<string> = new Set([...WEAK].map(stem))

export const isWeakTerm = (term: string): boolean => WEAK.has(term) || WEAK_STEMS.has(term)

const TERM_MIN = 3

/** The stems of a text's meaningful words, in the order of their first mention. */
export function knowledgeTerms(text: string, drop?: ReadonlySet<string>): Set<string> {
  const terms = new Set<string>()
  for (const word of text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []) {
    if (word.length < TERM_MIN || STOP.has(word) || drop?.has(word)) continue
    const term = stem(word)
    if (!drop?.has(term)) terms.add(term)
  }
  return terms
}

/** The words of a query that can name a command by themselves. */
export function tellingWords(normalQuery: string, drop?: ReadonlySet<string>): Set<string> {
  const words = normalQuery.split(' ')
  return new Set(
    words.filter(
      (word) => word.length >= TERM_MIN && !STOP.has(word) && !isWeakTerm(word) && !drop?.has(word),
    ),
  )
}
