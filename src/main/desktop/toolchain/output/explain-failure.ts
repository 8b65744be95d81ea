import { enginesMismatch } from './engines.ts'

const LOW_DISK_BYTES = 5e9
const gigabytes = (bytes: number): string => `${(bytes / 1e9).toFixed(1)} GB`

export interface FailureContext {
  /** The program that ran, as a name or a path. */
  command?: string
  /** What the disk of the task has left. */
  freeBytes?: number
  /** False when this Mac is known not to be managed by an organization. */
  managed?: boolean
  /** The project's folder. */
  root?: string
  /** The installed versions by the tool's name. */
  versions?: Readonly<Record<string, string | undefined>>
}

const DISK_FULL = /\bENOSPC\b|no space left on device|not enough (?:free )?(?:disk )?space/i
const START_REFUSED =
  /\bspawn\b.*\bEPERM\b|\bEPERM\b.*\bspawn|could not start: EPERM|Operation not permitted/i
const NO_NETWORK =
  /\b(?:ETIMEDOUT|ECONNREFUSED|ECONNRESET|ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH)\b|network request|network connectivity|getaddrinfo|could not resolve (?:host|proxy)|network is unreachable|temporary failure in name resolution|socket hang up|tunneling socket could not be established|SELF_SIGNED_CERT_IN_CHAIN|UNABLE_TO_GET_ISSUER_CERT/i
const NO_TERMINAL = /posix_spawnp failed|spawn-helper/i
const WRONG_PROCESSOR =
  /Bad CPU type|incompatible architecture|wrong architecture|mach-o file, but is an incompatible/i
const WRONG_RUNTIME =
  /\b(?:EBADENGINE|Unsupported engine|engine "?node"? is incompatible|requires node|SyntaxError: Unexpected token|ERR_REQUIRE_ESM|Unsupported Node\.js version)/i

const KNOWN = [DISK_FULL, START_REFUSED, NO_NETWORK, NO_TERMINAL, WRONG_PROCESSOR, WRONG_RUNTIME]

/** Whether there may be an explanation, so that its context is worth reading. */
export const isKnownFailure = (text: string): boolean => KNOWN.some((pattern) => pattern.test(text))

/** Says in plain words why a command failed, for the causes that lie outside the project. Empty for all others. */
export function explainCommandFailure(text: string, context: FailureContext = {}): string {
  const { command, freeBytes, managed, root, versions = {} } = context
  const name = command?.split(/[\\/]/).at(-1) || 'the command'
  const free = freeBytes === undefined ? '' : `, and ${gigabytes(freeBytes)} is free now`
  const mdm =
    managed === false
      ? ''
      : 'On a Mac managed by an organization, its device management (MDM) can block apps from starting programs or reaching the network; the IT team can allow it. '
  const sentences = [
    DISK_FULL.test(text) &&
      `The disk is full: ${name} ran out of space (ENOSPC)${free}. This is not a problem in the project. Tell the user to free disk space, then retry.`,
    START_REFUSED.test(text) &&
      !text.includes('ENOSPC') &&
      `macOS refused to start ${name} (EPERM, operation not permitted). ${mdm}It can also mean Jarn needs Full Disk Access or the file is quarantined. Say that plainly; do not retry the same command.`,
    NO_NETWORK.test(text) &&
      `${name} could not reach the network (no connection, a VPN, or a proxy that blocks or intercepts it). Say that, not that the package or project is broken.`,
    NO_TERMINAL.test(text) &&
      `The terminal helper could not start ${name} (posix_spawnp failed). Jarn retries it without a terminal; if that also fails, the program is missing or built for another processor.`,
    WRONG_PROCESSOR.test(text) &&
      `${name} is built for a different processor than this Mac (Apple silicon versus Intel). Reinstall it for this Mac, or run it under Rosetta.`,
    root && WRONG_RUNTIME.test(text) && enginesMismatch(root, versions),
  ]
  return sentences.filter(Boolean).join(' ')
}

/** Warns before an install or a build. Empty while there is enough space. */
export const lowDiskLine = (freeBytes?: number): string =>
  freeBytes === undefined || freeBytes >= LOW_DISK_BYTES
    ? ''
    : `Low disk: only ${gigabytes(freeBytes)} free on this Mac. An install or build may run out of space part way; if it fails with ENOSPC or "no space left", say the disk is full rather than that the project is broken.`
