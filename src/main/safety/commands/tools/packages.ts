/*
 * Judges npm, yarn and similar package managers, and runners such as npx. A call is split into
 * leading options, subcommand and rest; publishing, sign-in and settings are decided first, then
 * reading, and everything else goes to the function for changes. That function handles installs
 * and edits of the manifest before it treats the word as a script. Scripts, hooks and tools
 * started this way are judged by their own commands, so a manager gives them no more rights than a
 * direct call would.
 */
import type { Call, Rule } from '../context.ts'
import { placeOf } from '../places/place.ts'
import { writeTargets } from '../places/targets.ts'
import { has, isOption, names, optionValues, plainWord, positional } from '../shell/word.ts'
import { allow, ask, refuse, repair, type Verdict, worst } from '../verdict.ts'
import { printsEnvironment } from './builtins.ts'
import { FOLDER_OPTIONS, projectScript } from './package-scripts.ts'
import { runnerTool } from './runners.ts'
import { builds, edits, isInProject, judgeBy, reading, reads, unlisted } from './table.ts'

/**
 * "npm" is here for yarn, whose registry commands read "yarn npm publish".
 */
const PUBLISHES = names('publish deprecate dist-tag owner access team org npm')
const SIGNS_IN = names('login logout adduser add-user token')
const INSTALLS = names(
  'install i ci add update up upgrade upgrade-interactive remove rm uninstall un audit dedupe prune rebuild',
)
const READS = names(
  'whoami ls list ll la view info show v outdated why explain search root bin prefix ping doctor fund get licenses',
)
const READ_OPTIONS = reads(
  `-adlgprsD --depth= --json --long --all --global --prod --dev --parseable --recursive --production --omit= --include= --link
  --silent --pattern= --workspaces --workspace= --filter= --compatible`,
)
/** A package of the registry, or a folder of the project. An address could hold any code. */
const PACKAGE = /^(?:(?:@[\w.-]+\/)?[\w.-]+(?:@[\w.^~<>=*| -]*)?|\.\.?(?:\/[\w./-]*)?|@[\w.-]+\/\*)$/
const INSTALL_OPTIONS = builds(
  `-DEOPSTWdpfBBvqyr --save --save-dev --save-exact --save-prod --save-optional --save-peer --no-save --dev --exact --optional
  --peer --production --prod --omit= --include= --force --legacy-peer-deps --strict-peer-dependencies --frozen-lockfile
  --no-frozen-lockfile --immutable --prefer-offline --offline --audit --no-audit --no-fund --no-progress --ignore-scripts
  --no-optional --package-lock-only --lockfile-only --no-lockfile --no-package-lock --pure-lockfile --silent --quiet --verbose
  --json --yes --loglevel= --workspace= --workspaces --filter= --recursive --latest --dry-run --prefix= --cwd= --dir= -C=w=F=
  --ignore-engines --ignore-workspace-root-check --workspace-root --network-timeout= --non-interactive --depth= --audit-level=
  --fix --check-files --trust`,
  { match: PACKAGE },
)
/** Any other option before the subcommand may take a value, which would be mistaken for the subcommand. */
const LEADING_FLAG =
  /^(?:-[sqgyvrdi]|-ws|--(?:silent|quiet|global|yes|verbose|json|offline|if-present|recursive|workspaces|include-workspace-root|ignore-scripts|location=\w+|loglevel=\w+|(?:prefix|workspace|filter|cwd|dir)=.*|no-[\w-]+))$/
/** What people pass to a test runner or linter through "npm test". Any other option may be a setting of npm. */
const SCRIPT_FLAG =
  /^--(?:watch|watchAll|coverage|fix|run|ci|bail|update|verbose|headed|ui|debug|port|host|prod|production|mode|grep|testNamePattern|updateSnapshot|runInBand|reporter)(?:=[\w:.-]*)?$/
/**
 * These take the next argument as their value, so subcommandAt skips two places. The forms joined
 * by "=" belong to LEADING_FLAG and take one.
 */
const LEADING_VALUE = /^(?:-[wCF]|--(?:prefix|workspace|filter|cwd|dir))$/
const GLOBAL = 'installs software globally on your Mac'

/** The fields of a manifest that neither run code nor name packages. */
const PLAIN_FIELD =
  /^(?:name|version|description|type|private|license|author|homepage|main|module|types|keywords(?:\[\])?|engines\.\w+)(?:=|$)/

