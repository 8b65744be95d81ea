import type { Peer } from '../../../src/platform/chromium/peer.ts'
import type { FrameState, HostCalls } from '../../../src/platform/chromium/protocol.ts'

/** One of Jarn's windows, as this process sees it. */
export interface Frame {
  readonly host: Peer<HostCalls>
  /** Its number at its host. */
  readonly id: number
  /** Its number over all the Jarns that are connected. */
  readonly number: number
  readonly bridge: string | null
  readonly state: FrameState
  /** Chromium's own name for it, once the screen's page has made it. */
  chromiumId: string
  readonly made: Promise<void>
  /** The session of its document, once it has one of its own. */
  session?: string
  address: string
  load?: PromiseWithResolvers<void> & { committed: boolean }
  /** The Mac itself has sent the frame somewhere: nobody judges that. */
  sent: boolean
  /** It shows why its address could not be loaded. */
  isFailure: boolean
  hasCrashed: boolean
  painted: boolean
  muted: boolean
}
