import { type Call, type Rule, rulesFor } from '../context.ts'
import { within } from '../places/disk.ts'
import { placeOf, resolvePath } from '../places/place.ts'
import { projectRoot, writeTargets } from '../places/targets.ts'
import { isOption } from '../shell/word.ts'
import { allow, ask, refuse, repair, type Verdict, worst } from '../verdict.ts'
import { compileOptions, type OptionList, type Options, readOptions } from './options.ts'

/*
 * The tables of this folder say what each program may do without a question. What they do not list is asked about.
 *
 *   reads      prints something and changes nothing. The only kind that a read-only context allows.
 *   edits      changes files of the project
 *   builds     also runs code and settings of the project
 *   installs   adds packages to the project
 *   asks       is held for the user's yes, for this reason
 *   refuses    is held as something that cannot be undone
 *   commands   a program with subcommands, each with a row of its own
 */

const KEY_MAX_CHARS = 120

const asksForHelp = (args: readonly string[]) =>
  args[0] === '--help' || (args.length === 1 && /^(?:-h|--version)$/.test(args[0]!))

/** For what no table lists. A text that may be no command, and a script of the project itself, need no table. */
export const unlisted = ({ state, title }: Call, what = ''): Verdict =>
  state.prose || state.project
    ? allow()
    : ask(`runs ${title} in a way this task cannot check${what && ` (${what})`}`)

/** Marks a rule that allows only what changes nothing when the context is read-only. */
export const reading = (judge: (call: Call) => Verdict): Rule =>
  Object.assign((call: Call) => judge(call), { reads: true as const })

export const judgeBy = (rule: Rule, call: Call): Verdict =>
  call.context.readOnly && !rule.reads ? refuse('is not known to only read') : rule(call)

