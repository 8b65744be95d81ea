/*
 * Works out from the parsed line what text a command writes or reads on standard input, without
 * running anything. The redirects are looked at before the pipe, because an input redirect
 * replaces what the pipe feeds. A text comes back only where the line itself or a workspace file
 * fixes it; a word known at run time, or a file outside the workspace, gives none.
 */
import type { Call } from '../context.ts'
import type { SimpleCommand } from '../shell/parse.ts'
import { positional, programName } from '../shell/word.ts'
import { placeOf, scriptText } from './place.ts'

const PRINTS = /^(?:echo|printf)$/

/**
 * Option words go wherever they stand and a written `\n` becomes a line break, so `echo -e 'a\nb'
 * c` gives two lines, "a" and "b c".
 */
const printedBy = (args: readonly string[]): string =>
  args
    .filter((arg) => !/^-[neE]+$/.test(arg))
    .join(' ')
    .replaceAll('\\n', '\n')

/** What "cat > a.py <<END" and "echo … > a.py" write; undefined when that is known only at run time. */
export function writtenText({ words, redirects, pipedFrom }: SimpleCommand): string | undefined {
  const [command, ...args] = words
  const [input, ...others] = redirects.filter(({ operator }) => operator.startsWith('<'))
  if (pipedFrom || words.some(({ dynamic }) => dynamic)) return undefined
  if (PRINTS.test(command?.value ?? '') && !input) return printedBy(args.map(({ value }) => value))
  const isDocument =
    command?.value === 'cat' && args.length === 0 && input?.operator.startsWith('<<') && others.length === 0
  const body = isDocument ? input!.target?.body : undefined
  // An unquoted end word lets the shell change `$`, backticks and backslashes, so the raw body
  // would not be what is written.
  return input?.target?.expandsBody && /[$`\\]/.test(body ?? '') ? undefined : body
}

const workspaceText = (word: string, call: Call) =>
  placeOf(word, call) === 'workspace' ? (scriptText(word, call) ?? null) : null

/** The text of "cat <<END". */
function documentOf({ words, redirects, pipesTo }: SimpleCommand): string | undefined {
  const [redirect, ...others] = redirects
  const isPlain = pipesTo && words.length === 1 && words[0]!.value === 'cat' && others.length === 0
  return isPlain && redirect?.operator.startsWith('<<') && !redirect.target?.dynamic
    ? redirect.target?.body
    : undefined
}

/** What the command reads on standard input: null when that can't be known, undefined when nothing is fed. */
export function stdinText(call: Call): string | null | undefined {
  const { redirects, pipedFrom } = call.commands[call.index]!
  const inputs = redirects.filter(({ operator }) => operator.startsWith('<'))
  if (inputs.length > 0) {
    // With several inputs the shell uses the last, so two or more count as unknown. The order of
    // the tests below matters: `<<<` also begins with `<<`.
    const { operator, target } = inputs[0]!
    if (inputs.length > 1 || !target || target.dynamic) return null
    if (operator === '<<<') return target.value
    if (operator.startsWith('<<')) return target.body ?? ''
    return operator === '<' ? workspaceText(target.value, call) : null
  }
  if (!pipedFrom) return undefined

  const feeder = call.commands[call.index - 1]
  const document = feeder && documentOf(feeder)
  if (document !== undefined) return document
  if (!feeder?.pipesTo || feeder.redirects.length > 0 || feeder.words.some(({ dynamic }) => dynamic))
    return null
  const [command, ...args] = feeder.words.map(({ value }) => value)
  if (PRINTS.test(programName(command))) return printedBy(args)
  const texts =
    programName(command) === 'cat' ? positional(args).map((file) => workspaceText(file, call)) : []
  // One file that can't be read spoils the whole text. Plain `cat` without files yields an empty
  // list, and so null as well.
  return texts.length === 0 || texts.includes(null) ? null : texts.join('\n')
}

/** Whether the input is written into the line itself. */
export function stdinIsLiteral({ commands, index }: Call): boolean {
  const { redirects, pipedFrom } = commands[index]!
  return (
    redirects.some(({ operator }) => operator.startsWith('<<')) ||
    (pipedFrom &&
      (PRINTS.test(programName(commands[index - 1]?.words[0]?.value)) ||
        documentOf(commands[index - 1]!) !== undefined))
  )
}
