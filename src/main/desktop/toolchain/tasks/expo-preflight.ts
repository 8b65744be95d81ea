/*
 * Works out which warnings a worker should read before it runs an Expo project on iOS. The
 * exported function reads the project's package.json and the goal's wording, and returns no notes
 * unless both point to an Expo run on iOS. Otherwise it adds a note about missing Xcode and, for
 * projects with expo-dev-client, one about the development build, for which the helper asks the
 * booted simulator.
 */
import { asObject, textOr } from '../../../../shared/util/json.ts'
import type { ProbeRunner } from '../login-path.ts'
import type { ToolchainProbe } from '../probe.ts'
import { readProjectJson } from './package-manager.ts'

const LIST_APPS_TIMEOUT_MS = 5000
const IOS_GOAL = /\b(?:ios|iphone|simulator|expo\s*start|dev(?:elopment)? build|metro|app)\b/i
const NEEDS_XCODE =
  'The iOS simulator needs Xcode, and Xcode is not set up on this Mac. Report that first; do not install dependencies for a simulator run that cannot start.'

async function devClientNote(
  root: string,
  probe: ToolchainProbe,
  run: ProbeRunner,
  home: string,
): Promise<string> {
  const bundleId = textOr(
    asObject(asObject(readProjectJson(root, 'app.json').expo)?.ios)?.bundleIdentifier,
    '',
  )
  const xcrun = probe.tools.xcrun?.path
  const env = { PATH: probe.path.join(':'), HOME: home }
  // Stays null when xcrun or the bundle identifier is unknown, or when listing fails, for example
  // because no simulator is booted. Null means "could not tell", so the reply below then asks the
  // worker to check instead of claiming that the build is absent.
  const installed =
    xcrun && bundleId
      ? await run(xcrun, ['simctl', 'listapps', 'booted'], LIST_APPS_TIMEOUT_MS, env).catch(() => null)
      : null
  return installed !== null && !installed.includes(bundleId)
    ? `No development build (${bundleId}) for this project is installed on the booted simulator. This project uses expo-dev-client, so expo start --ios cannot open it until a development build is installed. Report that before installing dependencies or starting Metro; building one locally needs Xcode, and an EAS cloud build costs money and is asked first.`
    : `This project uses expo-dev-client: expo start --ios needs a development build${bundleId && ` (${bundleId})`} installed on the simulator. Check first with xcrun simctl listapps booted; if it is missing, report that no development build is installed before spending effort on installs.`
}

/** What stands in the way of running an Expo project on iOS. */
export async function expoPreflight(
  root: string,
  goal: string,
  probe: ToolchainProbe,
  run: ProbeRunner,
  home: string,
): Promise<string[]> {
  const { dependencies, devDependencies } = readProjectJson(root, 'package.json')
  const packages = { ...asObject(dependencies), ...asObject(devDependencies) }
  // Both tests must pass: "Fix the login screen" matches no word of IOS_GOAL, so even an Expo
  // project gets an empty list and no simulator is queried.
  if (!('expo' in packages) || !IOS_GOAL.test(goal)) return []
  // An undefined commandLineTools means unknown and does not count as lacking; a missing xcrun
  // path does.
  const lacksXcode =
    probe.platform === 'darwin' && (probe.commandLineTools === false || !probe.tools.xcrun?.path)
  return [
    ...(lacksXcode ? [NEEDS_XCODE] : []),
    ...('expo-dev-client' in packages ? [await devClientNote(root, probe, run, home)] : []),
  ]
}
