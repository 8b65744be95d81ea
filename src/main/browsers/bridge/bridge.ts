import { connectBridgeClient } from './client.ts'
import type {
  ActOptions,
  BridgeActionResult,
  BridgeClient,
  BridgeEndpoint,
  BridgeGate,
  BridgeGateRequest,
  BridgeRefusal,
  FocusResult,
  NodeTarget,
  ProbedNode,
  SnapshotTarget,
} from './contract.ts'
import { type DiscoveryOptions, discoverEndpoints, isBridgeOptedIn } from './endpoints.ts'
import { notConnected } from './failures.ts'
import { sanitizeLoopbackEndpoint } from './loopback.ts'

interface BrowserBridgeOptions extends DiscoveryOptions {
  gate: BridgeGate
  /** False while the user has switched off the control of other apps. */
  isAllowed(): boolean
}

type ActResult = BridgeActionResult | BridgeRefusal

const refusal = (error: string): BridgeRefusal => ({ ok: false, connected: true, error })

export type BrowserBridge = ReturnType<typeof createBrowserBridge>

/** Reads and acts in a browser that the user runs with a debugging endpoint. No operation rejects. */
export function createBrowserBridge({ gate, isAllowed, ...options }: BrowserBridgeOptions) {
  let client: BridgeClient | undefined
  let connecting: Promise<boolean> | undefined
  /** The bridge connects by itself only once, so that a missing browser does not delay every operation. */
  let autoConnectAttempted = false
  /** Tabs with text in a form that nobody has agreed to send yet, with the page's address. A later step may send it. */
  const filledTabs = new Map<string, string>()

  const isConnected = () => client?.isConnected() === true
  const isOptedIn = () => isConnected() || isBridgeOptedIn(options)
  const withoutClient = () => notConnected(isOptedIn() ? 'bridge_disconnected' : 'not_opted_in')

  async function replaceClient(next?: BridgeClient): Promise<void> {
    const previous = client
    client = next
    filledTabs.clear()
    await previous?.close()
  }

  /** The address without its fragment, which many pages change while a message is being written. */
  async function pageOf(current: BridgeClient, tabId: string): Promise<string> {
    const tab = (await current.listTabs()).find((each) => each.tabId === tabId)
    return tab?.url.replace(/#.*/s, '') ?? ''
  }

  async function isFilled(current: BridgeClient, tabId: string): Promise<boolean> {
    const filled = filledTabs.get(tabId)
    if (filled === undefined) return false
    const page = await pageOf(current, tabId)
    if (!page || !filled || page === filled) return true
    filledTabs.delete(tabId)
    return false
  }

  async function connectFirst(named?: BridgeEndpoint): Promise<boolean> {
    for (const candidate of named ? [named] : await discoverEndpoints(options)) {
      const endpoint = sanitizeLoopbackEndpoint(candidate)
      const next = endpoint && (await connectBridgeClient(endpoint, options.timeoutMs).catch(() => undefined))
      if (!next) continue
      await replaceClient(next)
      return true
    }
    return false
  }

  /** Naming an endpoint is itself an opt-in. */
  async function connect(endpoint?: BridgeEndpoint): Promise<boolean> {
    if (!isAllowed() || !(endpoint || isOptedIn())) return false
    if (!endpoint && (isConnected() || connecting)) return isConnected() || connecting!
    autoConnectAttempted = true
    const attempt = connectFirst(endpoint).finally(() => {
      if (connecting === attempt) connecting = undefined
    })
    connecting = attempt
    return attempt
  }

  async function usableClient(): Promise<BridgeClient | undefined> {
    if (!autoConnectAttempted) await connect()
    return isAllowed() && isConnected() ? client : undefined
  }

  /** A stop counts both before the gate, which records what it allows, and after it. */
  async function gated(request: BridgeGateRequest, act: () => Promise<ActResult>): Promise<ActResult> {
    const stopped = () => (request.opts.signal?.aborted ? refusal('aborted') : null)
    return stopped() ?? (await gate.enforceBridgeGate(request)) ?? stopped() ?? act()
  }

  /** The node is probed first, so the gate judges what the page holds now, and that very element is acted on. */
  async function actOnNode(
    target: NodeTarget,
    request: BridgeGateRequest,
    act: (client: BridgeClient, node: ProbedNode) => Promise<ActResult>,
  ): Promise<ActResult> {
    const current = await usableClient()
    if (!current) return withoutClient()
    const probe = await current.probeNode(target)
    if (!probe.ok) return probe.disconnected ? notConnected(probe.error) : refusal(probe.error)
    const { node } = probe
    if (node.disabled) return refusal('node_disabled')
    if (node.label !== (request.opts.label ?? node.label)) return refusal('node_changed')
    const tabFilled = request.act === 'click' && { tabFilled: await isFilled(current, node.tabId) }
    return gated({ ...request, node, ...tabFilled }, () => act(current, node))
  }

  return {
    isOptedIn,
    isConnected,
    connect,
    disconnect(): Promise<void> {
      autoConnectAttempted = true
      return replaceClient()
    },

    dom_snapshot: async (target?: SnapshotTarget) =>
      (await usableClient())?.snapshot(target) ?? withoutClient(),

    click_node: (target: NodeTarget, opts: ActOptions = {}) =>
      actOnNode(target, { site: 'browser_bridge:click_node', act: 'click', opts }, async (current, node) => {
        const clicked = await current.clickNode(node)
        if (clicked.ok && opts.consented) filledTabs.delete(node.tabId)
        return clicked
      }),

    fill_node: (target: NodeTarget, text: string, opts: ActOptions = {}) =>
      actOnNode(
        target,
        { site: 'browser_bridge:fill_node', act: 'type', text, opts },
        async (current, node) => {
          const filled = await current.fillNode(node, text)
          if (filled.ok) filledTabs.set(node.tabId, await pageOf(current, node.tabId))
          return filled
        },
      ),

    async navigate_tab(
      address: string,
      opts: ActOptions & { tabId?: string; newTab?: boolean; activate?: boolean } = {},
    ): Promise<ActResult> {
      const current = await usableClient()
      if (!current) return withoutClient()
      const checked = gate.validateNavigationUrl(address)
      if (!checked.ok) return { ...refusal(checked.error), denied: true, why: checked.why }
      const request = { site: 'browser_bridge:navigate_tab', act: 'focus', url: checked.href, opts } as const
      return gated(request, async () => {
        const moved = await current.navigateTab(checked.href, opts)
        if (moved.ok) filledTabs.delete(moved.tabId)
        return moved
      })
    },

    async list_tabs() {
      const current = await usableClient()
      return { connected: !!current, tabs: (await current?.listTabs()) ?? [] }
    },

    focus_tab: async (tabId: string): Promise<FocusResult> =>
      (await usableClient())?.focusTab(tabId) ?? {
        ok: false,
        connected: false,
        fallback: 'ax',
        error: 'bridge_disconnected',
      },
  }
}
