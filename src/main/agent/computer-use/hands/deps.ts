import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { CommandSearchRequest } from '../../../../shared/ipc/app-knowledge.ts'
import type { ScreenTurnEvent } from '../../../../shared/loop/events.ts'
import type { Backend } from '../../../backend/install.ts'
import type { Browsers } from '../../../browsers/install.ts'
import type { Accessibility } from '../../../desktop/accessibility/install.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import type { createTurnJournal } from '../../../desktop/guards/turn-journal.ts'
import type { Input } from '../../../desktop/input/install.ts'
import type { HandoffWindowResult } from '../../../desktop/menus/handoff-window.ts'
import type { Perception } from '../../../desktop/perception/install.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import type { LoopGate } from '../../../safety/gate/loop-gate.ts'
import type { OpenMessage } from '../../../safety/gate/rules/request.ts'
import type { Outflows } from '../../../safety/outflow/outflows.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import type { ComputerAct } from '../executor/computer-act.ts'
import type { DialogFileRequest, DialogFileResult } from '../file-dialogs/request.ts'
import type { RefusedDrafts } from '../keys/refused-drafts.ts'
import type { ExecOutcome } from '../toolset/failure-texts.ts'
import type { AtlasLookup } from './context/app-knowledge.ts'
import type { DisplayBounds } from './geometry.ts'

/** What the hands read of an observation of the front display. */
export interface Capture {
  ok: boolean
  error?: string
  screenshot?: string
  width?: number
  height?: number
  displayBounds?: DisplayBounds
  displays?: readonly { bounds: DisplayBounds; active?: boolean; frontmostApp?: string }[]
  axText?: string
  elements?: readonly GuideElement[]
  frontApp?: string
  appKey?: string
  url?: string
  systemDialog?: { kind: string; line: string }
  denied?: 'screen' | 'input'
  focusChanged?: boolean
}

/** What the hands read of an executed or refused act. */
export interface ActOutcome extends ExecOutcome {
  /** With `danger`: the control that waits for the user's yes. */
  label?: string
  /** With `danger`: what to ask the user, what the question is about, and the message that it shows. */
  question?: string
  kind?: string
  message?: OpenMessage
  /** This terminal command waits for the user's yes, for this reason. */
  consentHash?: string
  command?: string
  reason?: string
  /** With `focusChanged`: the run's own act brought this app forward. */
  expectedFront?: string
  /** When the input had been sent, in milliseconds since the epoch. */
  repliedAt?: number
  /** The act's purpose was met without any input, and the model must be told so. */
  note?: string
  /** The run ends with this sentence. */
  focusStopLine?: string
}

export interface SavedScripts {
  keep(script: { source: string; name: string; app: string; bundleId?: string }): Promise<void>
  /** Describes those that fit, with their source; empty when there are none. */
  offer(context: { app: string; ask: string }): Promise<string>
}

/** What a background task is to go on with, in the window that the hands have used until now. */
export interface WindowHandoff {
  askId: string
  app: string
  observed?: { pid: number; windowId: number }
  goal: string
  /** The application to which the user has switched. */
  front: string
}

/** The areas that the hands work through. Any call may reject; the hands take that as no answer. */
export interface MainHandsDeps {
  computerAct: ComputerAct
  accessibility: Pick<Accessibility, 'readFocusedElement'>
  perception: Pick<Perception, 'settle' | 'pixelRows'> & {
    live: Pick<Perception['live'], 'cancelAllWaits'>
  }
  apps: Pick<Apps, 'runningAppsDetailed' | 'resolveOpenBrowser'>
  windows: Pick<Windows, 'tileWindow'>
  input: Pick<Input, 'cancelSynthInput' | 'setActiveInputSignal'>
  browsers: Pick<Browsers, 'bridge' | 'browserTabUrls' | 'defaultBrowser' | 'defaultApps'>
  backend: Pick<Backend, 'turnClient' | 'frameStore'>
  loopGate: Pick<LoopGate, 'dropToken'>
  outflow: Outflows['of']
  log: Pick<ActionLog, 'append'>
  onTurn(turn: ScreenTurnEvent): void
  /** Whether this system has applications that AppleScript controls. */
  runsScripts: boolean
  refusedDrafts: RefusedDrafts
  /** Receives each turn with the capture that the model was shown. */
  journal?: ReturnType<typeof createTurnJournal>
  atlasKnowledge: AtlasLookup
  /** Describes the documented commands of an app that fit a query; empty when there are none. */
  findCommands(request: CommandSearchRequest): string
  /** The scripts whose effect was verified in earlier runs. */
  savedScripts: SavedScripts
  /** Starts a background task there, or says why it can't. */
  handoffToBackground(request: WindowHandoff): Promise<HandoffWindowResult>
  dialogFile(request: DialogFileRequest, signal: AbortSignal): Promise<DialogFileResult>
  /** The position is in desktop points. */
  resolveStableHandle(handleId: string): Promise<{ ok: boolean; x?: number; y?: number; bbox?: Frame }>
  normalizeFrame(
    base64: string,
    options: { width?: number; height?: number; maxLongEdge: number; maxBytes?: number },
  ): Promise<{ ok: true; base64: string; width: number; height: number } | { ok: false }>
  /** A monotonic clock. */
  now(): number
}
