/*
 * Decides for programs of the operating system, and for some media tools, whether a command may
 * run, needs a question or is refused. SYSTEM_RULES maps program names to rules; small factories
 * build those that compare the arguments with a pattern, and the others read an option table
 * first. Commands that stop programs are tested for jobs started by the same line before
 * stopsPrograms compares them with what is running. Rules that carry the reads mark still run in a
 * read-only context, where judgeBy refuses the rest.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { replacesIn, writeTargets } from '../places/targets.ts'
import { hasLetter, isOption, optionValues, type ShellWord } from '../shell/word.ts'
import { allow, ask, refuse, type Verdict, worst } from '../verdict.ts'
import { compileOptions, readOptions } from './options.ts'
import { stopsPrograms } from './stopped-programs.ts'
import {
  asks,
  commands,
  dashWords,
  edits,
  except,
  judgeBy,
  reading,
  reads,
  refuses,
  staysInside,
  unlisted,
} from './table.ts'
import { worksOnOwnFiles } from './unknown-program.ts'

/** A program that only shows something when its arguments match. */
const showsWhen = (pattern: RegExp, reason: string): Rule =>
  reading(({ args }) => (pattern.test(args.join(' ')) ? allow() : ask(reason)))
/**
 * A mismatch is refused here instead of asked about: "csrutil status" passes, while "csrutil
 * disable" gets the refusal. The arguments are joined with spaces, so a pattern that ends in $
 * also rules out further words.
 */
const showsOrRefuses = (pattern: RegExp, reason: string): Rule =>
  reading(({ args }) => (pattern.test(args.join(' ')) ? allow() : refuse(reason)))

/** With no other options than these it only reads. */
const readsWith = (options: RegExp, otherwise: Rule): Rule =>
  reading((call) => {
    const given = call.args.filter(isOption)
    // The length check matters because every() is true for an empty list: without it, a call with
    // no options would pass as reading. "plutil -p a.plist" is allowed, while "plutil -convert
    // xml1 a.plist" goes to the other rule.
    return given.length > 0 && given.every((option) => options.test(option))
      ? allow()
      : judgeBy(otherwise, call)
  })

const SETTINGS = 'changes settings on your Mac'
/**
 * Goes with refusals, whereas SETTINGS goes with questions.
 */
const SECURITY = 'changes disks or security settings of your Mac'

/**
 * Letters without a dash are options too, so "ps auxe" asks and "ps aux" does not. A word behind
 * an option such as -U or -o is its value: the e in "ps -U steve" or "ps -o etime" does not count.
 * A column named environ asks in either position.
 */
const ps: Rule = reading(({ args }) =>
  args.some((arg, at) => /^[a-zA-Z]*e[a-zA-Z]*$/.test(arg) && !/^-\w*[oOuUC]$/.test(args[at - 1] ?? '')) ||
  hasLetter(args, 'E') ||
  args.some((arg) => /\benviron/.test(arg))
    ? ask('prints the environment, which can hold keys')
    : allow(),
)

/**
 * Options behind the first operand belong to the watched command, so reading has to stop there.
 */
const WATCH = compileOptions('-dtcegbxn= --interval= --differences --no-title --color', { stops: true })

/**
 * The ">" marks an option whose value is a file that gets written. The rule receives these files
 * as `written` and has them judged as targets.
 */
const HYPERFINE = compileOptions(
  '-Niw=r=m=M= --warmup= --runs= --min-runs= --max-runs= --ignore-failure --export-json> --export-markdown> --export-csv> --style=',
)

const SIPS = compileOptions('-s=Z=z=o> --out>')
/**
 * Both rules share one option table. This one counts the pictures themselves as written, for a
 * call without a separate target; the other counts only the targets.
 */
const changesPictures = edits(SIPS, { writes: (pictures) => pictures })
const copiesPictures = edits(SIPS)

/** With a target, it leaves the pictures themselves alone. */
function sips(call: Call): Verdict {
  // Only a target that is a word of its own surely keeps the pictures as they are.
  const targets = readOptions(call.args, SIPS).written.filter((target) => call.args.includes(target))
  // "sips -Z 640 a.png --out b.png" has the target b.png, which must pass both checks; the
  // stricter verdict wins. With no target left after the filter, a.png itself is judged as the
  // file that changes.
  return targets.length > 0
    ? worst(copiesPictures(call), ...targets.map((target) => replacesIn(target, call)))
    : changesPictures(call)
}

