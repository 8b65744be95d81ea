/*
 * Maps the command-line tools of JavaScript projects to the rules that judge them. Most entries
 * are lists of accepted options handed to a shared helper, and `commands` picks the entry by
 * subcommand first. Tools that start other programs have rules of their own, which work out the
 * command line that would run and pass it to `call.script` or `call.again`. That way "cross-env
 * A=1 jest" ends at the rule for jest. Where a tool has several effects, `worst` keeps the
 * strictest verdict.
 */
import { type Rule, rulesFor } from '../context.ts'
import { writeTargets } from '../places/targets.ts'
import { optionValues, plainWord, quoteArg } from '../shell/word.ts'
import { allow, worst } from '../verdict.ts'
import { compileOptions, readOptions } from './options.ts'
import { asks, builds, commands, edits, reads, refuses, unlisted } from './table.ts'
import { judgeVariables } from './variables.ts'

const PUBLISHES = 'publishes a package'
/**
 * Shared by the development servers and, further down, by expo. The lists are joined in template
 * strings, which have to supply the space between them.
 */
const SERVES = `-dsqp=H= --port= --host? --hostname= --open? --mode= --config< --strictPort --force --clearScreen --cors --turbo
  --turbopack --debug --silent --logLevel= --watch --w`

/**
 * Has no `stops`, unlike the two option lists below: the operands are separate lines or script
 * names, not one command with options of its own.
 */
const runnerOptions = compileOptions(
  `-kn:c:p:rslit --names: --prefix-colors: --prefix: --kill-others --kill-others-on-fail --success: --raw --hide: --restart-tries= --parallel
  --serial --sequential --continue-on-error --print-label --silent --race --max-processes= --aggregate-output --group --timings`,
)

/** Each operand is a command line, or names a script of the project. */
const runsEach: Rule = (call) => {
  const { operands, unlisted: option } = readOptions(call.args, runnerOptions)
  // `concurrently` takes whole command lines, while `npm-run-all`, `run-p` and `run-s` take names
  // of package scripts. So "run-s lint test" becomes "npm run lint" and "npm run test", and
  // "concurrently npm:lint" becomes "npm run lint".
  const namesScripts = call.name !== 'concurrently'
  const lines = operands.map((each) =>
    namesScripts ? `npm run ${each}` : each.replace(/^(npm|yarn|pnpm):/, '$1 run '),
  )
  // Each line is judged as a script of its own and one bad line decides the result. The `project`
  // state is handed on unchanged, so wrapping a command in a runner makes its handling neither
  // looser nor stricter.
  return worst(
    option ? unlisted(call, option) : allow(),
    ...lines.map((line) => call.script(line, { project: call.state.project })),
  )
}

/**
 * `stops` ends the reading at the started command, whose own options must not be taken for those
 * of the starter, as in "c8 node --test". The report folders marked with ">" are what arrives as
 * `written`.
 */
const starterOptions = compileOptions(
  `-e=r=n=x= --reporter= --report-dir> --reports-dir> --all --check-coverage --include= --exclude= --extension= --lines= --branches= --functions= --statements=
  --silent --clean --skip-full --per-file`,
  { stops: true },
)

/** Starts the command that follows its options and variables. */
const startsNext: Rule = (call) => {
  const { args, rawArgs, state, again } = call
  // `first` is where the options end. The test on `values` below leaves out dotenv, whose "-e"
  // names a settings file: ".env" starts with a dot and would look like a reporter to be loaded.
  const { first, unlisted: option, values, written } = readOptions(args, starterOptions)
  // A value such as "./reporter.js" may be loaded as code.
  const foreign =
    option ?? (call.name === 'dotenv' ? undefined : values.find((value) => /^[./~]/.test(value)))
  const variables: [string, string][] = []
  // Collects the variables up to the command. For "cross-env NODE_ENV=test -- jest" it stores
  // NODE_ENV, steps over "--" and stops at index 2, so "jest" is judged next.
  let at = first
  for (; at < args.length; at++) {
    // The `s` flag lets a value contain line breaks. Without it such an argument would not match
    // and would be taken for the command.
    const [, name, value] = /^(\w+)=(.*)$/s.exec(args[at]!) ?? []
    if (name) variables.push([name, value!])
    else if (args[at] !== '--') break
  }
  // The variables are judged as well as the command, since they can change what it does. If no
  // command follows, the options, report folders and variables alone decide.
  return worst(
    foreign ? unlisted(call, foreign) : allow(),
    writeTargets(written, call, 'builds'),
    judgeVariables(variables, state),
    at < args.length ? again(rawArgs.slice(at)) : allow(),
  )
}

/**
 * Reading stops at the script, because whatever follows belongs to the script.
 */
