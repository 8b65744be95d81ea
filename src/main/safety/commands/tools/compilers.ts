/*
 * Judges commands that compile, test, package or install code, from C compilers and make to cargo,
 * go and dotnet. Most programs are described by tables that name their subcommands and the options
 * each may carry. C compilers, make and "go run" have rules of their own, because their arguments
 * can pass options to other tools, bring in commands or name code from elsewhere. Those of the
 * compilers and make join several verdicts with worst, so one doubtful part decides the whole
 * command.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { resolvePath } from '../places/place.ts'
import { writeTargets } from '../places/targets.ts'
import { has } from '../shell/word.ts'
import { allow, ask, worst } from '../verdict.ts'
import {
  asks,
  builds,
  commands,
  dashWords,
  edits,
  except,
  installs,
  isInProject,
  reading,
  reads,
  staysInside,
  unlisted,
} from './table.ts'
import { judgeVariables } from './variables.ts'

const PUBLISHES = asks('publishes a package')
const GLOBAL = asks('installs software globally on your Mac')

/** Without "-B", "-wrapper", "-specs" and "-fplugin", which name other programs. */
const compile = builds(
  dashWords(`-c -S -E -v -w -g* -o> -O* -W* -std=* -I* -L* -l* -D* -U* -x= -march=* -mtune=* -fPIC -fpic -fno-* -fsanitize=* -fopenmp
  -fvisibility=* -pthread -pedantic -ansi -shared -static -MMD -MD -MP -MF> -MT= -m64 -m32 -arch= -framework= -isysroot= -include=
  -isystem= -pipe -fcolor-diagnostics -fdiagnostics-color* -fobjc-arc -stdlib=*`),
)

/** rustc names the program after its source. */
const sourceName = ({ args }: Call) =>
  args.find((arg) => /\.rs$/.test(arg))?.replace(/^.*\/|\.rs$/g, '') ?? 'a.out'

/**
 * Judges two things apart from each other: the options, and the file that is written when no
 * output is named.
 */
const compiler: Rule = reading((call) => {
  // Questions about the version write nothing, so they are answered before the test for a
  // read-only task.
  if (has(call.args, '--version', '-dumpversion', '-dumpmachine')) return allow()
  if (call.context.readOnly) return ask('compiles a program')
  const handsOn = call.args.find((arg) => /^-W[lap],|^@|^-$/.test(arg))
  // Without "-c", "-E", "-S" or "-o", the result gets a default name that no argument shows. "gcc
  // main.c" writes "a.out", and "rustc src/main.rs" writes "main", so that name is judged as a
  // target. "-o" may have its value attached, hence no end anchor there.
  const makesDefault = !call.args.some((arg) => /^-(?:[cES]$|o)/.test(arg))
  return worst(
    handsOn ? unlisted(call, handsOn) : compile(call),
    makesDefault
      ? writeTargets([call.name === 'rustc' ? sourceName(call) : 'a.out'], call, 'builds')
      : allow(),
  )
})

/**
 * Sees the arguments without the assignments, which make judges on its own.
 */
const makeOptions = builds(
  '-jkBsnqiwC<f<l= -j* --jobs? --silent --dry-run --always-make --keep-going --directory< --no-print-directory --debug?',
)

