import type { PermissionId, PermissionWord } from '../../../src/platform/chromium/protocol.ts'
import type { Point } from '../../../src/platform/screen.ts'
import type { DevTools } from '../chromium/devtools.ts'
import type { Input, Who } from '../chromium/input.ts'
import type { Pictures } from '../chromium/pictures.ts'
import type { ScreenPage } from '../chromium/screen-page.ts'
import type { Hardware } from '../hardware/hardware.ts'
import type { Shells } from '../shells/shells.ts'
import type { MacSound } from '../sound/sound.ts'
import type { MacFacts } from '../state.ts'
import type { BeyondMac } from './beyond.ts'
import type { Firefox } from './firefox.ts'
import type { Sight } from './sight.ts'

/** The Mac's interface for its native helper. */
export interface MacForHelper {
  devtools: DevTools
  /** The screen's own page, which holds the practice apps' elements. */
  screen: ScreenPage
  /** The path of the home folder. */
  home: string
  /** What its helper can do beyond that of a real Mac. */
  beyond: readonly BeyondMac[]
  pictures: Pictures
  shells: Shells
  sound: MacSound
  hardware: Hardware
  firefox: Firefox
  /** The Mac's pointer and keyboard. The helper uses them as "jarn". */
  input: Input
  /** Moves the pointer until the page at the point has received the move. */
  aim(who: Who, at: Point): Promise<void>
  state(): MacFacts
  onChange(listener: (change: Partial<MacFacts>) => void): void
  /** The process of Jarn, whose windows are on the screen. */
  jarnPid(): number | undefined
  /** Whether a DevTools session is that of one of Jarn's pages. */
  isJarnPage(session: string): boolean
  /** Runs a script in a tab of the practice browser, and returns its value. */
  runInTab(tab: number, script: string): Promise<unknown>
  /** Raises the system's prompt where it has never asked; otherwise answers at once. */
  askPermission(permission: PermissionId): Promise<PermissionWord>
  /** Rejects when no app handles the address. */
  openAddress(address: string): Promise<void>
  /** Opens an app, or brings it forward, by its name or bundle id; rejects when there is none. */
  openApp(app: string): Promise<void>
}

/** The Mac's interface for its system tools. */
export interface MacForTools extends MacForHelper {
  sight: Sight
}