/** The path that an argument holds: "/a" for "--out=/a", "b/c=/a", "html:/a" and "-I/a". A glob is cut off. */
const pathIn = (arg: string) =>
  arg
    .replace(/^(?:[^/~=]*=|-[a-zA-Z]+(?=[/~.]))/, '')
    .replace(/^(?!\w+:\/\/)(?:[^=\s]*=|\w[\w-]+:)(?=~?\/|\.\.\/)/, '')
    .replace(/(?:^|\/)\.\.\.$/, '')
    .replace(/(?:^|\/)[^/]*[*?[{].*$/s, '')

export function staysInside(args: readonly string[], call: Call): Verdict {
  const leaving = args.find((arg) => {
    const path = pathIn(arg)
    return /^(?:[./~\\]|[a-z]:[\\/])|\.\./i.test(path) && /^(?:outside|unknown)$/.test(placeOf(path, call))
  })
  return leaving ? ask(`may work on files outside the task workspace (${leaving})`) : allow()
}

/** Holds a program that runs files of the project which this line or the same ask has just written. */
export function runsOwnWrites({ context, state }: Call): Verdict {
  // What a task writes is judged where it runs, or belongs to the build of its own copy.
  const file = state.project || context.sourcePath !== undefined ? undefined : context.disk.writtenCode()
  return file ? ask(`runs project files that have just been written (${file})`) : allow()
}

/** Whether a path lies in the project. Where the workspace is the home folder, that is the one in which the shell stands. */
export function isInProject(word: string, call: Call): boolean {
  const { disk, workspace, home } = call.context
  if (workspace !== home) return /^(?:workspace|scratch)$/.test(placeOf(word, call))
  const real = disk.realTarget(resolvePath(word, call) ?? '')
  const folder = disk.realTarget(call.state.cwd)
  if (!real || !folder || call.state.cwdUnknown || folder === disk.realTarget(home)) return false
  return within(projectRoot(folder, call.context), real)
}

/** Whether an argument holds a path that leads out of the project. */
export const leavesProject = (arg: string, call: Call) =>
  /^(?:[~/]|\.\.)/.test(pathIn(arg)) && !isInProject(pathIn(arg), call)

function isProjectFile(file: string, call: Call): boolean {
  const { disk } = call.context
  // The line may still have to make it, as in "git worktree add old && make -C old".
  if (call.context.sourcePath !== undefined) return isInProject(file, call)
  const path = resolvePath(file, call)
  return !!path && disk.exists(path) && !disk.isRewritten(path) && isInProject(file, call)
}

/** An address, and a file of further arguments. */
const IS_FETCHED = /^(?:[a-z][\w+-]*:\/\/|@(?![\w-]+\/))/i

interface Operands {
  /** Every operand must match it. Without it, none may be an address. */
  match?: RegExp
  /** The operands that name a file which is written. */
  writes?(operands: string[]): string[]
}

function listed(
  options: Options,
  { match, writes }: Operands,
  call: Call,
  kind: 'reads' | 'edits' | 'builds',
): Verdict {
  const { operands, unlisted: option, run, written, values } = readOptions(call.args, options)
  if (option && asksForHelp(call.args)) return allow()
  const unknown =
    option ??
    run.find((file) => !isProjectFile(file, call)) ??
    operands.find((operand) =>
      match ? !match.test(operand) : kind !== 'reads' && IS_FETCHED.test(operand),
    ) ??
    // A value such as "./reporter.js" may be loaded as code.
    (kind === 'builds'
      ? values.find((value) => /^\.\.?\//.test(value) && !isProjectFile(value, call))
      : undefined) ??
    (kind === 'builds' && call.context.workspace === call.context.home
      ? [...operands, ...values, ...written].find((word) => leavesProject(word, call))
      : undefined)
  return worst(
    unknown === undefined ? allow() : unlisted(call, unknown),
    writeTargets([...written, ...(writes?.(operands) ?? [])], call, kind === 'builds' ? kind : 'replaces'),
    kind !== 'reads' ? staysInside(['.', ...operands, ...values], call) : allow(),
  )
}

const compiled = (list: OptionList | Options) => (typeof list === 'string' ? compileOptions(list) : list)

/** The options of a program that writes whole words after one dash, as in "go test -run". */
export const dashWords = (list: OptionList) => compileOptions(list, { singleDash: true })

export function reads(list: OptionList | Options = '', operands: Operands = {}): Rule {
  const options = compiled(list)
  const rule = reading((call) => listed(options, operands, call, 'reads'))
  return operands.writes ? rule : Object.assign(rule, { takesFiles: 'read' as const })
}

export function edits(list: OptionList | Options = '', operands: Operands = {}): Rule {
  const options = compiled(list)
  const rule = (call: Call) => listed(options, operands, call, 'edits')
  return operands.writes ? rule : Object.assign(rule, { takesFiles: 'edit' as const })
}

export function builds(list: OptionList | Options = '', operands: Operands = {}): Rule {
  const options = compiled(list)
  const rule = (call: Call) => worst(runsOwnWrites(call), listed(options, operands, call, 'builds'))
  return Object.assign(rule, { takesFiles: 'edit' as const })
}

/** The key of a remediation: the command as it was written. */
export const commandText = ({ title, args }: Call) => [title, ...args].join(' ').slice(0, KEY_MAX_CHARS)

export function installs(list: OptionList | Options = '', operands?: Operands): Rule {
  const build = builds(list, operands)
  return (call) => worst(repair('install', commandText(call)), build(call))
}

const holds = (held: Verdict): Rule => Object.assign(() => held, { reads: true as const, held })
export const asks = (reason: string): Rule => holds(ask(reason))
export const refuses = (reason: string): Rule => holds(refuse(reason))

/** The rule, except for arguments that are held. */
export const except = (rule: Rule, isHeld: (args: string[]) => boolean, held: Verdict): Rule =>
  Object.assign((call: Call) => (isHeld(call.args) ? held : judgeBy(rule, call)), { reads: true as const })

/**
 * A program whose first operand is a subcommand. `leading` lists the options before it. The row "" is for the bare
 * program, and the row "*" for every subcommand without a row.
 */
export function commands(leading: OptionList | Options, table: Record<string, Rule>): Rule {
  const { kinds, ...style } = compiled(leading)
  const options = { ...style, kinds, stops: true }
  const rows = new Map(rulesFor(table))
  return reading((call) => {
    const { args, rawArgs, title } = call
    const { first, unlisted: option, values } = readOptions(args, options)
    if (asksForHelp(args) || asksForHelp(args.slice(first + 1))) return allow()
    if (option) {
      // The value of an unknown option looks like a subcommand, so every word may be the real one.
      const held = args.flatMap((arg) => rows.get(arg)?.held ?? [])
      return worst(...held, unlisted(call, option))
    }
    const name = args[first] ?? ''
    // With an option, git opens a browser that the settings of the repository name.
    if (name === 'help' && !args.slice(first + 1).some(isOption)) return allow()
    const row = rows.get(name) ?? (name ? rows.get('*') : reads())
    const inner = {
      ...call,
      title: name ? `${title} ${name}` : title,
      args: args.slice(first + 1),
      rawArgs: rawArgs.slice(first + 1),
    }
    return worst(
      listed(options, {}, { ...call, args: args.slice(0, first) }, 'reads'),
      staysInside(values, call),
      row ? judgeBy(row, inner) : unlisted(inner),
    )
  })
}
