/*
 * Decides whether a git command line may run, needs a question or is refused. The rule git strips
 * the options before the subcommand, following "-C" into other folders, and hands the rest to the
 * table in subcommands. The entries there are option lists, or small rules such as checkout and
 * config that sort out the special forms before they turn to a list. The reason text of a verdict
 * carries meaning afterwards: its first words tell git whether only changes or history are at
 * stake, which a task may lose in its own copy. A read-only context also limits which repositories
 * may be read.
 */
import { dirname, join } from 'node:path'
import type { Call, Rule } from '../context.ts'
import { within } from '../places/disk.ts'
import { placeOf, resolvePath } from '../places/place.ts'
import { repositoryAbove } from '../places/repository.ts'
import { stdinText } from '../places/stdin.ts'
import { writeTargets } from '../places/targets.ts'
import { has, hasLetter, hasLong, isOption, operands, positional } from '../shell/word.ts'
import { allow, ask, refuse, type Verdict, worst } from '../verdict.ts'
import {
  asks,
  builds,
  commands,
  edits,
  except,
  isInProject,
  judgeBy,
  reading,
  reads,
  refuses,
} from './table.ts'

const SETTINGS = 'changes git configuration, which can make git run other programs'
/**
 * The wording matters, because LOSES_CHANGES tests how a reason begins. With another first word,
 * the same command would stay refused even in a task's own repository. This is a finished verdict
 * that checkout returns as it is, while REWRITES is a rule that stands in the table.
 */
const DISCARDS = refuse('discards changes that are not committed')
const REWRITES = refuses('rewrites or deletes git history')

/** What "git log" and "git diff" accept, apart from what writes files or starts a diff program, pager or gpg. */
const HISTORY = `-pusgiwbzEFPcmvqrRaMCn=S:G:L:U= -# --oneline --graph --all --decorate? --stat? --shortstat --numstat --summary
  --name-only --name-status --patch --no-patch --raw --check --author: --committer: --since: --until: --after: --before:
  --grep: --invert-grep --max-count= --skip= --pretty? --format: --abbrev-commit --no-abbrev-commit --abbrev? --reverse
  --merges --no-merges --first-parent --follow --date: --relative-date --cached --staged --merge-base --diff-filter=
  --ignore-all-space --ignore-space-change --ignore-space-at-eol --ignore-blank-lines --unified= --function-context
  --word-diff? --color? --no-color --color-words? --exit-code --quiet --find-renames? --find-copies? --no-renames
  --topo-order --date-order --author-date-order --tags? --branches? --remotes? --left-right --cherry-pick --cherry-mark
  --boundary --source --full-diff --minimal --patience --histogram --diff-algorithm= --text --binary --full-index --no-prefix
  --relative? --no-index --no-ext-diff --no-textconv --dirstat? --no-notes --simplify-by-decoration --not --left-only
  --right-only --count --parents --children --no-walk --cc --root --inter-hunk-context= --pickaxe-all --compact-summary
  --no-decorate --numbered --email --ancestry-path --exclude= --glob= --walk-reflogs`
/**
 * One list serves merge, cherry-pick and revert, so it also lets through an option that belongs to
 * just one of them, such as "--ff-only" for merge or "--skip" for cherry-pick.
 */
const MERGES = `-xqnvme=X=s=m: --no-edit --ff-only --no-ff --ff --squash --abort --continue --quit --skip --no-commit --stat
  --strategy= --strategy-option= --quiet --verbose --progress --no-verify --autostash --allow-unrelated-histories --message:`
/**
 * Used for fetch, for pull and for "git remote show", "update" and "prune". Options such as
 * "--squash" and "--rebase" are there for pull.
 */
const FETCHES = `-qpatvfnj=r --all --prune --tags --no-tags --depth= --unshallow --quiet --verbose --progress --jobs=
  --recurse-submodules? --dry-run --rebase? --no-rebase --autostash --no-edit --ff-only --no-ff --ff --squash --stat --no-commit`

/** Settings that only change what git writes into commits or how it prints. */
const PLAIN_SETTING =
  /^(?:user\.(?:name|email)|init\.defaultbranch|pull\.(?:rebase|ff)|push\.(?:default|autosetupremote)|core\.(?:autocrlf|eol|ignorecase|filemode|quotepath|longpaths)|fetch\.prune|rerere\.enabled|color\.\w+)$/i

/** With these, "-n" lists also beside "-f". After "-e", it would be a file name. */
const CLEANS_DRY = /^(?:-[dfnqxX]+|--(?:dry-run|force|quiet)|[^-].*)$/