/**
 * "kill -l" only lists signals and "kill -0 123" only tests whether a process exists. Several ids
 * behind -0 do not match and take the normal path.
 */
const stops = reading((call) => (/^-(?:0 \d+|l)$/.test(call.args.join(' ')) ? allow() : stopsPrograms(call)))

/** Whether "kill $!", "kill %1" or "kill $FIRST $SECOND" stops what the same line has started in the background. */
function stopsOwnJobs({ args, rawArgs, commands: line, index, state }: Call): boolean {
  // A function, or a trap, stands in front of what it stops.
  const before = state.scriptFolder ? line : line.slice(0, index + 1)
  const jobs = rawArgs.filter(({ value }) => !isOption(value))
  // Gathers what the line gives to the variable up to this point. One value that is not a job is
  // enough to reject it, since the variable could then hold a foreign id.
  const holdsJobs = (variable: string) => {
    const values = before.flatMap(({ words }, at) =>
      words.flatMap(({ value }) => {
        // A bare name, as in "read PID", can fill the variable from elsewhere. The name itself is
        // returned as a value, which fails the job test below.
        if (value === variable) return value
        const [, given] = new RegExp(`^${variable}\\+?=(.*)$`, 's').exec(value) ?? []
        // The list of "jobs+=($!)" is read as a command of its own.
        const list = given === '' && before[at + 1]?.before.at(-1) === '(' ? before[at + 1]!.words : []
        // An empty assignment followed by "(" takes the words of that next command as its values.
        // A word that assigns nothing adds nothing.
        return list.length > 0 ? list.map((each) => each.value) : (given ?? [])
      }),
    )
    // Lets a list grow from itself: after PIDS="$PIDS $!" the value still consists only of jobs,
    // while PIDS=1234 does not match.
    const isJob = new RegExp(`^(?:\\s|\\$!|\\$\\{?${variable}\\b\\}?)*$`)
    // An empty value passes the first test, and so does a variable that is never assigned. The
    // second test therefore demands at least one real $!.
    return values.every((value) => isJob.test(value)) && values.some((value) => value.includes('$!'))
  }
  const isOwn = ({ value, subs }: ShellWord) => {
    // Finds PID in "$PID" and "${PID}", and jobs in "${jobs[@]}".
    const variable = /^\$\{?(\w+)(?:\[[@*\d]+\])?\}?$/.exec(value)?.[1]
    // The user's own shell may have older jobs.
    const listsJobs = state.project && value === '$()' && /^\s*jobs -p\s*$/.test(subs[0] ?? '')
    return /^(?:\$!|%\d)$/.test(value) || listsJobs || (!!variable && holdsJobs(variable))
  }
  // The spare argument leaves room for one signal, as in "kill -9 $!". At least one command up to
  // this one must follow an "&", or the line has started nothing in the background.
  return (
    jobs.length > 0 &&
    args.length <= jobs.length + 1 &&
    jobs.every(isOwn) &&
    before.some((each) => each.before.includes('&'))
  )
}

