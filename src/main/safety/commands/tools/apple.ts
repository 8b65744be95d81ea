/*
 * Judges the command lines of Apple's developer tools and gives each a verdict: allow, ask, refuse
 * or repair. Simple tools get a rule straight from the table helpers, while codesign, xcrun and
 * xcodebuild look at their options first. A command behind xcrun goes back through "again", so it
 * is judged as if it had been typed alone. The rules here keep no state between calls.
 */
import { type Rule, rulesFor } from '../context.ts'
import { writeTargets } from '../places/targets.ts'
import { has, hasLetter, isOption, positional } from '../shell/word.ts'
import { allow, ask, refuse, repair, worst } from '../verdict.ts'
import { compileOptions, readOptions } from './options.ts'
import { asks, builds, commands, dashWords, edits, reading, reads, refuses } from './table.ts'

/**
 * The device stands before the action, as in "privacy booted reset all", so the word is looked for
 * at any place.
 */
const holdsReset =
  (reason: string): Rule =>
  ({ args }) =>
    positional(args).includes('reset') ? refuse(reason) : allow()

const simctl = commands('', {
  'erase delete': refuses('erases simulator data'),
  uninstall: refuses('deletes an app and its data from a simulator'),
  privacy: holdsReset('resets simulator privacy settings'),
  keychain: holdsReset('erases a simulator keychain'),
  // Without a device the name is empty. For "io" below, the first two words are skipped: "io
  // booted screenshot a.png" writes a.png.
  boot: ({ args }) => repair('simulator', `simctl boot ${positional(args)[0] ?? ''}`),
  'list getenv appinfo listapps get_app_container': reads('*'),
  'install terminate shutdown openurl status_bar ui push addmedia create clone rename location': edits('*'),
  launch: edits('* --stdout> --stderr>'),
  io: edits('--type= --display= --mask= --codec=', { writes: ([, , ...files]) => files }),
})

const SHOWS_SIGNATURE = compileOptions(
  '-dvr> --display --verify --verbose? --deep --strict? --xml --requirements> --entitlements> --all-architectures',
)

const codesign: Rule = reading((call) => {
  const { unlisted, written } = readOptions(call.args, SHOWS_SIGNATURE)
  // Both tests are needed: "--sign ID -v App" holds a "v", but "--sign" is not in the list, so it
  // still asks.
  const onlyShows = !unlisted && (hasLetter(call.args, 'dv') || has(call.args, '--display', '--verify'))
  return worst(
    // "-" is the standard output, and ":" only leaves out a header.
    writeTargets(
      written.map((file) => file.replace(/^:/, '')).filter((file) => file !== '-'),
      call,
    ),
    onlyShows ? allow() : ask('uses your Apple account, credentials or devices'),
  )
})

/** xcrun starts any program by name, so that program is what gets judged. */
const xcrun: Rule = reading(({ args, rawArgs, again }) => {
  // In "--sdk macosx codesign -dv App", macosx is the value of "--sdk", so the program is found at
  // index 2.
  const at = args.findIndex(
    (arg, index) => !isOption(arg) && !/^--?(?:sdk|toolchain)$/.test(args[index - 1] ?? ''),
  )
  const onlyLooksUp = args.slice(0, at).some((arg) => arg === '-f' || arg === '--find')
  // The index comes from args but cuts rawArgs, so both must match word for word. With options
  // alone, nothing is started.
  return at < 0 || onlyLooksUp ? allow() : again(rawArgs.slice(at))
})

const buildsWithXcode = builds(
  dashWords(`-project= -workspace= -scheme= -target= -configuration= -sdk= -destination= -derivedDataPath> -quiet -verbose
  -parallel-testing-enabled= -only-testing:* -skip-testing:* -resultBundlePath> -testPlan= -arch= -allTargets -jobs= -UseModernBuildSystem=
  -skipPackagePluginValidation -skipMacroValidation -enableCodeCoverage= -showBuildSettings -list -json -showdestinations
  -disableAutomaticPackageResolution -resolvePackageDependencies -clonedSourcePackagesDirPath> -maximum-concurrent-test-simulator-destinations=`),
  {
    match:
      /^(?:build|test|clean|analyze|build-for-testing|test-without-building|CODE_SIGN\w*=.*|ONLY_ACTIVE_ARCH=\w+)$/,
  },
)

const xcodebuild: Rule = reading((call) => {
  if (/^-(?:version|showsdks)$/.test(call.args[0] ?? '')) return allow()
  // A read-only task is asked before any repair or option check.
  return call.context.readOnly
    ? ask('builds a project')
    : worst(repair('native-build', 'xcodebuild'), buildsWithXcode(call))
})

export const APPLE_RULES = rulesFor({
  xcrun,
  simctl,
  codesign,
  'altool notarytool devicectl stapler itmstransporter fastlane': asks(
    'uses your Apple account, credentials or devices',
  ),
  xcodebuild,
  agvtool: reads('', { match: /^(?:what-version|what-marketing-version)$/ }),
  xcodegen: builds('-s< --spec<', { match: /^generate$/ }),
  'swiftlint swiftformat': builds('-q --quiet --strict --fix --config< --lint --reporter='),
})