/**
 * Both spellings of force count. The rules for push, checkout, branch or tag, and clean all rely
 * on this, so a change here shifts all four.
 */
const forces = (args: readonly string[]) => hasLetter(args, 'f') || hasLong(args, '--force')

/**
 * A push is never allowed without a question. A refspec can do harm without any option: "+main"
 * forces the update and ":old" deletes the remote branch, so both are refused, while "git push
 * origin main" is asked about.
 */
const push: Rule = ({ args }) =>
  forces(args) ||
  hasLetter(args, 'd') ||
  hasLong(args, '--force-with-lease', '--delete', '--mirror', '--prune') ||
  args.some((arg) => /^[+:]/.test(arg))
    ? refuse('overwrites or deletes history on a remote repository')
    : ask('pushes to a remote repository')

const switches = edits(
  '-qbctm --quiet --track? --no-track --create= --orphan= --detach --progress --guess --no-guess',
)

/** Switching branches keeps changes. Checking out files discards theirs. */
const checkout: Rule = (call) => {
  const { args, title } = call
  // "git switch" takes only branches, so it has no paths to test. For checkout, the name after
  // "-b" is left out, or "git checkout -b fix main" would count as two operands and look like a
  // checkout of files.
  const paths = title.endsWith('checkout') ? operands(args, '-b') : []
  // A single operand may be a branch or a file. "git checkout main" only switches if nothing
  // called "main" exists on disk, while "git checkout main a.ts" always names files because it has
  // two operands. A path that cannot be resolved is looked up as ".", which leans towards files
  // and so towards refusing.
  const namesFiles =
    has(args, '--') ||
    paths.length > 1 ||
    paths.some((path) => /[*?:]/.test(path) || call.context.disk.exists(resolvePath(path, call) ?? '.'))
  const discards =
    forces(args) ||
    namesFiles ||
    hasLetter(args, 'BC') ||
    hasLong(args, '--discard-changes', '--pathspec-from-file')
  return discards ? DISCARDS : switches(call)
}

const listsRefs = reads(
  `-arlvnq --list --all --remotes --show-current --contains= --no-contains= --merged? --no-merged? --points-at= --sort=
  --format: --column? --no-column --ignore-case --color? --no-color --verbose`,
)
const makesRef = edits(
  '-qtaum: --track? --no-track --set-upstream-to= --unset-upstream --message: --annotate --create-reflog --quiet',
)
/**
 * With one of these, a name is a filter and not a new ref: "git branch --contains v1" lists, while
 * "git branch v1" makes a branch.
 */
const LISTING = ['--list', '--contains', '--no-contains', '--merged', '--no-merged', '--points-at']

/** "git branch" and "git tag" list without a name, and make one with it. */
const branchOrTag: Rule = reading((call) => {
  const { args, title } = call
  // Deleting and overwriting come first, since the lists below would otherwise decide. The last
  // word of the title fills in the reason, as in "deletes or overwrites a branch". That reason
  // matches LOSES_CHANGES, so a task may do it in its own repository.
  if (forces(args) || hasLetter(args, 'dDMC') || hasLong(args, '--delete'))
    return ask(`deletes or overwrites a ${title.split(' ').at(-1)}`)
  const lists = positional(args).length === 0 || hasLetter(args, 'l') || has(args, ...LISTING)
  // Some changes need no name. "git branch --unset-upstream" has no positional word and would look
  // like a listing, so the options that set an upstream or rename send the call to makesRef.
  return lists && !hasLetter(args, 'um') && !hasLong(args, '--set-upstream-to', '--unset-upstream')
    ? listsRefs(call)
    : judgeBy(makesRef, call)
})

const config: Rule = reading((call) => {
  // Scope and type options are dropped so that the first word left is the action or the setting's
  // name: "--global user.name" leaves "user.name" alone, which is a read.
  const [first = '', ...rest] = call.args.filter(
    (arg) => !/^--(?:global|local|system|show-origin|show-scope|null|type=\w+|bool|int|path)$/.test(arg),
  )
  const readsValue =
    (/^(?:--get(?:-all|-regexp)?|get)$/.test(first) && rest.length === 1 && !isOption(rest[0]!)) ||
    // Any word after the name is its new value, also one that begins with a hyphen.
    (/^(?:--list|-l|list|[\w-]+\.[\w.-]+)$/.test(first) && rest.length === 0)
  // This must look at the unfiltered arguments, because the filter above has removed "--global"
  // and "--system". A plain setting such as "pull.rebase true" is allowed for the project, but the
  // same one with "--global" is asked about.
  const isOfProject = !has(call.args, '--global', '--system') && !call.context.readOnly
  return readsValue || (isOfProject && PLAIN_SETTING.test(first) && rest.length === 1)
    ? allow()
    : ask(SETTINGS)
})

