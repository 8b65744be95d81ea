/*
 * Decides how commands of Python's package managers, test runners, linters, servers and modules
 * are judged. A table maps program names to rules, and nested tables choose by subcommand between
 * reading, building, installing and asking the user. Commands that only start another one, such as
 * "uv run", strip their own options and send the rest through the whole judgement again. Installs
 * with pip take an extra step first, which tells a virtual environment or a named folder from the
 * Python of the Mac.
 */
import { type Rule, rulesFor } from '../context.ts'
import { writeTargets } from '../places/targets.ts'
import { has, optionValues, plainWord } from '../shell/word.ts'
import { allow, ask, worst } from '../verdict.ts'
import { sharesFolder } from './network.ts'
import { asks, builds, commands, edits, except, installs, reads } from './table.ts'

const PUBLISHES = asks('publishes a package')
const GLOBAL = asks('installs software globally on your Mac')
/**
 * This is a finished verdict, unlike the two rules above, so pipInstall and the "uv pip" entry can
 * return it directly from their own conditions.
 */
const SYSTEM_PYTHON = ask('installs Python packages into the Python on your Mac')

/** Packages of the index, requirement files, and the project itself. An address could hold any code. */
const PACKAGE =
  /^(?:[\w.-]+(?:\[[\w,.-]+\])?(?:\s*(?:[=<>!~]=?|@)=?\s*[\w.*]+,?)*|\.{0,2}\/?[\w./-]*(?:\[[\w,.-]+\])?)$/

const pipOptions = installs(
  `-Uqveyr<c<t> --upgrade --quiet --verbose --editable --yes --requirement< --constraint< --no-deps --no-cache-dir --pre --force-reinstall
  --no-build-isolation --disable-pip-version-check --target> --prefix> --root> --only-binary= --no-binary= --dry-run --system
  --upgrade-strategy= --require-hashes --progress-bar= --timeout= --retries= --no-input --all-extras --extra= --python=`,
  { match: PACKAGE },
)

/**
 * Also handles "uninstall", so removing a package from the Python of the Mac leads to the same
 * question as installing one.
 */
const pipInstall: Rule = (call) => {
  const { args, original, prefix, context } = call
  // This comes before the look at virtual environments, so an active one can't turn these options
  // into a local install.
  if (has(args, '--user', '--break-system-packages'))
    return ask('installs Python packages outside the task workspace')
  // A named folder counts as a destination of its own: "pip install -t vendor x" is not taken for
  // an install into the Python of the Mac, but "vendor" must then pass writeTargets.
  const targets = optionValues(args, '--target', '-t', '--prefix', '--root')
  // One of these signs is enough. The pattern wants a relative path with a slash, so
  // "./venv/bin/pip" counts as local, while "pip", "/usr/bin/pip" and "~/venv/bin/pip" need one of
  // the other signs.
  const isLocal =
    /^[^/~].*\//.test(original) ||
    prefix.has('VIRTUAL_ENV') ||
    context.env?.VIRTUAL_ENV ||
    call.state.inVirtualEnv
  // The stricter of the two verdicts wins: acceptable options don't excuse a bad target folder,
  // nor the other way round. With neither a local sign nor a target, the options are not looked
  // at, because the question is asked anyway.
  return isLocal || targets.length > 0 ? worst(pipOptions(call), writeTargets(targets, call)) : SYSTEM_PYTHON
}

const pip = commands(
  '-qv --quiet --verbose --disable-pip-version-check --no-input --no-cache-dir --isolated',
  {
    'list show freeze check inspect debug index search': reads(
      '-oufvlq --outdated --uptodate --format= --user --local --files --verbose --not-required --all --path= --quiet --disable-pip-version-check',
    ),
    'install uninstall': pipInstall,
    // Both run the setup code of a package.
    download: builds('-d> -r< --dest> --no-deps', { match: PACKAGE }),
    wheel: builds('-w> -r< --wheel-dir> --no-deps', { match: PACKAGE }),
    config: commands('', { 'list get debug': reads('-v'), '*': asks('changes the settings of pip') }),
    cache: commands('', { 'dir info list': reads(), 'purge remove': edits() }),
  },
)

