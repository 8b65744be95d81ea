// The records of the debugging bridge, and the interface of its client.
import type { FrameNode, NodeFacts, Readback } from '../page-scripts/contract.ts'

export type Transport = 'cdp' | 'bidi'

export interface BridgeEndpoint {
  transport: Transport
  wsUrl: string
  /** The DevTools HTTP base of the same browser. */
  httpUrl?: string
  browser?: string
  tabId?: string
  /** Never logged or shown. */
  authToken?: string
}

export interface DomFrame {
  frameId: string
  parentFrameId?: string
  url: string
  origin: string
  crossOrigin: boolean
}

interface NodePlace {
  tabId: string
  frameId: string
  url: string
  origin: string
}

export type DomNode = FrameNode & NodePlace
export type ProbedNode = NodeFacts & NodePlace

/** The caller carries on through accessibility. */
export interface NotConnected {
  ok: false
  connected: false
  fallback: 'ax'
  reason: string
  ms: number
}

export type DomSnapshot =
  | NotConnected
  | {
      ok: true
      connected: true
      transport: Transport
      tabId: string
      url: string
      origin: string
      title: string
      frames: DomFrame[]
      nodes: DomNode[]
      ms: number
      screenshots: 0
    }

interface BridgeTab {
  tabId: string
  transport: Transport
  url: string
  origin: string
  title: string
  app: string
}

export interface NodeTarget {
  nodeId?: string
  selector?: string
  tabId?: string
  frameId?: string
}

export interface SnapshotTarget {
  tabId?: string
  maxNodes?: number
  maxDepth?: number
}

export type BridgeActionResult =
  | NotConnected
  /** The error "maybe_acted": the action was sent and no reply came, so it must not be repeated. */
  | { ok: false; connected: boolean; error: string; ms: number }
  | {
      ok: true
      connected: true
      transport: Transport
      tabId: string
      app: string
      url: string
      focusStolen: false
      readback: Readback
      ms: number
    }

export type FocusResult =
  { ok: true; connected: true } | { ok: false; connected: false; fallback: 'ax'; error: string }

type ProbeResult = { ok: true; node: ProbedNode } | { ok: false; error: string; disconnected: boolean }

export interface ActOptions {
  signal?: AbortSignal
  /** The label that the caller saw on the node. A node that has another by now is left alone. */
  label?: string
  /** The user has approved this very act. */
  consented?: boolean
  /** What was typed into the page before, for the question about sending it. */
  typed?: string
}

export interface BridgeGateRequest {
  site: `browser_bridge:${'click_node' | 'fill_node' | 'navigate_tab'}`
  act: 'click' | 'type' | 'focus'
  node?: ProbedNode
  text?: string
  url?: string
  /** For a click: something was typed on the tab's page that the user has not agreed to send yet. */
  tabFilled?: boolean
  opts: ActOptions
}

/** With `danger`, the act waits for the user's yes to the control `label`. */
export interface BridgeRefusal {
  ok: false
  connected: true
  error: string
  denied?: true
  why?: string
  danger?: string
  label?: string
  /** What to ask the user, and what the question is about. */
  question?: string
  kind?: string
}

/** The safety checks, which live above this layer. */
export interface BridgeGate {
  validateNavigationUrl(url: string): { ok: true; href: string } | { ok: false; error: string; why: string }
  /** Resolves with null when the act may run. An act that passes may be recorded as done. */
  enforceBridgeGate(request: BridgeGateRequest): Promise<BridgeRefusal | null>
}

/** No operation throws. */
export interface BridgeClient {
  readonly transport: Transport
  readonly browserName: string
  isConnected(): boolean
  close(): Promise<void>
  listTabs(): Promise<BridgeTab[]>
  snapshot(target?: SnapshotTarget): Promise<DomSnapshot>
  probeNode(target: NodeTarget): Promise<ProbeResult>
  clickNode(node: ProbedNode): Promise<BridgeActionResult>
  fillNode(node: ProbedNode, text: string): Promise<BridgeActionResult>
  navigateTab(
    url: string,
    options?: { tabId?: string; newTab?: boolean; activate?: boolean },
  ): Promise<BridgeActionResult>
  focusTab(tabId: string): Promise<FocusResult>
}
