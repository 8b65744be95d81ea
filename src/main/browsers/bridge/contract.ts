// The records of the debugging bridge, and the interface that its two clients share.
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

export interface BridgeTab {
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
  frameId?: string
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

export type ProbeResult = { ok: true; node: ProbedNode } | { ok: false; error: string; disconnected: boolean }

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
