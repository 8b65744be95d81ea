import { join } from 'node:path'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import type { Call, Rule } from '../context.ts'
import { placeOf } from '../places/place.ts'
import { has, isOption, names, optionValues, plainWord, positional, quoteArg } from '../shell/word.ts'
import { allow, ask, refuse, repair, type Verdict, worst } from '../verdict.ts'
import { runnerTool } from './runners.ts'

const SCRIPT_DEPTH_MAX = 5
const PUBLISHES = names('publish deprecate dist-tag owner access team org npm')
const SIGNS_IN = names('login logout adduser add-user token')
const INSTALLS = names('install i ci add update up upgrade remove rm uninstall un audit dedupe')
const READS = names(
  'whoami ls list ll view info show outdated why explain search root bin prefix ping help doctor fund get pack',
)
/** Any other option before the subcommand may take a value, which would be mistaken for the subcommand. */
const LEADING_FLAG =
  /^(?:-[sqgyv]|--(?:silent|quiet|global|yes|verbose|json|offline|if-present|no-[\w-]+|[\w-]+=.*))$/
const FOLDER_OPTIONS = ['--prefix', '--cwd', '--dir', '-C']
const GLOBAL = 'installs software globally on your Mac'

/** Undefined when the project has no such script. */
function projectScript(name: string, args: string[], call: Call): Verdict | undefined {
  const { state, context } = call
  const folder =
    [state.cwd, context.workspace].find((each) => context.disk.exists(join(each, 'package.json'))) ??
    state.cwd
  const manifest = join(folder, 'package.json')
  const isElsewhere = has(
    call.args,
    ...FOLDER_OPTIONS,
    '-w',
    '--workspace',
    '--workspaces',
    '--filter',
    '-r',
    '--script-shell',
  )
  if (state.cwdUnknown || isElsewhere || context.disk.isRewritten(manifest))
    return ask('runs a project script this task cannot read in advance')
  if (state.depth >= SCRIPT_DEPTH_MAX) return ask('is nested too deeply to check')
  const scripts = asObject(asObject(parseJson(context.disk.read(manifest) ?? ''))?.scripts) ?? {}
  if (typeof scripts[name] !== 'string') return undefined

  const verdicts = [`pre${name}`, name, `post${name}`].flatMap((each) => {
    const body = scripts[each]
    if (typeof body !== 'string') return []
    const passed = each === name ? args.filter((arg) => arg !== '--').map(quoteArg) : []
    const verdict = call.script([body, ...passed].join(' '), { project: true, cwd: folder })
    return verdict.verdict === 'allow'
      ? []
      : { ...verdict, reason: `${verdict.reason} (through the "${each}" script)` }
  })
  return worst(...verdicts)
}

/** Judges what npx and its like run. Undefined for any other command. */
export function packageRunner({ name, args, rawArgs, again }: Call): Verdict | undefined {
  const runner = runnerTool([name, ...args])
  if (!runner) return undefined
  const isPlain = args
    .slice(0, runner.at - 1)
    .filter(isOption)
    .every((option) => /^(?:--|-y|--yes|--no|--no-install|-q|--quiet)$/.test(option))
  const isRenamed = /@.*[:/]/.test(args[runner.at - 1]?.slice(1) ?? '') || /[\\/]/.test(runner.tool)
  const inner = again([plainWord(runner.tool), ...rawArgs.slice(runner.at)])
  return worst(
    inner,
    isPlain && !isRenamed ? allow() : ask('runs a package this task cannot check in advance'),
  )
}

export const packageManager: Rule = (call) => {
  const { name: manager, args } = call
  const found = args.findIndex((arg) => !LEADING_FLAG.test(arg))
  const at = found < 0 ? args.length : found
  const subcommand = args[at] ?? (manager === 'yarn' && !has(args, '-v') ? 'install' : 'help')
  const rest = args.slice(at + 1)
  const [first = ''] = positional(rest)

  if (subcommand === 'unpublish') return refuse('deletes a published package')
  if (PUBLISHES.has(subcommand) && !(manager === 'yarn' && subcommand === 'npm' && first === 'info'))
    return ask('publishes or changes a published package')
  if (SIGNS_IN.has(subcommand)) return ask('signs in to a package registry')
  if (subcommand === 'audit' && has(rest, 'fix') && has(args, '--force'))
    return refuse('can force breaking major upgrades of your dependencies')
  if (subcommand === 'config' || subcommand === 'set')
    return /^(?:get|list)$/.test(first)
      ? allow()
      : refuse('writes outside the task workspace (your package manager config)')
  if (subcommand === 'link' && !first) return ask('installs this package globally on your Mac')
  if (subcommand === 'global') return /^(?:list|bin|dir)$/.test(first) ? allow() : ask(GLOBAL)
  if (INSTALLS.has(subcommand)) {
    if (has(args, '-g', '--global') || optionValues(args, '--location').includes('global')) return ask(GLOBAL)
    if (
      ['.', ...optionValues(args, ...FOLDER_OPTIONS)].some(
        (folder) => !['workspace', 'scratch'].includes(placeOf(folder, call)),
      )
    )
      return ask('installs packages outside the task workspace')
    const hooks = ['preinstall', 'install', 'postinstall', 'prepare'].flatMap(
      (hook) => projectScript(hook, [], call) ?? [],
    )
    return worst(repair('install', [manager, subcommand, ...positional(rest).sort()].join(' ')), ...hooks)
  }
  if (subcommand === 'cache' && /^(?:clean|clear|rm|verify)$/.test(first))
    return repair('clean', `${manager} cache clean`)
  if (READS.has(subcommand))
    return projectScript(manager === 'npm' ? 'prepack' : subcommand, rest, call) ?? allow()

  const runs = subcommand === 'run' || subcommand === 'run-script'
  if (
    isOption(subcommand) ||
    (manager === 'npm' && !runs && !/^(?:t|test|start|stop|restart)$/.test(subcommand))
  )
    return ask(`runs ${manager} in a way this task cannot check`)
  const script = runs ? first : subcommand.replace(/^t$/, 'test')
  const scriptArgs = runs ? rest.slice(rest.indexOf(first) + 1) : rest
  // Every manager but npm runs a program of that name when there is no such script.
  return (
    projectScript(script, scriptArgs, call) ??
    (manager === 'npm' || !script ? allow() : call.again([script, ...scriptArgs].map(plainWord)))
  )
}
