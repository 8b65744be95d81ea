import { allWords, functionsIn, parse, type SimpleCommand } from '../shell/parse.ts'
import { unwrapCommand } from './wrappers.ts'

const DEPTH_MAX = 8

const substituted = (simple: SimpleCommand, depth = 0): SimpleCommand[] =>
  depth > DEPTH_MAX
    ? []
    : allWords(simple)
        .flatMap(({ subs }) => subs)
        .flatMap((sub) => parse(sub))
        .flatMap((each) => [each, ...substituted(each, depth + 1)])

/**
 * The commands of the substitutions that call a function of the script, and the position of the command that holds them.
 * The function works with the arguments and the variables that they give it.
 */
export function substitutedCalls(
  commands: readonly SimpleCommand[],
): { simple: SimpleCommand; from: number }[] {
  const functions = functionsIn(commands)
  if (functions.size === 0) return []
  const calls = ({ words }: SimpleCommand) => functions.has(unwrapCommand(words).words[0]?.value ?? '')
  return commands.flatMap((holder, from) => {
    const inner = substituted(holder)
    return inner.some(calls) ? inner.map((simple) => ({ simple, from })) : []
  })
}