/** Judges what npx and its like run. Undefined for any other command. */
export function packageRunner({ name, args, rawArgs, again }: Call): Verdict | undefined {
  // The position counts the command name too. In "npx -y eslint src" it is 2: args[1] is "eslint",
  // the options before it are args.slice(0, 1), and its own arguments begin at rawArgs[2].
  const runner = runnerTool([name, ...args])
  if (!runner) return undefined
  const isPlain = args
    .slice(0, runner.at - 1)
    .filter(isOption)
    .every((option) => /^(?:--|-y|--yes|--no|--no-install|-q|--quiet)$/.test(option))
  const isRenamed = /@.*[:/]/.test(args[runner.at - 1]?.slice(1) ?? '') || /[\\/]/.test(runner.tool)
  // The tool is judged as a command of its own, and the doubts about the package can only make
  // that verdict worse.
  const inner = again([plainWord(runner.tool), ...rawArgs.slice(runner.at)])
  return worst(
    inner,
    isPlain && !isRenamed ? allow() : ask('runs a package this task cannot check in advance'),
  )
}

function installation(manager: string, subcommand: string, rest: string[], call: Call): Verdict {
  const { args } = call
  if (has(args, '-g', '--global') || optionValues(args, '--location').includes('global')) return ask(GLOBAL)
  const isInside = (folder: string) => /^(?:workspace|scratch)$/.test(placeOf(folder, call))
  // Both the current folder and every folder given by an option must be acceptable, as either may
  // decide where the packages go.
  if (!isInside('.') || !optionValues(args, ...FOLDER_OPTIONS).every((folder) => isInProject(folder, call)))
    return ask('installs packages outside the task workspace')
  // An install can run these scripts of the manifest. The arguments are emptied because
  // projectScript would otherwise answer folder options, already checked above, with a question.
  const hooks = ['preinstall', 'install', 'postinstall', 'prepare'].flatMap(
    (hook) => projectScript(hook, [], { ...call, args: [] }) ?? [],
  )
  // Sorting makes the order of the packages irrelevant: "npm install b a" and "npm install a b"
  // both give "npm install a b".
  const key = [manager, subcommand, ...positional(rest).sort()].join(' ')
  return worst(repair('install', key), INSTALL_OPTIONS({ ...call, args: rest }), ...hooks)
}

/** Where the subcommand stands among the arguments. */
function subcommandAt(args: readonly string[]): number {
  // For "--prefix app install" the first step skips two arguments and the result is 2. An option
  // in neither pattern ends the loop and is then taken as the subcommand, which leads to unlisted
  // in the function for changes. The result may lie past the end when there is no subcommand.
  let at = 0
  while (at < args.length && (LEADING_FLAG.test(args[at]!) || LEADING_VALUE.test(args[at]!)))
    at += LEADING_VALUE.test(args[at]!) ? 2 : 1
  return at
}

