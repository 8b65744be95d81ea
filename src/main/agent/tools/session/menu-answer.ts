import { normText } from '../../../../shared/util/norm-text.ts'

const OPTION_LINE = /^[\s│┃]*(?:[❯›>]\s*)?(\d)[.)]\s+(\S.*)$/
const MENU_LINES = 20
const YES = /^(?:yes|yeah|yep|ok|okay|allow|approve|accept|go ahead|sure|do it)$/
const NO = /^(?:no|nope|don t|do not|deny|reject|cancel|decline)$/

/**
 * The digit of the option that a text chooses in an agent's menu. Any other text with a Return would choose the option
 * under the cursor, which is mostly a yes.
 */
export function menuChoice(screen: string, text: string): string | undefined {
  const options = screen
    .trimEnd()
    .split('\n')
    .slice(-MENU_LINES)
    .flatMap((line) => {
      const [, digit, label] = OPTION_LINE.exec(line) ?? []
      return digit && label ? [{ digit, label: normText(label) }] : []
    })
  const answer = normText(text)
  const starting = (word: string) =>
    options.find(({ label }) => label === word || label.startsWith(`${word} `))
  const found =
    options.find(({ digit, label }) => answer === digit || answer === label) ??
    (YES.test(answer) ? starting('yes') : NO.test(answer) ? starting('no') : undefined)
  return found?.digit
}