const nodemonOptions = compileOptions(
  '-qVLCIw=e=i=d=x: --watch= --ext= --ignore= --delay= --quiet --verbose --legacy-watch --inspect? --exec:',
  { stops: true },
)

/**
 * Works out which command nodemon would keep restarting and has that command judged instead.
 */
const nodemon: Rule = (call) => {
  const { first, unlisted: option } = readOptions(call.args, nodemonOptions)
  if (option) return unlisted(call, option)
  const script = call.rawArgs.slice(first)
  // Looks just at the options in front of the script, so an "-x" meant for the script is not
  // mistaken for nodemon's. If the option is repeated, the last one counts.
  const program = optionValues(call.args.slice(0, first), '-x', '--exec').at(-1)
  // The program is left unquoted because it may carry options of its own, while the remaining
  // words are quoted to stay whole. `nodemon -x "ts-node --esm" app.ts` is judged as "ts-node
  // --esm app.ts".
  if (program !== undefined)
    return call.script([program, ...script.map(({ value }) => quoteArg(value))].join(' '))
  // Without "--exec" the script is judged as if node ran it, so "nodemon app.js" becomes "node
  // app.js". With no script named there is nothing further to judge here.
  return script.length > 0 ? call.again([plainWord('node'), ...script]) : allow()
}

/** The options that test runners and linters take from a person. */
const TESTS = `-uwbiot:c<g: -# --watch --watchAll? --run --coverage? --testNamePattern: --grep: --reporter= --reporters=
  --config< --bail? --verbose --silent --update --updateSnapshot --ci --runInBand --maxWorkers= --testPathPattern= --project=
  --changed? --onlyChanged --related --retry= --timeout= --testTimeout= --passWithNoTests --no-coverage --workers= --headed --debug
  --ui --browser= --shard= --forceExit --detectOpenHandles --colors --color --no-color --environment= --recursive --exit --no-cache
  --clearCache --listTests --json --findRelatedTests --typecheck --pool= --threads --no-threads --no-watch --globals --dir=
  --root= --spec= --max-failures= --repeat-each= --trace= --update-snapshots --list --pass-with-no-tests --logHeapUsage --allowOnly
  --exclude= --fgrep: --parallel --no-file-parallelism --last-failed --quiet --headless --sequence.* --randomize --seed=`
/**
 * One list serves all the linters and formatters below, so an option added for one tool is
 * accepted for the others as well. Check what it means in each of them before adding it.
 */
const LINTS = `-wulxqf=c<o> --fix --fix-dry-run --ext= --max-warnings= --cache --no-cache --quiet --format= --config< --write --check
  --list-different --ignore-path= --ignore-unknown --ignore-pattern= --no-error-on-unmatched-pattern --no-eslintrc --report-unused-disable-directives
  --log-level= --loglevel= --single-quote --no-semi --tab-width= --print-width= --trailing-comma= --staged --changed --unsafe
  --apply --color --no-color --cache-location> --output-file> --debug --rule: --parser= --error-on-warnings --diagnostic-level=
  --max-diagnostics= --reporter= --files-ignore-unknown? --stdin-filepath=`