/** Filters of ffmpeg that load libraries, listen for commands or write files, and paths that lead out of the folder. */
const USES_FILES =
  /\b(?:ladspa|lv2|frei0r\w*|a?zmq|dnn\w*|print|stats_file|log_path|result|filename)\b|(?:^|[=:,;'"\s])(?:[/~]|\.\.)/

/** For a program that only works on files: what its table lacks is judged like a program without one. */
const orOnOwnFiles =
  (rule: Rule): Rule =>
  (call) => {
    // Only a question can be softened. A refusal stays, and so does the question when
    // worksOnOwnFiles gives no verdict.
    const verdict = rule(call)
    return verdict.verdict === 'ask' ? (worksOnOwnFiles(call) ?? verdict) : verdict
  }

/** Whether "pkill -P" selects only what the task's own shell, or a program of the same line, has started. */
function stopsOwnChildren(call: Call): boolean {
  const { args, rawArgs, state, context } = call
  const at = args.indexOf('-P')
  const parent = rawArgs[at + 1]
  // Besides -P, only matching flags and a signal are accepted, as in "pkill -TERM -P $$". Any
  // other option could change which programs are selected.
  const isPlain = args.every(
    (arg, index) => !isOption(arg) || index === at || /^-(?:[fxi]+|\d+|[A-Z]{3,})$/.test(arg),
  )
  // Without -P, indexOf gives -1 and `parent` would be the first word, so `at` has to be tested as
  // well.
  if (at < 0 || !parent || !isPlain || context.sourcePath === undefined || !state.scriptFolder) return false
  // "$$" is the id of the shell itself. Another parent must pass the same test as for kill, with
  // the call reduced to that single word.
  return parent.value === '$$' || stopsOwnJobs({ ...call, args: [parent.value], rawArgs: [parent] })
}

/**
 * Names that share a key share a rule. For kill and pkill, the test for own jobs comes first;
 * killall selects by name and goes straight to `stops`.
 */
export const SYSTEM_RULES = rulesFor({
  'sudo su doas runas pkexec': refuses('runs with administrator rights'),
  'shutdown reboot halt poweroff': refuses('shuts down or restarts your Mac'),
  'mkfs fdisk format nvram': refuses(SECURITY),
  csrutil: showsOrRefuses(/^status$/, SECURITY),
  spctl: showsOrRefuses(/^(?:--status|(?:-a|--assess)(?: -v+| --verbose)* [^-].*)$/, SECURITY),
  fdesetup: showsOrRefuses(/^(?:status|isactive)$/, SECURITY),
  diskutil: showsOrRefuses(/^(?:list|info|apfs list|cs list)\b/, 'changes or erases disks'),
  kill: reading((call) => (stopsOwnJobs(call) ? allow() : judgeBy(stops, call))),
  pkill: reading((call) => (stopsOwnChildren(call) ? allow() : judgeBy(stops, call))),
  'killall taskkill': stops,
  ps,
  'top htop btop': reads('-bn=l=o=s=U=p=d=cHi'),
  launchctl: showsWhen(/^(?:list|print)\b/, 'changes the services that run on your Mac'),
  systemctl: commands('-al --no-pager --all --user --type= --state= --full', {
    'status is-active is-enabled is-failed list-units list-timers list-unit-files show cat list-dependencies':
      reads('-aln=t=p= --no-pager --all --user --type= --state= --full --lines= --property='),
    '': reads(),
    '*': asks('changes the services that run on your Mac'),
  }),
  service: showsWhen(/^(?:[\w.-]+ status|--status-all)$/, 'changes the services that run on your Mac'),
  crontab: showsWhen(/^-l$/, 'changes the jobs that run on a schedule'),
  defaults: showsWhen(/^(?:-currentHost )?(?:read|read-type|domains|find)\b/, SETTINGS),
  sysctl: showsWhen(/^(?:-[an]+ ?)*[\w. ]*$/, SETTINGS),
  pmset: showsWhen(/^-g\b/, SETTINGS),
  systemsetup: showsWhen(/^-get\w+$/, SETTINGS),
  tmutil: showsWhen(/^(?:list\w+|status|latestbackup|destinationinfo)\b/, 'changes your backups'),
  softwareupdate: showsWhen(/^(?:-l|--list|--history)$/, 'installs or removes software on your Mac'),
  'xcode-select': showsWhen(/^(?:-p|--print-path|-v)$/, 'changes the developer tools of your Mac'),
  log: commands('', {
    show: reads('--last= --predicate= --style= --info --debug --start= --end= --process= --no-pager'),
    stats: reads('*'),
  }),
  plutil: readsWith(/^-(?:p|lint)$/, edits()),
  plistbuddy: reading(({ args }) =>
    args.includes('-c') && optionValues(args, '-c').every((command) => /^print\b/i.test(command))
      ? allow()
      : ask(SETTINGS),
  ),
  dscl: showsWhen(/^\.? ?-?(?:list|read) \S+(?: \w+)*$/, SETTINGS),
  sips: readsWith(/^(?:-g|--getProperty)$/, sips),
  timedatectl: reads('', { match: /^(?:status|show)$/ }),
  hostnamectl: reads('', { match: /^status$/ }),
  loginctl: reads('', { match: /^(?:list-\w+|show-\w+)$/ }),
  'apt-cache dpkg-query': reads('*'),
  dpkg: reads('-lLsS --list --status'),
  // Has no reads mark, because it replaces the clipboard: judgeBy refuses it in a read-only
  // context.
  pbcopy: () => allow(),
  pbpaste: asks('reads your clipboard, which can hold passwords'),
  'screencapture imagesnap': asks('takes pictures of your screen or with your camera'),
  'shortcuts automator': asks('controls apps on your Mac'),
  'hdiutil installer': asks('opens a disk image or installs software'),
  say: edits('-v=r=o> --voice= --rate='),
  security: asks('reads or changes your keychain'),
  'open xdg-open start': asks('opens an app, a file or an address on your Mac'),
  'vim vi nvim nano emacs pico ed ex': asks('opens an editor, which can start other programs'),
  openssl: commands('', {
    'version rand': reads('-adhv -hex -base64'),
    x509: reads(
      dashWords('-in= -noout -text -subject -issuer -dates -enddate -startdate -fingerprint -serial -sha256'),
    ),
    dgst: reads(dashWords('-md5 -sha1 -sha256 -sha384 -sha512 -r -hex')),
    'req genrsa genpkey': edits(
      dashWords(
        '-x509 -newkey= -nodes -noenc -keyout> -out> -days= -subj: -addext: -algorithm= -pkeyopt= -new -sha256',
      ),
    ),
  }),
  ffprobe: reads(
    dashWords(
      '-v= -i= -show_format -show_streams -show_entries= -of= -print_format= -hide_banner -select_streams=',
    ),
  ),
  // Every operand is a file that it makes. Others are addresses, such as "tcp:host", or lists of outputs.
  ffmpeg: except(
    edits(
      dashWords(
        `-i= -y -n -ss= -t= -to= -r= -vf: -af: -filter_complex: -c= -c:v= -c:a= -vcodec= -acodec= -b:v= -b:a= -crf= -preset= -an -vn -sn
      -s= -frames:v= -vframes= -pix_fmt= -map= -movflags= -q:v= -q:a= -ar= -ac= -loop= -shortest -hide_banner -loglevel= -v= -nostdin -framerate= -f=`,
      ),
      { match: /^(?:-|(?!\w[\w+.,-]*:)[^|[\]]+)$/, writes: (files) => files },
    ),
    (args) =>
      optionValues(args, '-vf', '-af', '-filter_complex').some((filter) =>
        USES_FILES.test(filter.replace(/\bfontfile=[^:]*/g, '')),
      ),
    ask('runs ffmpeg with a filter that may read or write other files'),
  ),
  'convert magick': orOnOwnFiles(
    edits(
      dashWords(
        '-resize= -quality= -crop= -rotate= -strip -gravity= -background= -flatten -density= -colorspace= -extent= -thumbnail= -trim -auto-orient -flip -flop -negate -scale= -depth= -type= -alpha= -fuzz= -transparent=',
      ),
      // Other names can be scripts of its own, or programs.
      {
        match: /^[\w ./~-]+\.(?:png|jpe?g|gif|webp|tiff?|bmp|ico|heic|avif|pdf)$/i,
        // The last name is the output: "convert a.png b.jpg" writes only b.jpg.
        writes: (files) => files.slice(-1),
      },
    ),
  ),
  // They change their files in place, so a script may run them only in the project.
  'rename prename mmv detox mogrify jpegoptim optipng': orOnOwnFiles((call) =>
    worst(unlisted(call), staysInside(['.', ...call.args], call)),
  ),
  // Each operand is a whole command line, so "hyperfine 'git status' 'rm -rf dist'" is judged as
  // two scripts and the stricter verdict counts. An unlisted option ends this early, since its
  // value could be mistaken for a command.
  hyperfine: (call) => {
    const { operands, unlisted: option, written } = readOptions(call.args, HYPERFINE)
    return option
      ? unlisted(call, option)
      : worst(writeTargets(written, call), ...operands.map((line) => call.script(line)))
  },
  // Here the operands form one command line together, so they are joined before they are judged:
  // "watch -n 5 git status" is judged as "git status".
  watch: (call) => {
    const { operands, unlisted: option } = readOptions(call.args, WATCH)
    return option ? unlisted(call, option) : call.script(operands.join(' '))
  },
  // A format may also be a Lua script.
  pandoc: except(
    edits('-sf=t=o> --from= --to= --output> --standalone --toc --wrap= --metadata='),
    (args) => optionValues(args, '-f', '-t', '--from', '--to').some((format) => !/^[\w+-]+$/.test(format)),
    ask('runs code this task cannot check in advance'),
  ),
})
