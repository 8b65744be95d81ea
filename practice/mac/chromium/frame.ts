import type { Peer } from '../../../src/platform/chromium/peer.ts'
import type { FrameState, HostCalls } from '../../../src/platform/chromium/protocol.ts'

/** One of Jarn's windows, as this process sees it. */
export interface Frame {
  readonly host: Peer<HostCalls>
  /** Its id at its host. */
  readonly id: number
  /** Its number across all connected Jarns. */
  readonly number: number
  readonly bridge: string | null
  readonly state: FrameState
  /** Chromium's frame id, once the screen's page has created it. */
  chromiumId: string
  readonly made: Promise<void>
  /** The session of its document, once it has one of its own. */
  session?: string
  address: string
  load?: PromiseWithResolvers<void> & { committed: boolean }
  /** The Mac itself started the navigation, so it is not checked. */
  sent: boolean
  /** It shows a load error. */
  isFailure: boolean
  hasCrashed: boolean
  painted: boolean
  muted: boolean
}
