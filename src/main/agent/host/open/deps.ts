import type { Network } from '../../../../platform/network.ts'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import type { PressIdle } from '../../../desktop/focus/press-idle.ts'
import type { Input } from '../../../desktop/input/install.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import type { WorldTarget } from '../../../world/facts/open-target.ts'
import type { LoopOs } from '../../loop/os/loop-os.ts'
import type { SessionHandle } from '../../names/handles.ts'
import type { LoopFront } from '../../situation/readers.ts'
import type { TabBridge } from '../../tools/open/deps.ts'
import type { AskFootprint } from '../live/footprints.ts'

export interface OpenerDeps {
  raiseTty(tty: string, app: string): Promise<{ ok: boolean; error?: string }>
  /** Raises a coding agent's session that has no tab which Jarn can select. */
  raiseSession(session: SessionHandle): Promise<{ ok: boolean; error?: string }>
  os: OperatingSystem
  network: Pick<Network, 'fetch' | 'isOnline'>
  loopOs: LoopOs
  browserBridge?: TabBridge
  apps: Apps
  windows: Windows
  input: Pick<Input, 'pressKeyComboOpen' | 'pasteText'>
  world: { openTarget(id: string): WorldTarget | null; defaultEditor(): string | undefined }
  isBlockedPath(path: string): boolean
  /** The app that the user works in, looking past Jarn's own windows. */
  userFront(): Promise<LoopFront | null>
  pressIdle: PressIdle
  sleep(ms: number): Promise<unknown>
}

/** The ask on whose behalf something is opened. */
export interface OpeningAsk {
  askId: string
  footprint: AskFootprint
  /** Warns the focus guard and records which windows exist. Called right before anything is opened. */
  beforeOpen(): Promise<void>
}
