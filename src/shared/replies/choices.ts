import { wordsOf } from '../speech/word-count.ts'
import { oneLine } from '../util/one-line.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { capitalised } from '../util/words.ts'

const CHOICE_LABEL_MAX = 36

const CARDINALS = 'one two three four five six seven eight nine'.split(' ')
const ORDINALS = 'first second third fourth fifth sixth'.split(' ')
const CHOICE_RE = /^(?:(?:the|option|number|choice|pick|go with)\s+)?(\d|[a-z]+)(?:\s+(?:one|option))?$/

/** Returns the index of the choice that a reply such as "the second one" names, or -1. */
export function choiceIndexOf(text: string, count: number): number {
  const said = CHOICE_RE.exec(trimEndChars(text.trim().toLowerCase(), '.!?'))?.[1] ?? ''
  const index = /\d/.test(said) ? Number(said) - 1 : Math.max(CARDINALS.indexOf(said), ORDINALS.indexOf(said))
  return index < count ? index : -1
}

/** What people add to a choice: "please keep going", "the second one, thanks". */
const POLITE_RE = /^please[, ]+|[, ]+(?:please|thanks|thank you)[.!]*$/gi

/**
 * Returns the choice that a reply names by its words, by the number that it begins with, or by its place. When the choices
 * are numbers themselves, as for "How many tickets?", a number is no place.
 */
export const choiceNamed = (reply: string, choices: readonly string[]): string | undefined =>
  choiceCalled(reply, choices) ?? choiceCalled(reply.trim().replace(POLITE_RE, ''), choices)

/** To "Delete these three files?", "the first one" is a file and no yes. The buttons show digits. */
const choiceAt = (reply: string, choices: readonly string[]): string | undefined =>
  /^yes$/i.test(choices[0] ?? '') && !/\d/.test(reply)
    ? undefined
    : choices[choiceIndexOf(reply, choices.length)]

function choiceCalled(reply: string, choices: readonly string[]): string | undefined {
  const said = trimEndChars(reply.trim().toLowerCase(), '.!?')
  const number = CARDINALS.includes(said) ? String(CARDINALS.indexOf(said) + 1) : said
  const named = choices.find((choice) => [said, number].includes(choice.trim().toLowerCase()))
  if (named !== undefined || !/^\d+$/.test(number)) return named ?? choiceAt(reply, choices)
  const [first, ...others] = choices.filter((choice) => /^\D?(\d+)/.exec(choice.trim())?.[1] === number)
  if (first !== undefined && others.length === 0) return first
  const areAmounts = choices.some((choice) => /^\d{1,3}$/.test(choice.trim()))
  return areAmounts ? undefined : choiceAt(reply, choices)
}

export function choiceLabelOf(label: string): string {
  return label.replace(/^\s*(?:\(?\d{1,2}[.):]|[-*•–])\s+/, '').trim()
}

const PATH_RE = /(?<=^|\s)(?:~|\.{1,2})?\/(?:[^\s/]+\/)*([^\s/]+?)\/?(?=[,.;:)!?]*(?:\s|$))/g

/** Shortens a label for a chip: paths become their last name, then words are cut. */
export function shortChoiceLabel(label: string, cap = CHOICE_LABEL_MAX): string {
  const full = oneLine(choiceLabelOf(label))
  if (full.length <= cap) return full
  const short = full.replace(PATH_RE, '$1')
  if (short.length <= cap) return short

  const words: string[] = []
  for (const word of wordsOf(short)) {
    if ([...words, word].join(' ').length > cap - 1) break
    words.push(word)
  }
  while (words.length > 1 && /^[a-z]{1,2}$/.test(words.at(-1)!)) words.pop()
  return `${trimEndChars(words.join(' ') || short.slice(0, cap - 1), ' ,;:.-–—(')}…`
}

/** Returns how many words all texts begin with. */
function sharedWords(texts: readonly string[][]): number {
  const [first = [], ...others] = texts
  const differs = first.findIndex((word, at) => others.some((words) => words[at] !== word))
  return differs < 0 ? first.length : differs
}

/** Leaves out the words with which all long choices begin and end: what differs comes too late otherwise. */
function withoutShared(choices: readonly string[]): readonly string[] {
  const texts = choices.map((choice) => wordsOf(oneLine(choiceLabelOf(choice))))
  if (choices.length < 2 || !choices.some((choice) => oneLine(choice).length > CHOICE_LABEL_MAX))
    return choices
  const start = sharedWords(texts)
  const end = sharedWords(texts.map((words) => words.slice(start).reverse()))
  const own = texts.map((words) => words.slice(start, words.length - end).join(' '))
  return start + end > 1 && own.every(Boolean) ? own.map(capitalised) : choices
}

/** Shortens the labels of a question's choices, except where two different ones would become the same. */
export function choiceLabels(choices: readonly string[]): string[] {
  const short = withoutShared(choices).map((choice) => shortChoiceLabel(choice))
  return choices.map((choice, index) => {
    const isAmbiguous = short.some((label, other) => label === short[index] && other !== index)
    return isAmbiguous ? oneLine(choiceLabelOf(choice)) : short[index]!
  })
}
