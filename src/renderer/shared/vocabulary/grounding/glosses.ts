import { wordsOf } from '../../../../shared/speech/word-count.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { fold } from '../words.ts'

// The patterns are matched against text without accents.
const ARITH_LEAD_XL =
  /^(?:was (?:ist|sind|ergibt|macht)|wie ?viel (?:ist|sind)|combien (?:font|fait)|cuanto (?:es|son)|quanto (?:fa|e|da|sao))\s+/

/** From zero to twelve, in German, French, Spanish, Italian and Portuguese. */
const NUMBER_WORDS_XL = [
  'null eins zwei drei vier funf sechs sieben acht neun zehn elf zwolf',
  'zero un deux trois quatre cinq six sept huit neuf dix onze douze',
  'cero uno dos tres cuatro cinco seis siete ocho nueve diez once doce',
  'zero uno due tre quattro cinque sei sette otto nove dieci undici dodici',
  'zero um dois tres quatro cinco seis sete oito nove dez onze doze',
].map(wordsOf)

const OPERATORS_XL: [RegExp, string][] = [
  [/^(?:\+|plus|und|mas|piu|mais)$/, '+'],
  [/^(?:-|minus|moins|menos|meno)$/, '-'],
  [/^(?:[*x×]|mal|fois|por|per|vezes|multiplie par|multiplicado por)$/, '*'],
  [/^(?:[/÷]|(?:geteilt )?durch|divise par|entre|dividido (?:por|entre)|diviso(?: per)?)$/, '/'],
]

const FOREIGN_LAUNCH_RE =
  /^(?:öffne|öffnen sie|starte|ouvre|ouvrez|ouvrir|abre|abra|abrir|apri|avvia)(?=\s+\S)/i

function numberOf(words: string[]): number | undefined {
  const operand = words.join(' ')
  if (/^-?\d+(?:[.,]\d+)?$/.test(operand)) return Number(operand.replace(',', '.'))
  return NUMBER_WORDS_XL.map((numbers) => numbers.indexOf(operand)).find((number) => number >= 0)
}

/** "¿Cuánto es dos más tres?" becomes "2 + 3". Returns an empty text for anything else. */
export function glossArithmetic(text: string): string {
  const question = fold(trimEndChars(text.trim(), '?!.¿')).replace(/^¿/, '')
  if (!ARITH_LEAD_XL.test(question)) return ''
  const words = wordsOf(question.replace(ARITH_LEAD_XL, ''))
  const [first, second] = [numberOf(words.slice(0, 1)), numberOf(words.slice(-1))]
  const symbol = OPERATORS_XL.find(([pattern]) => pattern.test(words.slice(1, -1).join(' ')))?.[1]
  return symbol && first !== undefined && second !== undefined ? `${first} ${symbol} ${second}` : ''
}

export const glossLaunchVerb = (text: string): string => text.trim().replace(FOREIGN_LAUNCH_RE, 'open')

const ARTICLE = "(?:den|die|das|meinen?|meine|les?|la|mon|mes|el|los|las|il|lo|gli|mi|os?|as?|meu) |l['’]"
const POLITE = ",? (?:bitte|s['’]il (?:te|vous) pla[iî]t|por favor|per favore)"
const SHORT_LAUNCH_RE = new RegExp(
  `^open (?:bitte )?(${ARTICLE})?(\\S+?(?: \\S+?)??)(?:${POLITE})?([.!?]*)$`,
  'i',
)

/**
 * Returns "open" and the object of a short launch ask of another language. A longer one, such as "öffne die letzte Mail",
 * stays as it was said.
 */
export function glossLaunch(text: string, isApp: (name: string) => boolean): string {
  const launch = glossLaunchVerb(text)
  const [, article, object = '', closing] = SHORT_LAUNCH_RE.exec(launch) ?? []
  const isForeign = launch !== text.trim() && object !== ''
  return isForeign && (!article || isApp(object)) ? `open ${object}${closing}` : text
}