const copyOptions = reads(
  `-qvlnsb=o=j= --quiet --verbose --progress --branch= --depth= --single-branch --no-single-branch --recurse-submodules?
  --recursive --shallow-submodules --filter= --origin= --bare --mirror --no-checkout --no-tags --initial-branch= --jobs= --sparse`,
)

const copies: Rule = (call) => {
  // The options named here take a value. Without them, "git clone -b dev team/app.git" would take
  // "dev" for the source. For "git init" the first operand is the new folder, and "." stands in
  // when there is none.
  const [source = '.', folder] = operands(call.args, '-b', '--branch', '--depth', '-o', '--origin', '-j')
  // Works out the folder that git picks by itself: the last part that is not empty, without
  // ".git". "team/app.git" gives "./app", and a slash at the end changes nothing.
  const cloned =
    folder ??
    `./${source
      .split(/[/:]/)
      .findLast(Boolean)
      ?.replace(/\.git$/, '')}`
  // All three verdicts are formed and the strictest wins. An address with "::" names a remote
  // helper, which git starts as a program, so it needs a question even when the options and the
  // folder are fine.
  return worst(
    copyOptions(call),
    source.includes('::') ? ask('starts a program in place of a connection') : allow(),
    call.title.endsWith('clone')
      ? writeTargets([cloned], call, 'appends')
      : writeTargets([source], call, 'creates'),
  )
}

const patchOptions = edits(
  `-3qskvRp=C= --3way --check --stat --numstat --summary --index --cached --reject --reverse --whitespace= --abort
  --continue --skip --quiet --signoff --verbose --recount --exclude= --include=`,
)

/** A patch from elsewhere may change any file of the project, also those that a build runs. */
const applies: Rule = (call) => {
  const { context, state } = call
  // A patch on standard input has no file name to check, so it counts as foreign. Otherwise one
  // file outside the project is enough.
  const isForeign =
    stdinText(call) !== undefined || positional(call.args).some((file) => !isInProject(file, call))
  // The whole current folder is noted as written, as the patch's own paths are not read here. This
  // has to happen even though the verdict comes from the options alone, so that what is judged
  // later can take it into account. An unknown folder cannot be noted.
  if (isForeign && !state.cwdUnknown) context.disk.noteWrite(context.disk.realTarget(state.cwd) ?? state.cwd)
  return patchOptions(call)
}

/** Any other address may hold code that is not the project's. */
const REMOTES = { match: /^[^:./~][^:]*$/ }
/**
 * "origin" and "main" fit REMOTES. "../other" fails on its first character and "host:app" on the
 * colon.
 */
const fetchesHere = builds(FETCHES, REMOTES)
const fetchesOnly = reads(FETCHES, REMOTES)

/** It changes no file and no branch of the user, so a task may do it in any repository. */
const fetch: Rule = (call) => (call.context.sourcePath === undefined ? fetchesHere : fetchesOnly)(call)

/**
 * Maps each subcommand to its rule, where a key may hold several names. In an except entry, the
 * last verdict applies when the test is true. So "git restore a.ts" is refused, since it
 * overwrites the file, while "git restore --staged a.ts" only unstages it. "git clean -fd" is
 * refused, but "git clean -nfd" just lists. "git rm" asks unless "--cached" leaves the files on
 * disk.
 */
