import { parse, type SimpleCommand } from '../shell/parse.ts'
import { isOption, type ShellWord } from '../shell/word.ts'
import { unwrapCommand } from './wrappers.ts'

/** The word as it was written, without its own quotes. */
function textOf({ value, subs, dynamic }: ShellWord): string {
  const [start = '', ...rest] = value.split('$()')
  const text = start + rest.map((part, at) => `$(${subs[at] ?? ''})${part}`).join('')
  // In "rm '$FOLDER'", the shell fills in the variable before it reads the inner quotes.
  return dynamic ? text.replace(/'(\$\{?\w+\}?)'/g, '"$1"') : text
}

/**
 * What the traps of a script run, as commands that stand at its end: by then, their variables hold what the script gives
 * them.
 */
export const trappedCommands = (commands: readonly SimpleCommand[]): SimpleCommand[] =>
  commands.flatMap((simple) => {
    const [program, ...args] = unwrapCommand(simple.words).words
    const [text, signal] = args.slice(isOption(args[0]?.value ?? '') ? 1 : 0)
    // "trap - EXIT" and "trap EXIT" only take a trap away.
    if (program?.value !== 'trap' || !text || !signal || text.value === '-') return []
    return parse(textOf(text)).map((each, at) => (at === 0 ? { ...each, before: [';'] } : each))
  })
