import { attempt } from '../../../../shared/util/attempt.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import type { Call, RunningProgram } from '../context.ts'
import { scriptText } from '../places/place.ts'
import { parse } from '../shell/parse.ts'
import { isOption, type ShellWord } from '../shell/word.ts'
import { allow, ask, type Verdict } from '../verdict.ts'

const NAME_CHARS = 40
const NAMES_MAX = 3
const SIGNAL = /^-(?:\d+|(?:SIG)?[A-Z]{3,}\d?)$/
const LISTS_PORT = /^(?:-[a-zA-Z]*i|-i)?(?:tcp)?:(\d+)$/i

/** The path of an app's program can hold spaces. */
function executableOf({ command }: RunningProgram): string {
  const path = command.split(command.includes('.app/') ? / (?=-)/ : ' ', 1)[0]!
  return path.slice(path.lastIndexOf('/') + 1)
}

/** "node server.js" for "/usr/local/bin/node server.js", and the name of an app. */
function nameOf({ command }: RunningProgram): string {
  const app = /\/([^/]+)\.app\//.exec(command)?.[1]
  return ellipsize(app ?? command.replace(/^\S*\//, ''), NAME_CHARS)
}

/** The programs that "pkill" and "pgrep" select; undefined with an option that selects others. */
function matching(
  args: readonly string[],
  programs: readonly RunningProgram[],
): RunningProgram[] | undefined {
  const options = args.filter((arg) => isOption(arg) && !SIGNAL.test(arg))
  const [pattern, ...others] = args.filter((arg) => !isOption(arg))
  if (!pattern || others.length > 0 || !options.every((option) => /^-[fxila]+$/.test(option)))
    return undefined
  const has = (letter: string) => options.some((option) => option.includes(letter))
  const wanted = attempt(() => new RegExp(has('x') ? `^(?:${pattern})$` : pattern, has('i') ? 'i' : ''))
  return (
    wanted && programs.filter((program) => wanted.test(has('f') ? program.command : executableOf(program)))
  )
}

/** The programs whose ids a command prints, as "lsof -ti:3000", "pgrep node" and "cat server.pid" do. */
function printedBy(
  words: readonly ShellWord[],
  call: Call,
  programs: readonly RunningProgram[],
): RunningProgram[] | undefined {
  const [command, ...args] = words.map(({ value }) => value)
  if (words.some(({ dynamic }) => dynamic)) return undefined
  if (command === 'pgrep') return matching(args, programs)
  if (command === 'cat' && args.length === 1) {
    // "echo $! > server.pid" has kept the id of a program that the same line starts.
    const isKept = call.commands.some(
      (each) =>
        each.words.map(({ value }) => value).join(' ') === 'echo $!' &&
        each.redirects.some(({ target }) => target?.value === args[0]),
    )
    if (isKept) return []
    const id = Number(scriptText(args[0]!, call)?.trim() || Number.NaN)
    return Number.isInteger(id) ? programs.filter(({ pid }) => pid === id) : undefined
  }
  const ports = args.flatMap((arg) => LISTS_PORT.exec(arg)?.[1] ?? [])
  return command === 'lsof' && ports.length === 1 && args.some((arg) => /^-\w*t/.test(arg))
    ? programs.filter((program) => program.ports.includes(Number(ports[0])))
    : undefined
}

/** The programs that a command stops, as far as they run now; undefined when it may stop others. */
function stoppedBy(call: Call, programs: readonly RunningProgram[]): RunningProgram[] | undefined {
  const { name, args, rawArgs, fedArgs, commands, index } = call
  if (name === 'pkill') return fedArgs ? undefined : matching(args, programs)
  // Behind the signal, "-1" stands for every process.
  const signals = args[0] === '-s' ? 2 : SIGNAL.test(args[0] ?? '') ? 1 : 0
  const words = rawArgs.slice(signals)
  if (name === 'killall')
    return words.some(({ value, dynamic }) => dynamic || isOption(value)) || fedArgs
      ? undefined
      : programs.filter((program) => words.some(({ value }) => value === executableOf(program)))
  const fed = fedArgs ? printedBy(commands[index - 1]?.words ?? [], call, programs) : []
  const found = words.map((word) => {
    const { value, subs } = word
    if (/^\d+$/.test(value)) return programs.filter(({ pid }) => pid === Number(value))
    const printing = value === '$()' && subs.length === 1 ? parse(subs[0]!) : []
    return printing.length === 1 ? printedBy(printing[0]!.words, call, programs) : undefined
  })
  return [fed, ...found].includes(undefined) ? undefined : [fed, ...found].flatMap((each) => each ?? [])
}

/** Judges "kill", "pkill" and "killall" by what they stop: a task may stop what it has started itself. */
export function stopsPrograms(call: Call): Verdict {
  const { programs, sourcePath, readOnly } = call.context
  const stopped = programs && !readOnly ? stoppedBy(call, programs) : undefined
  if (!stopped) return ask('stops programs this task did not start')
  const others = stopped.filter(({ isOwn }) => !isOwn)
  if (others.length === 0)
    return sourcePath === undefined ? ask('stops a program that no longer runs') : allow()
  const names = others.slice(0, NAMES_MAX).map((program) => `“${nameOf(program)}” (${program.pid})`)
  const more = others.length - names.length
  const shown = `${names.join(', ')}${more > 0 ? ` and ${more} more` : ''}`
  return {
    ...ask(`stops ${shown}, which Jarn didn't start`),
    ...(call.isDirect && call.commands.length === 1 && { stops: shown }),
  }
}