const subcommands = commands('-v --version --exec-path', {
  'log diff show diff-tree diff-index diff-files range-diff rev-list whatchanged cherry show-branch':
    reads(HISTORY),
  shortlog: reads(
    '-snec --all --summary --numbered --email --no-merges --since: --until: --author: --group=',
  ),
  status: reads(
    `-sbvz -u* --short --branch --porcelain? --long --ignored? --untracked-files? --ahead-behind --no-ahead-behind
    --show-stash --verbose --column?`,
  ),
  'blame annotate': reads(
    `-lwsfenptbcMCL:S= -# --line-porcelain --porcelain --date= --show-email --show-name --show-number --abbrev= --ignore-rev=
    --reverse --first-parent --since: --root`,
  ),
  grep: reads(
    `-inwvclLEFGPhHIaopqWe:A=B=C=m=f= -# --cached --untracked --no-index --count --line-number --name-only
    --files-with-matches --ignore-case --word-regexp --recursive --break --heading --show-function --function-context --and
    --or --not --all-match --color? --column --only-matching --no-color --max-depth= --context= --extended-regexp
    --fixed-strings --perl-regexp`,
  ),
  'rev-parse ls-files ls-tree merge-base name-rev show-ref for-each-ref count-objects check-ignore check-attr describe version var':
    reads('*'),
  'cat-file': reads('-tspe --batch-check --batch'),
  'ls-remote': edits('-htq --heads --tags --refs --quiet --sort= --get-url --symref --branches', {
    match: /^[^:]*$/,
  }),
  'branch tag': branchOrTag,
  config,
  remote: commands('-v --verbose', {
    '': reads(),
    'get-url': reads('--all --push'),
    'show update prune': builds(FETCHES),
    '*': asks(SETTINGS),
  }),
  reflog: commands(HISTORY, { 'expire delete drop': REWRITES, '*': reads(HISTORY) }),
  stash: commands('-uakq --include-untracked --all --keep-index --quiet', {
    'list show': reads(HISTORY),
    'drop clear': refuses('deletes stashed changes'),
    'push save': edits(
      '-uakqSpm: --include-untracked --all --keep-index --quiet --staged --patch --message:',
    ),
    'pop apply branch': edits('-q --index --quiet'),
    '': edits(),
  }),
  worktree: commands('', {
    list: reads('-v --porcelain --verbose'),
    add: edits('-b=dq --detach --track --no-track --quiet', { writes: (words) => words.slice(0, 1) }),
    prune: edits('-nv --dry-run --verbose'),
    remove: asks('deletes project files'),
  }),
  submodule: commands('-q --quiet', {
    'status summary': reads('--recursive --cached'),
    'update init sync': builds(
      '-qNj= --init --recursive --depth= --remote --jobs= --quiet --progress --checkout',
    ),
  }),
  add: edits('-AupfnvN --all --update --patch --force --dry-run --verbose --intent-to-add --renormalize'),
  mv: edits('-fkvn'),
  rm: except(edits('-rfqn --cached --quiet'), (args) => !has(args, '--cached'), ask('deletes project files')),
  commit: except(
    builds(
      `-amsvqnoipm:F=C= --all --message: --signoff --verbose --quiet --no-verify --allow-empty --allow-empty-message
      --no-edit --author: --date: --fixup= --squash= --file= --dry-run --only --include --no-gpg-sign --trailer: --short`,
    ),
    (args) => hasLong(args, '--amend'),
    ask('rewrites the last commit'),
  ),
  'merge cherry-pick revert': builds(MERGES),
  fetch,
  pull: fetchesHere,
  'apply am': applies,
  push,
  reset: except(
    edits('-qpN --soft --mixed --keep --quiet --patch'),
    (args) => hasLong(args, '--hard', '--merge'),
    DISCARDS,
  ),
  clean: except(
    reads('-dfxXnq --dry-run --force --quiet'),
    (args) =>
      !(hasLetter(args, 'n') || has(args, '--dry-run')) ||
      (forces(args) && !args.every((arg) => CLEANS_DRY.test(arg))),
    refuse('deletes files that git does not track'),
  ),
  restore: except(
    edits('-qpSs= --staged --source= --quiet --patch'),
    (args) => !has(args, '--staged', '-S') || hasLetter(args, 'W') || hasLong(args, '--worktree'),
    DISCARDS,
  ),
  'checkout switch': checkout,
  'clone init': copies,
  bisect: commands('', {
    // Git starts these words as a command for each commit it tests, so they are judged as a
    // command line of their own.
    run: ({ rawArgs, again }) => again(rawArgs),
    'log view': reads(),
    'start good bad new old skip reset': edits('--no-checkout --first-parent'),
  }),
  gc: edits('-q --auto --quiet'),
  archive: edits('-vo> --format= --output> --prefix= --verbose', { match: /^[^:]*$/ }),
  'format-patch': edits('-#so> --stdout --signoff --cover-letter --numbered'),
  lfs: commands('', {
    'ls-files status env version locks': reads('-lsa --long --size --all --json'),
    'pull fetch checkout': builds('-I=X= --all --include= --exclude='),
  }),
  rebase: except(edits('--abort'), (args) => !has(args, '--abort'), ask('rewrites commits')),
  'filter-branch filter-repo update-ref prune': REWRITES,
})

/** A read may run what the settings of a repository name, and only those of the folder itself have been checked. */
function readsOwnRepository({ state, context, commands: line, index, isDirect }: Call): boolean {
  const { disk, workspace } = context
  const top = disk.realTarget(workspace)
  let folder = disk.realTarget(state.cwd)
  // The test that the folder lies within the workspace also guards the loop below. That loop
  // climbs until it reaches the top, and from a folder elsewhere it would stay at the root of the
  // disk and never end.
  if (state.cwdUnknown || !isDirect || !top || !folder || !within(top, folder)) return false
  // Looks for a nested repository between the current folder and the workspace. From /w/a/b with
  // the top /w, it checks /w/a/b and /w/a but not /w itself. "HEAD" is tested too, because a bare
  // repository has no ".git" folder.
  for (; folder !== top; folder = dirname(folder))
    if (disk.exists(join(folder, '.git')) || disk.exists(join(folder, 'HEAD'))) return false
  return !line[index]!.words.some(({ subs }) => subs.length > 0)
}