/** Targets are the project's own. An assignment or text on standard input could bring in commands. */
const make: Rule = (call) => {
  const { args, commands: line, index } = call
  // Collects the variables set on the command line. When a name is given twice, the later value
  // replaces the earlier one.
  const assigned = new Map(
    args.flatMap((arg): [string, string][] => {
      // The name may not begin with a hyphen, so "--jobs=4" is no assignment. The signs before "="
      // are cut off: "CFLAGS+=-O2" gives "CFLAGS" and "-O2". An argument that does not match
      // yields an undefined name and is dropped.
      const [, name, value] = /^([^-=][^=]*?)[:+?]*=(.*)$/s.exec(arg) ?? []
      return name === undefined ? [] : [[name, value!]]
    }),
  )
  const { pipedFrom, redirects } = line[index]!
  // Any redirect that begins with "<" counts, here-documents included, since make can read its
  // makefile from standard input.
  const isFed = pipedFrom || redirects.some(({ operator }) => operator.startsWith('<'))
  // Looks for characters with which make or a shell would expand a value or start another command.
  // "CC=clang" passes, "CC=$(tool)" does not.
  const bringsCommands = isFed || [...assigned.values()].some((value) => /[$;&|`<>()]/.test(value))
  // One prefix that ends in a colon, underscore or hyphen is allowed, so "docs:publish" and
  // "web-deploy" match, but "redeploy" does not. The end is open, so "install-tools" matches as
  // well.
  const target = args.find((arg) =>
    /^(?:[\w-]+[:_-])?(?:deploy|publish|release|upload|install|uninstall|login)/i.test(arg),
  )
  const isOfTask = call.context.sourcePath !== undefined
  // DESTDIR goes first because install targets by convention put it in front of the whole prefix.
  // With "DESTDIR=out PREFIX=/usr" the files land below "out".
  const goesTo = assigned.get('DESTDIR') ?? assigned.get('PREFIX') ?? assigned.get('prefix')
  // Lifts two checks at once: the assigned values need not stay inside the project, which
  // "PREFIX=/usr" would fail, and an install target is not asked about. A target such as "deploy"
  // still is.
  const installsHere = isOfTask && goesTo !== undefined && isInProject(goesTo, call)
  // Assignments are removed before the options are read, since they are neither options nor
  // targets.
  return worst(
    makeOptions({ ...call, args: args.filter((arg) => !/^[^-=][^=]*=/.test(arg)) }),
    judgeVariables(assigned, { project: isOfTask }),
    isOfTask && !installsHere ? staysInside([...assigned.values()], call) : allow(),
    bringsCommands ? ask(`gives ${call.name} commands this task cannot check`) : allow(),
    target && !call.state.project && !(installsHere && /^(?:un)?install/.test(target))
      ? ask(`can publish or install something (${call.name} ${target})`)
      : allow(),
  )
}

const INSTALLS = ask('installs software on your Mac')
/**
 * Matches "install", "uninstall" and "install/strip" as words and "--install" as an option, but
 * not "installer", which has no word boundary there.
 */
const installsTarget = (args: string[]) => args.some((arg) => /^(?:un)?install\b|^--install$/.test(arg))
const cmakeBuilds = except(
  builds('-jvt= --build= --target= --config= --parallel? --clean-first --verbose -j*'),
  installsTarget,
  INSTALLS,
)
/**
 * The variables after "-D" are listed by name or prefix, because others can name a program, as
 * CMAKE_CXX_COMPILER does.
 */
const cmakeConfigures = except(
  builds(
    `-LS=B>G= -DCMAKE_BUILD_TYPE=* -DCMAKE_EXPORT_COMPILE_COMMANDS=* -DCMAKE_CXX_STANDARD=* -DBUILD_* -DENABLE_* -DWITH_* -DUSE_*
    --preset= --fresh -Wno-dev* --log-level=`,
  ),
  installsTarget,
  INSTALLS,
)

/**
 * Shared by the subcommands that build or run the project. "--config" is left out on purpose of
 * the check: it can set any cargo setting, including the program that runs the results.
 */
const CARGO = `-rvqp=F=j= --package= --release --workspace --all --all-targets --all-features --no-default-features --features= --bin=
  --bins --lib --example= --examples --test= --tests --bench= --benches --doc --target= --profile= --verbose --quiet --locked --offline --frozen
  --jobs= --keep-going --message-format= --no-run --no-fail-fast --open --no-deps --document-private-items --fix --allow-dirty --allow-staged --exclude= --timings --future-incompat-report --color=`

/**
 * Options that start another program, such as "-exec" and "-toolexec", are not in the list.
 */
const GO_BUILD = `-v -x -n -a -race -cover -count= -run= -bench= -benchmem -benchtime= -short -timeout= -parallel= -p= -cpu= -json -tags= -ldflags= -gcflags= -trimpath
  -mod= -o> -coverprofile> -cpuprofile> -memprofile> -covermode= -coverpkg= -failfast -shuffle= -list= -fuzz= -fuzztime= -skip= -work -buildvcs= -fix`
/** Packages of the project. With "@version", go would download and run another one. */
const OWN_PACKAGE = /^(?!.*@)(?:\.{1,3}(?:\/.*)?|[\w./-]+)$/

/**
 * Operands must look like packages of the project: "./..." and "cmd/app" pass,
 * "example.com/tool@latest" does not.
 */
const goBuilds = builds(dashWords(GO_BUILD), { match: OWN_PACKAGE })
/**
 * "-ldflags" is listed with a free value, so the text inside it has to be searched as well:
 * "-ldflags=-extld=./tool" names a linker to run. The pattern has no anchors for that reason.
 */
const goBuild: Rule = (call) =>
  call.args.some((arg) => /-ext(?:ld|ar|ldflags)|-toolexec|-plugin/.test(arg))
    ? unlisted(call, '-ldflags')
    : goBuilds(call)

/**
 * Starts only a package that can be found here, then judges the build that comes before the start.
 */
const goRun: Rule = (call) => {
  // Without arguments the index is -1. It is raised to 0 for the slice, which is empty, so the
  // target becomes ".", the package in the current folder.
  const at = call.args.findIndex((arg) => !arg.startsWith('-'))
  const [target = '.'] = call.args.slice(Math.max(at, 0))
  // A path that begins with a dot is local by its form. A name such as "cmd/app" could also be an
  // import path from another module, so it must exist on disk. When no path can be resolved, the
  // empty string takes its place.
  const isOwn =
    OWN_PACKAGE.test(target) &&
    (/^\./.test(target) || call.context.disk.exists(resolvePath(target, call) ?? ''))
  // What follows the target belongs to the started program and is cut off: of "./cmd/app --port
  // 80" only "./cmd/app" is judged as a build.
  return isOwn ? goBuild({ ...call, args: call.args.slice(0, at + 1) }) : unlisted(call, target)
}

/**
 * "-p:" can set any MSBuild property, so the accepted ones are listed one by one.
 */
const DOTNET = `-nvc=f=r=o> --configuration= --framework= --runtime= --output> --no-build --no-restore --verbosity= --filter: --project= --nologo
  --collect= --logger= --list-tests --self-contained? --interactive --launch-profile= --watch --settings= --results-directory> --version= --force --language= --name= -n=
  -p:Configuration=* -p:Platform=* -p:Version=* -p:AssemblyVersion=* -p:FileVersion=* -p:PackageVersion=* -p:PublishSingleFile=* -p:PublishTrimmed=* -p:PublishReadyToRun=* -p:PublishAot=* -p:SelfContained=* -p:DebugType=* -p:TreatWarningsAsErrors=* -p:WarningLevel=* -p:NoWarn=*
  -p:ContinuousIntegrationBuild=* -p:CollectCoverage=* -p:CoverletOutputFormat=* -p:Threshold=* -p:UseAppHost=* -p:RuntimeIdentifier=*`

/**
 * The split within a tool follows what a subcommand reaches. For cargo, "build" stays in the
 * project, "add" fetches dependencies, "install" changes the whole Mac and "publish" goes out to
 * others. Where a listing sits beside changes, as in "rustup toolchain list", a nested table
 * separates the two and "*" takes the rest.
 */
export const COMPILER_RULES = rulesFor({
  'gcc g++ cc c++ clang clang++ gcc-13 gcc-14': compiler,
  'make gmake just task': make,
  'ar ranlib strip': builds('*'),
  // CMake expects "--build" as its first argument, so only that place is tested. "cmake --install"
  // goes to the other rule, where installsTarget finds it.
  cmake: (call) => (call.args[0] === '--build' ? cmakeBuilds(call) : cmakeConfigures(call)),
  ctest: builds(
    dashWords(
      '-V -VV -R= -E= -L= -j= -j* -C= -N -output-on-failure -verbose -parallel= -test-dir= -rerun-failed',
    ),
  ),
  ninja: except(builds('-vnkj=C=t= -j*'), installsTarget, INSTALLS),
  meson: commands('', { 'setup compile test configure': builds('-C=Dvj= -D* --buildtype= --prefix=') }),
  cargo: commands('-qv --quiet --verbose --offline --locked --color= --list --version -V', {
    'build b check c test t run r bench doc d clippy rustdoc fix nextest': builds(CARGO),
    fmt: builds('-pv --all --check --package= --verbose --quiet'),
    clean: edits('--release --doc -p= --target='),
    'new init': edits('--lib --bin --name= --vcs= --edition=', { writes: (folders) => folders }),
    'add remove rm update fetch generate-lockfile vendor': installs(
      '-Dp=F= --features= --dev --build --package= --optional --no-default-features --rename= --precise= --aggressive --recursive --dry-run --workspace',
      { match: /^[\w-]+(?:@[\w.^~=<>*, -]+)?$/ },
    ),
    'tree metadata search info locate-project version pkgid audit outdated read-manifest verify-project':
      reads(
        '-dei=F=p= --depth= --format-version= --no-deps --edges= --invert= --duplicates --features= --all-features --limit= --workspace --package= -R',
      ),
    'publish yank owner login logout': PUBLISHES,
    'install uninstall': GLOBAL,
  }),
  mix: commands('', {
    'test compile format help ecto.migrations phx.routes phx.server credo dialyzer new': builds(
      '--trace --cover --only= --seed= --stale --check-formatted --warnings-as-errors --force',
    ),
    'deps.get deps.compile': installs(),
  }),
  bazel: commands('', {
    'build test query info version': builds('-c= --config= --test_output= --keep_going'),
  }),
  hugo: except(
    builds('-DEFd>p= --minify --gc --buildDrafts --destination> --port= --baseURL='),
    (args) => args.includes('deploy'),
    ask('publishes a site'),
  ),
  'pdflatex xelatex lualatex latexmk': builds(
    dashWords(
      '-interaction= -halt-on-error -file-line-error -synctex= -pdf -xelatex -lualatex -quiet -c -C -f -g',
    ),
  ),
  typst: commands('', { 'compile watch fonts': builds('--root= --format= --ppi=') }),
  shellcheck: reads('-xs=f=e=S= --shell= --format= --severity= --exclude='),
  doxygen: builds(),
  rustc: compiler,
  rustfmt: builds('--check --edition= --verbose -v'),
  rustup: commands('', {
    'show which': reads('-v --verbose'),
    'toolchain target component': commands('', { list: reads('-v --installed'), '*': GLOBAL }),
    '*': GLOBAL,
  }),
  go: commands('', {
    'version list doc': reads(dashWords('-m -json -f= -u -all -v -short -src -deps -test -e')),
    env: reads(dashWords('-json -changed'), { match: /^\w+$/ }),
    'build test vet': goBuild,
    run: goRun,
    'fmt generate fix': builds(dashWords('-n -x -v -run='), { match: OWN_PACKAGE }),
    mod: commands('', {
      'tidy download vendor verify init': installs(dashWords('-v -x -go= -compat= -json')),
      'graph why': reads('*'),
      edit: builds(dashWords('-json -print -fmt -require= -droprequire= -go= -replace=')),
    }),
    get: installs(dashWords('-u -t -v -d -x'), { match: /^[\w./@^-]+$/ }),
    work: builds(dashWords('-r'), { match: /^(?:init|use|sync|[\w./-]+)$/ }),
    clean: edits(dashWords('-cache -testcache -i -n -x')),
    tool: commands('', { cover: edits(dashWords('-html= -func= -o> -mode=')) }),
    install: GLOBAL,
  }),
  'gofmt goimports': builds(dashWords('-w -l -d -s -e -local=')),
  'golangci-lint staticcheck': builds(
    '-vE=D=c< --fix --timeout= --enable= --disable= --config< --out-format= --new-from-rev= --verbose',
    { match: /^[\w./-]+$/ },
  ),
  swift: commands('', {
    'build test run': builds(
      '-cv -c= --configuration= --filter= --parallel --product= --target= --verbose --enable-code-coverage --skip-build --show-bin-path --package-path= --arch=',
    ),
    package: commands('', {
      'resolve update': installs(),
      // The manifest is code.
      'clean reset describe dump-package show-dependencies init tools-version':
        builds('--type= --name= --format='),
      '*': asks('runs code this task cannot check in advance'),
    }),
    format: builds('-irp --in-place --recursive --configuration<'),
    '': reads(),
    '*': asks('runs code this task cannot check in advance'),
  }),
  swiftc: compiler,
  dotnet: commands('--version --info --list-sdks --list-runtimes -d', {
    'build test run watch publish pack msbuild format clean restore': builds(DOTNET),
    'new add remove sln reference': installs(DOTNET),
    list: builds('-g --outdated --deprecated --vulnerable --include-transitive --format='),
    nuget: PUBLISHES,
    tool: commands('', { list: reads('--global -g --local'), restore: installs(), '*': GLOBAL }),
    ef: asks('changes a database this task cannot confirm it owns'),
    '': reads(),
  }),
  zig: commands('', {
    'build test run fmt build-exe build-lib': builds('-O= -D* --summary='),
    'version env zen': reads(),
  }),
  'gdb lldb': asks('opens a debugger, which can start other programs'),
})
