/*
 * Prepares ssh arguments so that a connection fails instead of waiting at a prompt, and turns the
 * output of a failed one into a hint for the user.
 */
import type { SystemName } from '../../../../platform/operating-system.ts'
import { machineNoun } from '../../../../shared/island/platform-wording.ts'

const CONNECT_TIMEOUT_SECONDS = 10

/** The arguments for a connection that never waits for a person. The caller's own settings are kept. */
export function sshWithDefaults(args: readonly string[]): string[] {
  // Covers both spellings: `-o BatchMode=no` and `-oBatchMode=no` each yield `BatchMode=no`, and
  // other arguments become empty text.
  const settings = args.map((arg, index) =>
    args[index - 1] === '-o' ? arg : arg.startsWith('-o') ? arg.slice(2) : '',
  )
  // ssh ignores case in option names, so `-oconnecttimeout=3` drops the default timeout and leaves
  // only `BatchMode=yes`.
  const defaults = Object.entries({ BatchMode: 'yes', ConnectTimeout: CONNECT_TIMEOUT_SECONDS })
    .filter(([name]) => !settings.some((setting) => setting.toLowerCase().startsWith(name.toLowerCase())))
    .flatMap(([name, value]) => ['-o', `${name}=${value}`])
  // The defaults must come first, because ssh takes words after the destination as the remote
  // command.
  return [...defaults, ...args]
}

/** Empty when the output shows no known cause. */
export function sshFailureHint(output: string, destination: string, platform: SystemName): string {
  const machine = machineNoun(platform)
  if (/Host key verification failed|REMOTE HOST IDENTIFICATION HAS CHANGED/i.test(output))
    return `This ${machine} has not connected to ${destination} before (or its host key changed), so ssh refused it without asking. Ask the user to confirm the machine: one ssh ${destination} in Terminal records its key.`
  if (
    /(?:Connection|Operation) timed out|No route to host|Could not resolve hostname|Connection refused/i.test(
      output,
    )
  )
    return `${destination} did not answer within ${CONNECT_TIMEOUT_SECONDS} seconds: it is offline, asleep, or not on this network (check Tailscale).`
  // The open parenthesis also matches longer lists such as `(publickey,password)`.
  return /Permission denied \(publickey|Too many authentication failures/i.test(output)
    ? `${destination} refused this ${machine}'s ssh keys; a password login cannot be typed by a background task.`
    : ''
}
