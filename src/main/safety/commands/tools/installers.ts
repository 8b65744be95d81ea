/*
 * Judges package managers by their subcommand. Each program has rows of patterns and outcomes,
 * which bySubcommand turns into a rule. Installs for the project become a repair, while global
 * installs and publishing are asked about. Forms such as "poetry run" pass the command behind them
 * on to be judged by itself. Unlike in a strict table, what no row matches is allowed.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { writeTargets } from '../places/targets.ts'
import { has, optionValues, positional } from '../shell/word.ts'
import { allow, ask, repair, type Verdict, worst } from '../verdict.ts'

const KEY_MAX_CHARS = 120
const GLOBAL = ask('installs software globally on your Mac')
const SYSTEM_PYTHON = ask('installs Python packages into the Python on your Mac')
const PUBLISHES = ask('publishes a package')
const SOFTWARE = ask('installs or removes software on your Mac')

/**
 * The command becomes the key of the repair, as in "poetry add requests". It is cut at 120
 * characters, so two long commands that differ only after that give the same key.
 */
const install = ({ name, args }: Call) => repair('install', [name, ...args].join(' ').slice(0, KEY_MAX_CHARS))

/** Judges the command that follows a subcommand such as "run". */
const runsNext: Rule = ({ args, rawArgs, again }) =>
  again(rawArgs.slice(args.indexOf(positional(args)[0]!) + 1))

/**
 * The first row whose pattern matches the positional words decides. A held row may match at any word, because
 * the value of a leading option looks like a subcommand.
 */
export function bySubcommand(...rows: [pattern: string, outcome: Verdict | Rule][]): Rule {
  // Each pattern must end at a space or at the end of the text, so "rm" does not match "rmx". The
  // pattern "^$" matches a call without any words, such as a bare "bundle", which installs.
  const table = rows.map(([pattern, outcome]) => ({
    outcome,
    first: new RegExp(`^(?:${pattern})(?: |$)`),
    anywhere: new RegExp(`(?:^| )(?:${pattern})(?: |$)`),
  }))
  return (call) => {
    const words = positional(call.args).join(' ')
    const hasLeadingOption = call.args[0]?.startsWith('-')
    // The order of the rows decides, not that of the words. In "uv --directory app tool run x",
    // both "tool run" and "run" match, and the question about a global install wins only because
    // its row comes first.
    const row = table.find(({ first, anywhere }) => (hasLeadingOption ? anywhere : first).test(words))
    return typeof row?.outcome === 'function' ? row.outcome(call) : (row?.outcome ?? allow())
  }
}

const pipInstall: Rule = (call) => {
  const { args, original, prefix, context } = call
  if (has(args, '--user', '--break-system-packages'))
    return ask('installs Python packages outside the task workspace')
  const targets = optionValues(args, '--target', '-t', '--prefix', '--root')
  // A path such as ".venv/bin/pip" points to an environment of the project. A bare "pip" or
  // "/usr/bin/pip" does not, and then needs VIRTUAL_ENV, set on the line or in the environment.
  const isLocal = /^[^/~].*\//.test(original) || prefix.has('VIRTUAL_ENV') || context.env?.VIRTUAL_ENV
  // "--target lib" avoids the Python of the Mac even without an environment, but its folder still
  // has to pass as a place to write.
  return isLocal || targets.length > 0 ? worst(install(call), writeTargets(targets, call)) : SYSTEM_PYTHON
}

/**
 * Rows run from special to general. For swift, "package resolve" must stand before "package", and
 * the last row ".*" turns the usual default around, so that "swift script.swift" is asked about.
 * The key for pod keeps only the subcommand, so its options make no difference.
 */
export const INSTALLER_RULES = rulesFor({
  'pip pip3': bySubcommand(
    ['install|uninstall', pipInstall],
    ['config (?:set|unset|edit)', ask('changes the settings of pip')],
  ),
  uv: bySubcommand(
    ['tool (?:install|run)|python install|self', GLOBAL],
    ['publish', PUBLISHES],
    ['run', runsNext],
    ['sync|add|pip|lock', (call) => (has(call.args, '--system') ? SYSTEM_PYTHON : install(call))],
  ),
  poetry: bySubcommand(['publish', PUBLISHES], ['run', runsNext], ['install|add|update|lock', install]),
  'twine flit': bySubcommand(['upload|publish', PUBLISHES]),
  'pipx mas port apt apt-get winget choco': bySubcommand([
    String.raw`(?:install|upgrade|uninstall|remove|inject|reinstall|purge|autoremove|run)\S*`,
    SOFTWARE,
  ]),
  brew: bySubcommand([
    'install|reinstall|upgrade|uninstall|remove|rm|tap|untap|link|unlink|services|cleanup|autoremove|pin|bundle|sh|ruby|irb|edit',
    SOFTWARE,
  ]),
  conda: bySubcommand([
    'install|remove|uninstall|update|create|env|run',
    ask('changes Python environments on your Mac'),
  ]),
  gem: bySubcommand(
    ['push|yank|owner', PUBLISHES],
    ['i|install|uninstall|update|exec', ask('installs Ruby gems on your Mac')],
  ),
  bundle: bySubcommand(['exec', runsNext], ['install|update|^$', install]),
  cargo: bySubcommand(['publish|yank|owner|login', PUBLISHES], ['install|uninstall', GLOBAL]),
  go: bySubcommand(['install', GLOBAL], ['get|mod download', install]),
  composer: bySubcommand(['global', GLOBAL], ['exec', runsNext], ['install|require|update', install]),
  pod: bySubcommand(
    ['trunk', ask('publishes a pod')],
    ['install|update|^$', ({ args }) => repair('install', `pod ${positional(args)[0] ?? 'install'}`)],
  ),
  'dart flutter': bySubcommand(
    ['pub publish', PUBLISHES],
    ['pub global', GLOBAL],
    ['pub get', install],
    ['run', ({ name }) => (name === 'flutter' ? repair('native-build', 'flutter run') : allow())],
    ['clean', repair('clean', 'flutter clean')],
  ),
  swift: bySubcommand(
    ['package resolve', install],
    ['build|test|run|package', allow()],
    ['.*', ask('runs code this task cannot check in advance')],
  ),
})