/** Judges the command that follows a subcommand such as "run". */
export const runsNext: Rule = ({ args, rawArgs, again }) => {
  // Skips the runner's own flags that take no value. Any other option ends the search and is
  // handed on as the first word, so an option that takes a value must not simply be added here:
  // its value would then be judged as the program.
  const at = args.findIndex(
    (arg) => !/^(?:--|-[qv]|--(?:frozen|no-sync|quiet|isolated|no-project|locked|active))$/.test(arg),
  )
  // Only flags, or nothing at all, as in "uv run -q": no command follows that could be judged.
  if (at < 0) return allow()
  // "uv run main.py" starts Python.
  return again([...(/\.py$/.test(args[at]!) ? [plainWord('python3')] : []), ...rawArgs.slice(at)])
}

/**
 * Shared by pytest and the "test", "fmt" and "lint" subcommands of the poetry entry. Listing "-o"
 * here is not enough for pytest, whose entry also checks the value: "xfail_strict=true" fits its
 * pattern, but "addopts=-x" has a hyphen after the "=" and is asked about.
 */
const TESTS = `-vqsxlk:m:n=c<o: -v* -q* -r* --verbose --quiet --maxfail= --count= --lf --ff --last-failed --failed-first --tb= --durations= --cov? --cov-report=
  --cov-fail-under= --no-cov --cov-append --collect-only --co --pdb --capture= --markers --fixtures --setup-show --disable-warnings --exitfirst --stepwise --sw
  --numprocesses= --dist= --junitxml> --junit-xml> --color= --ignore= --deselect= --strict-markers --no-header --no-summary
  --showlocals --snapshot-update --reuse-db --create-db --asyncio-mode= --benchmark-only --timeout= --import-mode= --cache-clear --runslow --headed -#`
/**
 * One list for all the linters and for "uv format". An option added for one tool is accepted for
 * the others too, so check what it means in each of them.
 */
const LINTS = `-vqdl=t=j=n=S --check --diff --fix --unsafe-fixes --fix-only --select= --ignore= --extend-select= --line-length= --target-version= --quiet
  --verbose --exclude= --output-format= --statistics --preview --config< --show-fixes --watch --no-cache --exit-zero --profile= --check-only
  --strict --ignore-missing-imports --install-types --non-interactive --show-error-codes --pretty --no-incremental --python-version=
  --max-line-length= --max-complexity= --count --show-source --disable= --enable= --rcfile< --jobs= --score= --explicit-package-bases
  --follow-imports= --namespace-packages --skip-string-normalization --skip-magic-trailing-comma --no-error-summary --warnings -m= -p= --color --stdin-filename=
  --recursive= --severity-level= -rix= --in-place --remove-all-unused-imports --remove-unused-variables --py3*`

/**
 * rules.ts spreads these entries into one Map, where the last entry for a name wins: a name here
 * replaces the same name from a table spread earlier and gives way to one spread later. In the
 * poetry entry, the pattern of "config" can't match any word, so only a call without operands fits
 * it, and the pattern for "env" and its neighbours shuts out "remove", "use" and "prune".
 */
