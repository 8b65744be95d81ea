import { choiceIndexOf } from '../../../shared/replies/choices.ts'
import { type AskedQuestion, yesOrNo } from '../../../shared/replies/plain-reply.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { wordSet } from '../../../shared/util/words.ts'

const OPTION_LINE = /^[\s│┃]*(?:[❯›>]\s*)?(\d)[.)]\s+(\S.*)$/
const MENU_LINES = 20
const DIGITS = 9
/** What an agent's menu asks, whatever it wants to do. */
const MENU: AskedQuestion = { verbs: ['allow', 'approve', 'accept', 'do', 'confirm'] }
/** "Why does it want to remove the map?" chooses nothing. */
const NO_CHOICE = wordSet('no nope not dont never deny reject cancel decline why what how should')
/** They stand around an answer, as in "tell it yes please" and "the second one". */
const AROUND_ANSWER = wordSet(
  'tell it them that claude code codex agent session say answer reply with please the a one option number choose pick select take press use to and thanks',
)

const wordsOf = (text: string) => normText(text.replace(/['’]/g, '')).split(' ')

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
  const words = new Set(wordsOf(said))
  if ([...NO_CHOICE].some((word) => words.has(word))) return false
  const named = optionsOf(screen).flatMap((option) => {
    const own = wordsOf(option.label).filter((word) => !AROUND_ANSWER.has(word))
    const isNamed = own.length > 0 && own.every((word) => words.has(word))
    return isNamed ? { digit: option.digit, isPlainYes: yesOrNo(own.join(' '), MENU) === 'yes' } : []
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

  const around = new Set([...AROUND_ANSWER, ...wordsOf(ignored)])
  const answer = wordsOf(text)
    .filter((word) => !around.has(word))
    .join(' ')
  if (!answer) return undefined
  const meant = yesOrNo(answer, MENU)
  if (meant) return starting(meant)
  const digit = String(choiceIndexOf(answer, DIGITS) + 1 || answer)
  return options.find((option) => option.digit === digit) ?? labelled((label) => label === answer)
}
