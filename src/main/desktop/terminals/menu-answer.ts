import { normText } from '../../../shared/util/norm-text.ts'

const OPTION_LINE = /^[\s│┃]*(?:[❯›>]\s*)?(\d)[.)]\s+(\S.*)$/
const MENU_LINES = 20
const wordSet = (words: string) => new Set(words.split(' '))
const YES = wordSet('yes yeah yep ok okay allow approve accept go ahead sure do proceed confirm')
const NO = wordSet('no nope not don t deny reject cancel decline')
/** "Why does it want to remove the map?" chooses nothing. */
const NO_CHOICE = new Set([...NO, 'never', 'why', 'what', 'how', 'should'])
/** They stand around an answer, as in "tell it yes please" and "the second one". */
const AROUND_ANSWER = wordSet(
  'tell it them that claude code codex agent session say answer reply with please the a one option number choose pick select take press use to and thanks',
)
const ORDINALS = ['first', 'second', 'third', 'fourth', 'fifth']

interface MenuOption {
  digit: string
  label: string
}

function optionsOf(screen: string): MenuOption[] {
  return screen
    .trimEnd()
    .split('\n')
    .slice(-MENU_LINES)
    .flatMap((line) => {
      const [, digit, label] = OPTION_LINE.exec(line) ?? []
      return digit && label ? [{ digit, label: label.trim() }] : []
    })
}

/**
 * Whether the user's words name this option and no other, as "remove the map" names "Remove it". Never true for a plain
 * "Yes", which also stands in "why does it want a yes?".
 */
export function namesOption(screen: string, said: string, digit: string): boolean {
  const words = new Set(normText(said).split(' '))
  if ([...NO_CHOICE].some((word) => words.has(word))) return false
  const named = optionsOf(screen).flatMap((option) => {
    const own = normText(option.label)
      .split(' ')
      .filter((word) => !AROUND_ANSWER.has(word))
    const isNamed = own.length > 0 && own.every((word) => words.has(word))
    return isNamed ? { digit: option.digit, isPlainYes: own.every((word) => YES.has(word)) } : []
  })
  return named.length === 1 && named[0]!.digit === digit && !named[0]!.isPlainYes
}

/**
 * The option that a text chooses in an agent's menu. Any other text with a Return would choose the option under the
 * cursor, which is mostly a yes. `ignored` are further words that are no part of the answer.
 */
export function menuChoice(screen: string, text: string, ignored = ''): MenuOption | undefined {
  const options = optionsOf(screen)
  const labelled = (test: (label: string) => boolean) => options.find(({ label }) => test(normText(label)))
  const starting = (word: string) => labelled((label) => label === word || label.startsWith(`${word} `))
  const exact = labelled((label) => label === normText(text))
  if (exact) return exact

  const around = new Set([...AROUND_ANSWER, ...normText(ignored).split(' ')])
  const words = normText(text)
    .split(' ')
    .filter((word) => !around.has(word))
  const answer = words.join(' ')
  if (words.length === 0) return undefined
  if (words.every((word) => YES.has(word))) return starting('yes')
  if (words.every((word) => YES.has(word) || NO.has(word))) return starting('no')
  const digit = ORDINALS.includes(answer) ? `${ORDINALS.indexOf(answer) + 1}` : answer
  return options.find((option) => option.digit === digit) ?? labelled((label) => label === answer)
}
