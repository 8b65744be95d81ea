import type { Call, Rule } from '../context.ts'
import { placeOf, resolvePath } from '../places/place.ts'
import { writeTargets } from '../places/targets.ts'
import { has, hasLetter, hasLong, isOption, names, operands, positional } from '../shell/word.ts'
import { allow, ask, refuse, type Verdict, worst } from '../verdict.ts'

const READS =
  names(`status log diff show blame shortlog describe grep rev-parse rev-list ls-files ls-tree ls-remote cat-file
  merge-base name-rev show-ref for-each-ref count-objects check-ignore diff-tree range-diff cherry version`)
const LOCAL_CHANGES = names('add mv merge cherry-pick revert fetch pull apply am')
const STARTS_PROGRAMS = [
  '--upload-pack',
  '--receive-pack',
  '--exec',
  '--open-files-in-pager',
  '--ext-diff',
  '--submodule',
  '--output',
  '--template',
  '--config',
  '--unsafe-paths',
  '--separate-git-dir',
]

const DISCARDS = refuse('discards changes that are not committed')
const REWRITES = refuse('rewrites or deletes git history')
const SETTINGS = ask('changes git configuration, which can make git run other programs')

/** Whether the arguments only list, for a subcommand that can also change. */
export function onlyLists(subcommand: string, args: string[]): boolean {
  const [first = ''] = positional(args)
  switch (subcommand) {
    case 'branch':
    case 'tag':
      return (
        (!first || has(args, '-l', '--list', '--contains', '--merged')) &&
        args
          .filter(isOption)
          .every((arg) =>
            /^(?:-[arlvn]+|--(?:list|all|remotes|show-current|contains|(?:no-)?merged|sort=.*|format=.*))$/.test(
              arg,
            ),
          )
      )
    case 'remote':
      return /^(?:show|get-url|)$/.test(first)
    case 'reflog':
      return !/^(?:expire|delete|drop)$/.test(first)
    case 'stash':
      // After an option, "list" is the message or a path of a new stash.
      return /^(?:list|show)$/.test(args[0] ?? '')
    case 'worktree':
    case 'submodule':
      return /^(?:list|show|status)$/.test(first)
    case 'config':
      // Any word after the name is its new value, also one that begins with a hyphen.
      if (/^(?:--(?:global|local) )?\w+\.[\w.]+$/.test(args.join(' '))) return true
      return (
        /^(?:--get(?:-all|-regexp)?|--list|-l|get|list)$/.test(
          args.filter((arg) => !/^--(?:global|local)$/.test(arg))[0] ?? '',
        ) &&
        positional(args).length <= (/^(?:get|list)$/.test(first) ? 2 : 1) &&
        !hasLong(args, '--unset', '--unset-all', '--edit')
      )
    default:
      return READS.has(subcommand)
  }
}