function changes(manager: string, subcommand: string, rest: string[], call: Call): Verdict {
  const { args } = call
  const [first = ''] = positional(rest)
  if (subcommand === 'link' && !first) return ask('installs this package globally on your Mac')
  // Must come before the test for installs, which also contains "upgrade": bun's own "upgrade"
  // replaces bun itself, not packages of the project.
  if (subcommand === 'global' || `${manager} ${subcommand}` === 'bun upgrade') return ask(GLOBAL)
  if (INSTALLS.has(subcommand)) return installation(manager, subcommand, rest, call)
  if (subcommand === 'cache' && /^(?:clean|clear|rm|verify)$/.test(first))
    return repair('clean', `${manager} cache clean`)
  if (subcommand === 'pkg' || (subcommand === 'init' && !first)) {
    // The first operand is the action, so fields start at the second. "pkg set version=2.0.0"
    // touches a plain field only, while "pkg set scripts.test=x" sets code and is judged as a
    // write to package.json as well.
    const setsCode =
      subcommand === 'pkg' &&
      !positional(rest)
        .slice(1)
        .every((field) => PLAIN_FIELD.test(field))
    return worst(
      edits('-y --yes')({ ...call, args: rest }),
      setsCode ? writeTargets(['package.json'], call, 'appends') : allow(),
    )
  }
  // Such commands run a package whose name begins with "create-": "npm init vite@latest app" is
  // judged as "create-vite app", without the version.
  if (subcommand === 'init' || subcommand === 'create')
    return call.again([`create-${first.replace(/@[\w.^~-]*$/, '')}`, ...rest.slice(1)].map(plainWord))
  // A version change runs up to three scripts of the manifest, so they are judged along with the
  // options. Other operands fall through to the checks below.
  if (subcommand === 'version' && /^(?:(?:pre)?(?:patch|minor|major)|prerelease|\d[\w.+-]*)$/.test(first))
    return worst(
      edits('-m: --message: --no-git-tag-version --preid=')({ ...call, args: rest }),
      ...['preversion', 'version', 'postversion'].flatMap(
        (hook) => projectScript(hook, [], { ...call, args: [] }) ?? [],
      ),
    )
  if (subcommand === 'pack') return projectScript('prepack', [], { ...call, args: [] }) ?? allow()
  // Rewritten to the general form and judged from the start: "yarn workspace web build" becomes
  // "--workspace=web build".
  if (manager === 'yarn' && subcommand === 'workspace')
    return packageManager({ ...call, args: [`--workspace=${first}`, ...rest.slice(1)] })
  // The word "foreach" and short flags are dropped, so "yarn workspaces foreach -A run build" is
  // judged as "--workspaces run build".
  if (manager === 'yarn' && subcommand === 'workspaces')
    return packageManager({
      ...call,
      args: ['--workspaces', ...rest.filter((arg) => !/^(?:foreach|-\w+)$/.test(arg))],
    })

  const runs = subcommand === 'run' || subcommand === 'run-script'
  // Without "run", npm starts only these few scripts, while the other managers take any remaining
  // word as a script or program.
  if (
    isOption(subcommand) ||
    (manager === 'npm' && !runs && !/^(?:t|tst|test|start|stop|restart)$/.test(subcommand))
  )
    return unlisted(call, subcommand)
  // A bare "run" names no script, and npm then just lists them.
  if (runs && !first) return allow()
  const script = runs ? first : subcommand.replace(/^ts?t$/, 'test')
  const scriptArgs = runs ? rest.slice(rest.indexOf(first) + 1) : rest
  // npm reads options up to "--" itself, and the others pass on all that follow the script.
  const end = args.indexOf(manager === 'npm' ? '--' : script)
  // Holds what the manager reads itself. In "npm test -- --dir x" that is "test" alone, so "--dir"
  // is not mistaken for a folder option when projectScript gets these arguments.
  const own = end < 0 ? args : args.slice(0, end)
  const setting = own.find(
    (arg) =>
      /^--?\w/.test(arg) && !LEADING_FLAG.test(arg) && !LEADING_VALUE.test(arg) && !SCRIPT_FLAG.test(arg),
  )
  // An unknown option could change how the manager runs the script. Inside a project script this
  // is not raised.
  if (setting && !call.state.project) return unlisted(call, setting)
  // Every manager but npm runs a program of that name when there is no such script.
  return (
    projectScript(script, scriptArgs, { ...call, args: own }) ??
    // Without a script of that name, "npm run env" prints the variables.
    (script === 'env' ? printsEnvironment : undefined) ??
    (manager === 'npm' ? allow() : call.again([script, ...scriptArgs].map(plainWord)))
  )
}

export const packageManager: Rule = reading((call) => {
  const { name: manager, args } = call
  const at = subcommandAt(args)
  // Without a subcommand, yarn installs, unless -v asks for its version. The others only print
  // help, which is allowed just below.
  const subcommand = args[at] ?? (manager === 'yarn' && !has(args, '-v') ? 'install' : 'help')
  const rest = args.slice(at + 1)
  const [first = ''] = positional(rest)

  if (subcommand === 'help' || rest[0] === '--help') return allow()
  if (subcommand === 'unpublish') return refuse('deletes a published package')
  // Among yarn's registry commands, "yarn npm info" only reads and is let through to the later
  // checks.
  if (PUBLISHES.has(subcommand) && !(manager === 'yarn' && subcommand === 'npm' && first === 'info'))
    return ask('publishes or changes a published package')
  if (SIGNS_IN.has(subcommand)) return ask('signs in to a package registry')
  // Has to precede the general handling, where "audit" counts as an install and would not be
  // refused here.
  if (subcommand === 'audit' && has(rest, 'fix') && has(args, '--force'))
    return refuse('can force breaking major upgrades of your dependencies')
  // Only reading the settings is possible, and names that suggest a credential lead to a question
  // because the value would be printed.
  if (subcommand === 'config' || subcommand === 'set')
    return /^(?:get|list|ls)$/.test(first)
      ? rest.some((arg) => /auth|token|password|redacted/i.test(arg))
        ? ask('prints keys or passwords of a package registry')
        : allow()
      : refuse('writes outside the task workspace (your package manager config)')
  if (subcommand === 'global' && /^(?:list|bin|dir)$/.test(first)) return allow()
  // A bare "audit" counts as reading only in a read-only task; otherwise it is handled as an
  // install.
  const reads =
    READS.has(subcommand) ||
    (subcommand === 'audit' && !first && call.context.readOnly) ||
    `${subcommand} ${first}` === 'pkg get' ||
    `${subcommand} ${first}` === 'cache dir'
  // Managers other than npm may run a script that shares its name with a reading subcommand, so
  // such a call is not treated as a mere read and goes on to be judged as a script.
  const isScript = manager !== 'npm' && !call.context.readOnly && projectScript(subcommand, rest, call)
  if (reads && !isScript) return READ_OPTIONS({ ...call, args: rest })
  return judgeBy((inner: Call) => changes(manager, subcommand, rest, inner), call)
})