export const PYTHON_RULES = rulesFor({
  'pip pip3': pip,
  uv: commands('-qv --quiet --verbose --offline --no-cache --directory= --project=', {
    'tree version': reads('--depth= --outdated --package='),
    'sync add remove lock venv init build': installs(
      `-qvUpn -p= --all-extras --dev --no-dev --extra= --group= --frozen --locked --upgrade --python= --optional= --all-groups --no-install-project --upgrade-package= --seed --lib --app --package= --script= --editable --raw= --bounds= --wheel --sdist`,
      { match: PACKAGE },
    ),
    run: runsNext,
    pip: commands('', {
      'list show freeze check tree': reads('--outdated --format='),
      'install uninstall sync compile': (call) =>
        has(call.args, '--system') ? SYSTEM_PYTHON : pipOptions(call),
    }),
    python: commands('', { 'list find dir': reads('--only-installed'), '*': GLOBAL }),
    tool: commands('', { 'list dir': reads(), '*': GLOBAL }),
    self: GLOBAL,
    cache: commands('', { dir: reads(), 'clean prune': edits() }),
    'format fmt': builds(LINTS),
    publish: PUBLISHES,
  }),
  uvx: runsNext,
  'poetry pdm rye hatch pipenv': commands('-nqv --no-interaction --quiet --verbose', {
    'show check list info version status outdated graph env': reads(
      '-tlov --tree --latest --outdated --info --path --list --top-level --venv --py',
      {
        match: /^(?!remove$|use$|prune$)/,
      },
    ),
    'install add update lock remove sync build init': installs(
      '-DGdEfnq -G=E= --dev --group= --with= --without= --only= --extras= --all-extras --no-root --no-interaction --sync --no-update --deploy --no-dev --optional --editable --dry-run --prod --no-self --no-lock',
      { match: PACKAGE },
    ),
    config: reads('--list', { match: /^(?!)/ }),
    'test fmt lint': builds(TESTS),
    run: runsNext,
    publish: PUBLISHES,
  }),
  'twine flit': commands('', { check: reads(), build: builds(), '*': PUBLISHES }),
  pipx: commands('', {
    'list environment': reads('--short --json'),
    '*': asks('installs or removes software on your Mac'),
  }),
  'conda mamba micromamba': commands('', {
    'list info search': reads('-enacf --envs --json --name= --export -c='),
    env: commands('', { list: reads(), '*': asks('changes Python environments on your Mac') }),
    '*': asks('changes Python environments on your Mac'),
  }),
  // A setting may hold further options, or name folders.
  'pytest py.test': except(
    builds(TESTS),
    (args) => optionValues(args, '-o').some((setting) => !/^\w+=[\w.]*$/.test(setting)),
    ask('runs pytest in a way this task cannot check (-o)'),
  ),
  unittest: builds('-vfbqs=p=t=k: --verbose --failfast --buffer', { match: /^(?:discover|[\w./-]+)$/ }),
  'ruff black isort flake8 mypy pylint pyright pyflakes pycodestyle bandit autopep8 autoflake yapf pyupgrade vulture ty':
    builds(LINTS),
  coverage: commands('', {
    run: ({ args, rawArgs, again }) => {
      // The pattern has no end anchor, so "--source=src" is skipped together with its value.
      // "coverage run --branch -m pytest" stops at "-m" and is judged as "python3 -m pytest".
      const at = args.findIndex((arg) => !/^--(?:source|branch|omit|append|parallel-mode)/.test(arg))
      // When nothing but such options is found, the index is -1, and slice(-1) would keep just the
      // last word. Zero hands on all of them.
      return again([plainWord('python3'), ...rawArgs.slice(Math.max(at, 0))])
    },
    'report html xml json combine erase lcov': edits(
      '-mi --show-missing --skip-covered --fail-under= --omit= --include= -d> -o>',
    ),
  }),
  'tox nox': builds('-re=s= --recreate --session= --parallel? -p', { match: /^[\w.-]+$/ }),
  'pre-commit': commands('', {
    run: builds('-av --all-files --verbose --files --show-diff-on-failure --hook-stage='),
    'install autoupdate install-hooks validate-config': builds('--hook-type= -t='),
  }),
  'uvicorn gunicorn hypercorn daphne flask streamlit celery fastapi': builds(
    `-bwpAl=h= -b=w=p=A= --reload --host= --port= --workers= --bind= --app= --debug --log-level= --timeout= --worker-class= -k=`,
    { match: /^(?:run|worker|beat|dev|routes|[\w./-]+:\w+(?:\(\))?|[\w./-]+\.py)$/ },
  ),
  venv: builds('--system-site-packages --clear --upgrade --prompt= --without-pip --upgrade-deps', {
    writes: (folders) => folders,
  }),
  virtualenv: builds('-p= --python=', { writes: (folders) => folders }),
  'json.tool': reads('--indent= --sort-keys --compact --no-ensure-ascii --json-lines', {
    // The first file is the input and the second the output: "a.json b.json" gives "b.json" as
    // written, and a single file gives none, since the result is then printed.
    writes: (files) => files.slice(1, 2),
  }),
  'http.server': sharesFolder,
  build: builds('-wsno> --wheel --sdist --outdir> --no-isolation'),
  'py_compile compileall': builds('-qf'),
  'calendar this site platform': reads('', { match: /^\d*$/ }),
  'sphinx-build mkdocs': builds('-b=WEja= --strict --clean', { match: /^(?!gh-deploy$)/ }),
  jupyter: commands('', {
    'kernelspec --version --paths': reads('*', { match: /^list$/ }),
    nbconvert: builds('--to= --execute --output> --inplace'),
  }),
})