/** Tools of JavaScript projects. They run the project's own code and settings. */
export const JAVASCRIPT_RULES = rulesFor({
  'tsc vue-tsc': builds(
    `-bpwvi -p= -t=m= --noEmit --build --watch --project= --outDir> --outFile> --declaration --emitDeclarationOnly --skipLibCheck
    --strict --target= --module= --moduleResolution= --jsx= --lib= --esModuleInterop --allowJs --checkJs --incremental --pretty?
    --listFiles --showConfig --init --clean --force --noEmitOnError --sourceMap --resolveJsonModule --traceResolution --diagnostics
    --extendedDiagnostics --rootDir= --types= --declarationMap --isolatedModules --dry --verbose`,
  ),
  'vitest jest mocha ava tap jasmine karma cypress-run': builds(TESTS),
  playwright: commands('', {
    test: builds(TESTS),
    'install install-deps': builds('--with-deps --force --dry-run'),
    'show-report show-trace merge-reports': builds('--port= --host=localhost --reporter='),
  }),
  cypress: commands('', {
    'run open': builds(`${TESTS} -b=s= --e2e --component`),
    'verify info version': reads(),
  }),
  'eslint prettier stylelint oxlint xo standard tslint': builds(LINTS),
  biome: commands('', {
    'check lint format ci': builds(LINTS),
    'init migrate': edits('--write'),
    'explain rage version': reads(),
  }),
  'vite next nuxt nuxi astro remix react-scripts vue-cli-service svelte-kit gatsby ng storybook docusaurus parcel':
    commands(SERVES, {
      'dev serve start preview build lint test check info typecheck prepare generate export sync optimize cleanup storybook':
        builds(
          `${SERVES} ${TESTS} --outDir> --base= --sourcemap? --minify? --ssr? --emptyOutDir --no-lint --prod --configuration= --dist-dir> --profile`,
        ),
      '': builds(),
      'add telemetry deploy login publish': asks('can publish or install something'),
    }),
  'webpack rollup esbuild tsup swc babel gulp grunt unbuild microbundle': builds(
    `-cwdo> --config< --watch --mode= --outfile> --outdir> --out-dir> --bundle --minify --sourcemap? --platform= --format= --target=
    --progress --env= --out-file> --extensions= --dts --clean --splitting --external:* --define:* --loader:* --log-level= --packages=
    --tree-shaking? --metafile> --presets= --copy-files --devtool= --stats? --splitting --jsx=* --alias:*`,
  ),
  'turbo nx lerna': commands('', {
    'run build test lint dev check typecheck format affected run-many watch serve e2e graph': builds(
      '-pt= --filter= --force --parallel --concurrency= --no-cache --all --target= --targets= --projects= --base= --head= --scope= --stream --since= --dry? --continue --output-logs= --log-order= --skip-nx-cache --configuration= --watch',
    ),
    'ls list show report version daemon': reads('*'),
    publish: asks(PUBLISHES),
    'login link': asks('can publish or install something'),
  }),
  'concurrently npm-run-all run-p run-s': runsEach,
  nodemon,
  'cross-env cross-env-shell dotenv shx c8 nyc': startsNext,
  'mkdirp make-dir': edits('-p', { writes: (folders) => folders }),
  'copyfiles cpy cpx ncp': edits('-ufaeVE= --up= --flat --exclude= --clean --cwd=', {
    // The last operand is the destination and the ones before it are sources. In "cpx a.txt out"
    // just "out" counts as written, whereas for `mkdirp` above all operands do.
    writes: (files) => files.slice(-1),
  }),
  'wait-on': reads('-it= --timeout= --interval='),
  'expo react-native': commands('', {
    'start run:ios run:android run-ios run-android export prebuild config doctor install lint bundle log-ios log-android':
      builds(
        `${SERVES} -ciaw -d= --ios --android --web --clear --tunnel --lan --localhost --dev-client --no-dev --device? --simulator= --platform=
      --clean --no-install --reset-cache --variant= --scheme= --configuration= --fix --check --type= --json --output-dir> --entry-file= --bundle-output>`,
      ),
    'publish login logout register upload:ios upload:android': asks('can publish or install something'),
  }),
  'create-vite create-next-app create-react-app create-expo-app create-astro create-vue create-svelte create-remix create-nuxt create-turbo':
    builds(
      `-t= -y --template= --ts --typescript --js --javascript --eslint --tailwind --app --src-dir --no-src-dir --import-alias= --yes
      --use-npm --use-pnpm --use-yarn --no-git --skip-install --no-tailwind --no-eslint --turbopack --router`,
      { match: /^(?!~|\/|\.\.)/ },
    ),
  tailwindcss: builds('-iowmc< -i=o> --input= --output> --watch --minify --config< --content='),
  'knip depcheck madge size-limit svelte-check tsd publint attw license-checker npm-check-updates ncu':
    builds(
      '-uiw --production --fix --strict --json --image> --circular --extensions= --summary --tsconfig= --threshold= --interactive --upgrade --pack --include= --exclude= --ts-config=',
    ),
  // A hook runs its command later, when git calls it, so the command is judged now as if it ran at
  // once. For `husky add .husky/pre-commit "npm test"` both "npm test" and the hook file being
  // written are judged.
  husky: (call) => {
    // The defaults keep a bare "husky" or a missing hook from passing undefined on to the checks
    // below.
    const [action = '', hook = '', command = ''] = call.args
    // `builds` returns a rule, which is called right away with the same call. Its option list is
    // empty and `match` names the few words expected there.
    return /^(?:add|set)$/.test(action)
      ? worst(call.script(command), writeTargets([hook], call))
      : builds('', { match: /^(?:init|install|uninstall|\.husky)$/ })(call)
  },
  'lint-staged commitlint changeset': builds('--from= --to= --edit? --empty --verbose -e', {
    match: /^(?!publish$)/,
  }),
  pm2: commands('', {
    'list ls status logs show describe info monit': reads('--lines= --nostream --err --out'),
    'delete kill flush unstartup': refuses('stops or deletes processes'),
  }),
  'cap capacitor': commands('', { 'sync copy update build ls doctor add': builds() }),
  typedoc: builds('--out> --entryPoints= --tsconfig= --json>'),
})
