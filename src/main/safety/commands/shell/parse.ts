import { lex, type ShellToken } from './lex.ts'
import { names, type ShellWord } from './word.ts'

interface Redirect {
  operator: string
  target?: ShellWord
}

export interface SimpleCommand {
  words: ShellWord[]
  redirects: Redirect[]
  pipedFrom: boolean
  pipesTo: boolean
  /** The operators between the previous command and this one, parentheses included. */
  before: string[]
  /** The reserved words that stood in front of it. */
  keywords: string[]
  /** The variables whose values are certain where it runs, if it holds a substitution. */
  variables?: ReadonlyMap<string, ShellWord[]>
}

const KEYWORDS = names('! { } if then elif else fi while until do done')
const WRITING_REDIRECTS = names('> >> >| &> &>> <> >&')

export const simpleCommand = (words: ShellWord[] = []): SimpleCommand => ({
  words,
  redirects: [],
  pipedFrom: false,
  pipesTo: false,
  before: [],
  keywords: [],
})

/** The redirects that write a file. ">&" writes one unless its target is a descriptor. */
export const writtenTargets = ({ redirects }: SimpleCommand): Required<Redirect>[] =>
  redirects.flatMap(({ operator, target }) =>
    target && WRITING_REDIRECTS.has(operator) && !(operator === '>&' && /^(?:\d+|-)$/.test(target.value))
      ? { operator, target }
      : [],
  )

/** The names of the functions that the commands define. */
export const functionsIn = (commands: readonly SimpleCommand[]): ReadonlySet<string> =>
  new Set(
    commands.flatMap(({ before }, at) =>
      before.join('').includes('()') ? (commands[at - 1]?.words.at(-1)?.value ?? []) : [],
    ),
  )

/** The commands between the braces of a function. */
export function functionBody(name: string, commands: readonly SimpleCommand[]): readonly SimpleCommand[] {
  const isDefined = ({ before }: SimpleCommand, at: number) =>
    before.join('').includes('()') && commands[at - 1]?.words.at(-1)?.value === name
  const start = commands.findIndex(isDefined)
  let depth = 0
  const length = commands.slice(start).findIndex(({ keywords }) => {
    for (const keyword of keywords) depth += Number(keyword === '{') - Number(keyword === '}')
    return depth <= 0
  })
  return start < 0 ? [] : commands.slice(start, length < 0 ? undefined : start + length)
}

export const allWords = ({ words, redirects }: SimpleCommand): ShellWord[] => [
  ...words,
  ...redirects.flatMap(({ target }) => target ?? []),
]

/** zsh also has ">!", ">>|" and ">>&", whose target is the word after what is read here as the target. */
export const isMisread = (simple: SimpleCommand): boolean =>
  allWords(simple).some(({ unsure }) => unsure) ||
  simple.redirects.some(({ target }) => !target || target.value.startsWith('!'))

/** Every simple command of a line, whichever way the line would branch. */
export const parse = (text: string, readsComments = true): SimpleCommand[] =>
  commandsOf(lex(text, readsComments))

export function commandsOf(tokens: readonly ShellToken[]): SimpleCommand[] {
  const commands: SimpleCommand[] = []
  let current = simpleCommand()
  const hasBegun = () => current.words.length + current.redirects.length > 0
  for (const token of tokens) {
    if (token.kind === 'word') {
      const pending = current.redirects.at(-1)
      if (pending && !pending.target) pending.target = token.word
      else if (!hasBegun() && !token.word.unsure && KEYWORDS.has(token.word.value))
        current.keywords.push(token.word.value)
      else current.words.push(token.word)
    } else if (token.kind === 'redirect') current.redirects.push({ operator: token.text })
    else {
      if (hasBegun()) {
        // After a word, "(" defines a function or, in zsh, begins a glob qualifier that can run code.
        if (token.text === '(') for (const word of allWords(current)) word.unsure = true
        commands.push({ ...current, pipesTo: token.text === '|' })
        current = simpleCommand()
      }
      current.before.push(token.text)
      current.pipedFrom ||= token.text === '|'
    }
  }
  return hasBegun() ? [...commands, current] : commands
}