function gitChange(subcommand: string, args: string[], call: Call): Verdict {
  const forces = hasLetter(args, 'f') || hasLong(args, '--force')
  const [first = ''] = positional(args)
  switch (subcommand) {
    case 'push':
      return forces ||
        hasLetter(args, 'd') ||
        hasLong(args, '--force-with-lease', '--delete', '--mirror', '--prune') ||
        args.some((arg) => /^[+:]/.test(arg))
        ? refuse('overwrites or deletes history on a remote repository')
        : ask('pushes to a remote repository')
    case 'reset':
      return hasLong(args, '--hard', '--merge') ? DISCARDS : allow()
    case 'clean':
      return /^(?:-[dxX]*n[dxX]*|--dry-run)$/.test(args[0] ?? '') && !forces
        ? allow()
        : refuse('deletes files that git does not track')
    case 'restore':
      return has(args, '--staged') && !hasLetter(args, 'W') && !hasLong(args, '--worktree')
        ? allow()
        : DISCARDS
    case 'checkout':
    case 'switch': {
      const paths = subcommand === 'checkout' ? operands(args, '-b') : []
      const namesFiles =
        has(args, '--') ||
        paths.length > 1 ||
        paths.some((path) => /[*?:]/.test(path) || call.context.disk.exists(resolvePath(path, call) ?? '.'))
      return forces ||
        namesFiles ||
        hasLetter(args, 'BC') ||
        hasLong(args, '--discard-changes', '--pathspec-from-file')
        ? DISCARDS
        : allow()
    }
    case 'stash':
      return first === 'drop' || first === 'clear' ? refuse('deletes stashed changes') : allow()
    case 'branch':
    case 'tag':
      return forces || hasLetter(args, 'dDMC') || hasLong(args, '--delete')
        ? ask(`deletes or overwrites a ${subcommand}`)
        : allow()
    case 'commit':
      return hasLong(args, '--amend') ? ask('rewrites the last commit') : allow()
    case 'rm':
      return has(args, '--cached') ? allow() : ask('deletes project files')
    case 'clone':
    case 'init': {
      const [source = '.', folder] = operands(args, '-b', '--branch', '--depth')
      const cloned =
        folder ??
        `./${source
          .split(/[/:]/)
          .findLast(Boolean)
          ?.replace(/\.git$/, '')}`
      return hasLetter(args, 'uc') ? SETTINGS : writeTargets([subcommand === 'clone' ? cloned : source], call)
    }
    case 'config':
    case 'remote':
      return SETTINGS
    case 'rebase':
      return ask('rewrites commits')
    case 'filter-branch':
    case 'filter-repo':
    case 'reflog':
    case 'update-ref':
    case 'prune':
      return REWRITES
    default:
      return LOCAL_CHANGES.has(subcommand)
        ? allow()
        : ask(`runs a git command this task cannot check (git ${subcommand})`)
  }
}

function gitSubcommand([subcommand, ...args]: string[], call: Call): Verdict {
  if (!subcommand) return allow()
  const startsPrograms =
    hasLong(args, ...STARTS_PROGRAMS) ||
    args.some((arg) => arg.startsWith('ext::')) ||
    (subcommand === 'grep' && hasLetter(args, 'O')) ||
    (subcommand === 'ls-remote' && hasLetter(args, 'u'))
  const options = startsPrograms
    ? ask('uses git in a way that can write files or start other programs')
    : allow()
  if (onlyLists(subcommand, args)) return options
  const isInside =
    ['workspace', 'scratch'].includes(placeOf('.', call)) || /^(?:clone|init)$/.test(subcommand)
  return worst(
    gitChange(subcommand, args, call),
    options,
    isInside ? allow() : ask('changes a repository that may be outside the task workspace'),
  )
}

export const git: Rule = (call) => {
  const { args } = call
  let here = call
  let options = allow()
  let at = 0
  for (; isOption(args[at] ?? ''); at++) {
    const option = args[at]!
    if (/^--(?:git-dir|work-tree)/.test(option))
      return refuse('points git at a repository outside the task workspace')
    if (option === '-C') {
      const folder = args[++at] ?? ''
      if (placeOf(folder, here) === 'outside')
        return refuse(`runs git in a folder outside the task workspace (${folder})`)
      const cwd = resolvePath(folder, here)
      here = { ...here, state: { ...here.state, cwd: cwd ?? here.state.cwd, cwdUnknown: !cwd } }
    } else if (/^(?:-c|--config-env)/.test(option)) {
      options = ask('sets git configuration for this run, which can make git run other programs')
      if (!option.includes('=')) at++
    } else if (option.startsWith('--exec-path=')) options = ask('points git at other programs to run')
    else if (!/^(?:-[Pv]|--no-[\w-]+|--literal-pathspecs|--exec-path|--version|--help)$/.test(option))
      options = ask(`gives git an option this task cannot check (${option})`)
  }
  return worst(gitSubcommand(args.slice(at), here), options)
}