/**
 * Matches reasons such as "discards changes", "deletes stashed changes" and "rewrites commits". It
 * leaves out "deletes project files", and also "overwrites or deletes history on a remote
 * repository", because a push reaches beyond the copy.
 */
const LOSES_CHANGES = /^(?:discards|deletes(?! project)|rewrites) /

/**
 * The copy of a task begins with a commit of all that the user had, so only the task's own changes can be lost there. The
 * workers of a crew share one copy, and may discard changes only in repositories of their own.
 */
function isOfTask({ state, context }: Call): boolean {
  if (context.sourcePath === undefined || state.cwdUnknown) return false
  // The line may still have to make the repository, as in the folder of "mktemp -d".
  const top = repositoryAbove(state.cwd, context.disk) ?? '.'
  // The top of the repository decides and not the current folder, since a folder in the workspace
  // could belong to a repository further up.
  const at = placeOf(top, { state, context })
  return at === 'scratch' || (at === 'workspace' && !context.crew)
}

/** For each commit, these run a command that may change more than the repository. */
const runsCommands = ({ args }: Call): boolean =>
  /^(?:bisect|filter-)/.test(args[0] ?? '') ||
  (args[0] === 'rebase' && (hasLetter(args, 'x') || hasLong(args, '--exec')))

export const git: Rule = reading((call) => {
  // "here" moves along as options are read, while "call" keeps the original line. A second "-C" is
  // therefore resolved from the folder of the first, as git does it.
  let here = call
  let options: Verdict = allow()
  // Ends at the subcommand or at an option it does not know. Such an option stays in front, where
  // the table judges it.
  while (isOption(here.args[0] ?? '')) {
    const [option = '', value = ''] = here.args
    let taken = 1
    if (/^--(?:git-dir|work-tree)/.test(option))
      return refuse('points git at a repository outside the task workspace')
    if (option === '-C') {
      taken = 2
      if (placeOf(value, here) === 'outside')
        return refuse(`runs git in a folder outside the task workspace (${value})`)
      const cwd = resolvePath(value, here)
      // When the folder cannot be resolved, the old one stays but is marked as unknown. isOfTask
      // and readsOwnRepository then answer false, and applies notes no write.
      here = { ...here, state: { ...here.state, cwd: cwd ?? here.state.cwd, cwdUnknown: !cwd } }
    } else if (/^(?:-c|--config-env)/.test(option)) {
      // Both "-c user.name=x" and "-cuser.name=x" give "user.name". "--config-env" and a setting
      // without "=" give an empty name, which is no plain setting and so leads to a question.
      const [, name = ''] = /^-c(.+?)=/.exec(option === '-c' ? `-c${value}` : option) ?? []
      if (!PLAIN_SETTING.test(name) || call.context.readOnly)
        options = ask('sets git configuration for this run, which can make git run other programs')
      // "-c" and its setting are two words, but "-cuser.name=x" is one.
      if (!option.includes('=')) taken = 2
    } else if (option.startsWith('--exec-path=')) options = ask('points git at other programs to run')
    else if (!/^(?:-P|--no-pager|--literal-pathspecs|--no-optional-locks)$/.test(option)) break
    // Both lists are cut by the same number, because rules such as the one for "bisect run" read
    // rawArgs and need it in step with args.
    here = { ...here, args: here.args.slice(taken), rawArgs: here.rawArgs.slice(taken) }
  }
  const judged = subcommands(here)
  // Only the verdict on the subcommand can be lifted. A question raised by the options before it
  // still counts, and a rebase with "--exec" keeps its verdict because its commands may reach
  // further than the repository.
  const losesOwn = LOSES_CHANGES.test(judged.reason) && !runsCommands(here) && isOfTask(here)
  const verdict = losesOwn ? allow() : judged
  // Here an allowed subcommand is not enough: "git log" is refused if the folder fails
  // readsOwnRepository. Only "version" and "--version" are exempt, as they read no repository.
  if (call.context.readOnly)
    return readsOwnRepository(here) || /^(?:--)?version$/.test(here.args[0] ?? '')
      ? worst(verdict, options)
      : refuse('reads a repository whose settings have not been checked')
  return worst(verdict, options)
})
