import { type Rule, rulesFor } from '../context.ts'
import { isOption, positional } from '../shell/word.ts'
import { allow, ask, refuse, repair } from '../verdict.ts'

const simctl: Rule = ({ args }) => {
  const [subcommand, device = '', ...rest] = positional(args)
  if (subcommand === 'erase' || subcommand === 'delete') return refuse('erases simulator data')
  if (subcommand === 'uninstall') return refuse('deletes an app and its data from a simulator')
  if (subcommand === 'privacy' && rest.includes('reset')) return refuse('resets simulator privacy settings')
  if (subcommand === 'keychain' && rest.includes('reset')) return refuse('erases a simulator keychain')
  if (subcommand === 'spawn' || args[0] === '--set') return ask('runs simctl in a way this task cannot check')
  return subcommand === 'boot' ? repair('simulator', `simctl boot ${device}`) : allow()
}

/** xcrun starts any program by name, so that program is what gets judged. */
const xcrun: Rule = ({ args, rawArgs, again }) => {
  const at = args.findIndex(
    (arg, index) => !isOption(arg) && !/^--?(?:sdk|toolchain)$/.test(args[index - 1] ?? ''),
  )
  const onlyLooksUp = args.slice(0, at).some((arg) => arg === '-f' || arg === '--find')
  return at < 0 || onlyLooksUp ? allow() : again(rawArgs.slice(at))
}

export const APPLE_RULES = rulesFor({
  xcrun,
  simctl,
  'altool notarytool devicectl stapler itmstransporter codesign fastlane': () =>
    ask('uses your Apple account, credentials or devices'),
  xcodebuild: () => repair('native-build', 'xcodebuild'),
})
