import type { Answers } from '../../../src/platform/chromium/peer.ts'
import type {
  HelperCalls,
  MacState,
  PermissionId,
  PermissionWord,
} from '../../../src/platform/chromium/protocol.ts'
import type { DevTools } from '../chromium/devtools.ts'
import type { Input } from '../chromium/input.ts'

/** What the Mac gives the answers to its native helper and its system tools. */
export interface MacForHelper {
  devtools: DevTools
  /** The session of the screen's own page, which holds the practice apps' elements. */
  screen: string
  /** The Mac's pointer and keyboard; the helper works them as "jarn". */
  input: Input
  state(): MacState
  /** Raises the system's prompt where it has never asked; otherwise answers at once. */
  askPermission(permission: PermissionId): Promise<PermissionWord>
  /** Rejects when no app takes the address. */
  openAddress(address: string): Promise<void>
  /** Opens an app, or brings it forward, by its name or bundle id; rejects when there is none. */
  openApp(app: string): Promise<void>
}

/** What answers.ts exports. */
export interface HelperModule {
  createHelperAnswers(mac: MacForHelper): Answers<HelperCalls>
  /** The system tools that `runTool` answers, by full path ("/usr/bin/open"). */
  tools: readonly string[]
  /**
   * A command that runs one of them in a process of its own: the tool's path and its arguments follow.
   * It finds the Mac by JARN_PRACTICE_SOCKET and gives back the tool's output and exit code.
   */
  toolCommand: readonly string[]
}
