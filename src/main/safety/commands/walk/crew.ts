/*
 * Decides whether a command may run when a crew worker issues it; for other sessions the verdict
 * is an allow. The words are first read as a simctl call, and one that targets a simulator other
 * than the worker's own is refused. Whatever passes is then stripped of its runners and matched
 * against commands that open or activate a window on the user's screen, which leads to a question.
 * Both checks yield a reason text or a falsy value, and the exported function turns that into a
 * verdict.
 */
import type { Setting } from '../context.ts'
import { has, isOption, names, operands, optionValues, positional, programName } from '../shell/word.ts'
import { unwrapRunners } from '../tools/runners.ts'
import { allow, ask, refuse, type Verdict } from '../verdict.ts'

const SIMULATOR_HELP = 'use its own task simulator instead'
const GUI_LAUNCHERS = names(
  'code code-insiders cursor windsurf zed subl idea webstorm pycharm studio xed mate',
)
/**
 * Their first operand is no existing device, so "simctl create Foo" passes even for a worker
 * without a simulator.
 */
const SIMCTL_NO_DEVICE = names('list help create runtime')

const activates = (what: string) =>
  `${what} opens and activates Simulator.app, which takes your focus; a crew worker should ${SIMULATOR_HELP}`
const emulator = (what: string) =>
  `${what} opens the Android emulator window on your screen, which takes your focus`

function mobileReason(name: string, args: string[]): string | false {
  const verbs = positional(args)
  const [verb = '', second = ''] = verbs
  const both = `${name} ${verb}`
  if (both === 'expo run:ios') return activates(both)
  if (both === 'expo run:android') return emulator(both)
  if (both === 'expo start')
    return has(args, '--ios', '-i')
      ? activates('expo start --ios')
      : has(args, '--android', '-a') && emulator('expo start --android')
  if (/^(?:react-native|rnc-cli) run-(?:ios|android)$/.test(both))
    return (verb === 'run-ios' ? activates : emulator)(`react-native ${verb}`)
  if (both === 'flutter emulators')
    return (
      has(args, '--launch') &&
      'launches a simulator or emulator window on your screen, which takes your focus'
    )
  // Without "-d" the device is undefined and the command still counts as activating; only "-d
  // web-server" passes.
  if (/^flutter (?:run|drive|attach)$/.test(both)) {
    const device = optionValues(args, '-d', '--device-id')[0]?.toLowerCase()
    return device !== 'web-server' && activates(device ? `${both} -d ${device}` : both)
  }
  // The operands are joined so that one pattern covers "cap run ios" and "ionic capacitor run
  // ios". The platform in group 1 picks the reason, and the matched text names the command in it.
  const native = /^(?:cap|ionic) (?:cap |capacitor )?(?:run|open) (ios|android)\b/.exec(
    [name, ...verbs].join(' '),
  )
  if (native) return (native[1] === 'ios' ? activates : emulator)(native[0])
  if (/^(?:cordova (?:run|emulate) ios|tauri ios (?:dev|run|open))$/.test(`${both} ${second}`))
    return activates(`${both} ${second}`)
  // A bare "emulator -list-avds" has neither an operand nor an argument that begins with "-avd",
  // so it isn't held.
  return name === 'emulator' && (verb !== '' || args.some((arg) => arg.startsWith('-avd'))) && emulator(name)
}

/** The hold for a command that would open or activate a window on the user's screen. */
function crewCommandHold(command: string, commandArgs: readonly string[]): { reason: string } | null {
  const [first, ...args] = unwrapRunners([command, ...commandArgs])
  const name = programName(first)
  const [verb = ''] = positional(args)
  const opensSimulator =
    name === 'simulator' || (name === 'open' && /simulator/i.test(optionValues(args, '-a', '-b').join()))
  // The first match gives the reason, so Simulator.app must stand before the general entry for
  // "open", which "open -a Simulator" matches too.
  const reason = [
    opensSimulator &&
      `opens Simulator.app on your screen, which takes your focus; a crew worker should ${SIMULATOR_HELP}`,
    name === 'open' &&
      args.some((arg) => arg !== '-h' && arg !== '--help') &&
      'opens a window or app on your screen while you work',
    GUI_LAUNCHERS.has(name) &&
      !has(args, '--version', '-v', '--help', '-h') &&
      'opens an editor window on your screen while you work',
    mobileReason(name, args),
    name === 'playwright' &&
      /^(?:codegen|open|cr|ff|wk|show-trace|show-report)$/.test(verb) &&
      `playwright ${verb} opens a browser window on your screen`,
    name === 'playwright' &&
      verb === 'test' &&
      has(args, '--headed', '--ui', '--debug') &&
      'runs the tests in a visible browser window on your screen',
    name === 'cypress' && verb === 'open' && 'cypress open opens its app window on your screen',
    name === 'osascript' && 'controls apps on your Mac and can bring one to the front',
  ].find(Boolean)
  return reason ? { reason } : null
}

function simctlArguments([command, ...args]: readonly string[]): string[] {
  if (programName(command) === 'simctl') return args
  // "xcrun --find simctl" only prints a path. Options behind "simctl" belong to simctl itself and
  // don't count here.
  const isLookup = args
    .slice(0, args.indexOf('simctl'))
    .some((arg) => /^(?:-f$|--find$|--show-sdk-)/.test(arg))
  const runsSimctl =
    programName(command) === 'xcrun' && operands(args, '--sdk', '-sdk', '--toolchain')[0] === 'simctl'
  // "xcrun --sdk iphonesimulator simctl boot X" gives "boot X". An empty list means that the line
  // doesn't run simctl.
  return runsSimctl && !isLookup ? args.slice(args.indexOf('simctl') + 1) : []
}

function crewSimulatorTarget(words: readonly string[], own: string | undefined): string | false {
  const [subcommand, ...rest] = simctlArguments(words).filter((arg) => !isOption(arg))
  if (!subcommand || SIMCTL_NO_DEVICE.has(subcommand) || !rest[0]) return false
  // This comes before the comparison with the worker's own device, because "booted" can match
  // another worker's simulator.
  if (has(rest, 'booted', 'all'))
    return "aims at whichever simulator is booted, or at all of them, instead of this worker's own"
  if (!own) return 'uses a simulator, and this worker has none of its own'
  return rest[0].toLowerCase() !== own.toLowerCase() && "uses a simulator that is not this worker's own"
}

export function crewVerdict(words: readonly string[], { crew, crewSimulator }: Setting): Verdict {
  if (!crew || !words[0]) return allow()
  const refusal = crewSimulatorTarget(words, crewSimulator?.())
  if (refusal) return refuse(refusal)
  const hold = crewCommandHold(words[0], words.slice(1))
  return hold ? ask(hold.reason) : allow()
}
