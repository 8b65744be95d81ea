/*
 * Gives the two debugging protocols one client. A driver is chosen by transport, and operations
 * that need a tab mostly pick it through resolveTab, send a script or command through the driver,
 * and turn the reply or failure into a result record. The operations share activeTabId, which
 * changes when a tab is opened or focused, or when a call has to choose a tab itself. A click or
 * fill takes a node from probeNode and goes to that node's own tab and frame, whatever tab is
 * active by then.
 */
import { z } from 'zod'
import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { buildClickNodeJs, buildFillNodeJs, buildProbeNodeJs } from '../page-scripts/bridge-scripts.ts'
import type { Readback } from '../page-scripts/contract.ts'
import { connectBidi } from './bidi-driver.ts'
import { connectCdp } from './cdp-driver.ts'
import type { BridgeActionResult, BridgeClient, BridgeEndpoint, ProbedNode } from './contract.ts'
import { failedAction, failedAfterSending, isTransportFailure, notConnected } from './failures.ts'
import { originOf } from './frames.ts'
import { nodeFactsSchema, snapshotTab } from './snapshot.ts'

/**
 * The page script supplies the address and origin. The tab and frame ids are added by probeNode,
 * so they are not expected here.
 */
const probedNodeSchema = nodeFactsSchema.extend({ url: z.string(), origin: z.string() })
/**
 * By the time a readback is parsed the act has succeeded, so a malformed one becomes an empty
 * object instead of turning the act into a failure.
 */
const readbackSchema = z
  .object({ value: z.string(), checked: z.boolean(), moved: z.boolean(), url: z.string() })
  .partial()
  .catch({})

/** Connects to a browser's debugging endpoint. Rejects when the socket does not open. */
export async function connectBridgeClient(
  endpoint: BridgeEndpoint,
  timeoutMs?: number,
): Promise<BridgeClient> {
  const { transport, wsUrl } = endpoint
  const driver = await (transport === 'bidi' ? connectBidi : connectCdp)(wsUrl, timeoutMs)
  const browserName = endpoint.browser ?? (transport === 'bidi' ? 'Firefox' : 'Chromium')
  /** The tab for an operation that names none. */
  let activeTabId = endpoint.tabId ?? (await driver.ownTab().catch(() => undefined))

  /** Another tab stands in for an active one that has closed only in a read, whose result names its tab. */
  async function resolveTab(requested: string | undefined, { isRead = false } = {}): Promise<string> {
    // Fetched anew on each call, so a tab that has closed is noticed before anything is sent to
    // it.
    const tabs = await driver.tabs()
    const wanted = requested ?? activeTabId
    if (wanted && tabs.some(({ tabId }) => tabId === wanted)) return wanted
    // A tab asked for by id is never replaced. If active tab "a" has closed and only "b" is left,
    // snapshot() reads "b", while navigateTab(url) fails. When no active tab is known at all, an
    // act may take the first tab too.
    if (requested || (wanted && !isRead)) throw new Error('The tab no longer exists')
    // Tabs without an address and DevTools windows are passed over, unless there is nothing else.
    const first = tabs.find(({ url }) => url && !url.startsWith('devtools://')) ?? tabs[0]
    if (!first) {
      throw new Error(
        transport === 'bidi' ? 'No BiDi browsing context available' : 'No CDP page target available',
      )
    }
    // Remembered, so that a later call without a tab id goes to the tab chosen here.
    activeTabId = first.tabId
    return first.tabId
  }

  // A reply that is not a JSON object becomes an empty one. Its `ok` is then not true, so callers
  // report their own default error. Failures of the driver still reject.
  const runScript = async (tabId: string, frameId: string, script: string): Promise<JsonObject> =>
    asObject(parseJson(await driver.evaluate(tabId, frameId, script))) ?? {}

  const success = (tabId: string, url: string, readback: Readback, ms: number): BridgeActionResult => ({
    ok: true,
    connected: true,
    transport,
    tabId,
    app: browserName,
    url,
    focusStolen: false,
    readback,
    ms,
  })

  async function actOn(node: ProbedNode, script: string, unnamedError: string): Promise<BridgeActionResult> {
    // Nothing has been sent yet, so the fallback can be offered without the risk of acting twice.
    if (!driver.isConnected()) return notConnected(`${transport}_disconnected`)
    const startedAt = Date.now()
    try {
      const reply = await runScript(node.tabId, node.frameId, script)
      const ms = Date.now() - startedAt
      // The page answered, so the connection holds and the act was refused by the script itself.
      if (reply.ok !== true)
        return { ok: false, connected: true, error: textOr(reply.error, unnamedError), ms }
      const readback = readbackSchema.parse(reply.readback)
      return success(node.tabId, readback.url ?? node.url, readback, ms)
    } catch (error) {
      // The connection is checked after the failure. A timeout on an open socket gives connected:
      // true and a lost socket gives false, but both are reported as "maybe_acted".
      return failedAfterSending(error, driver.isConnected(), Date.now() - startedAt)
    }
  }

  return {
    transport,
    browserName,
    isConnected: driver.isConnected,
    close: driver.close,

    async listTabs() {
      // A failure to list gives an empty list, so callers cannot tell it from a browser without
      // tabs.
      const tabs = await driver.tabs().catch(() => [])
      return tabs.map((tab) => ({ ...tab, transport, origin: originOf(tab.url), app: browserName }))
    },

    async snapshot({ tabId: requested, ...caps } = {}) {
      const startedAt = Date.now()
      try {
        const tabId = await resolveTab(requested, { isRead: true })
        const evaluate = (frameId: string, script: string) => driver.evaluate(tabId, frameId, script)
        // The await matters: without it a rejection of snapshotTab would bypass the catch below.
        return await snapshotTab({
          ...caps,
          transport,
          tabId,
          frames: await driver.frames(tabId),
          startedAt,
          evaluate,
        })
      } catch (error) {
        return notConnected(messageOf(error), Date.now() - startedAt)
      }
    },

    async probeNode(target) {
      const { nodeId = '', selector } = target
      try {
        const tabId = await resolveTab(target.tabId)
        // A node id carries its frame: "F1:n12" gives "F1". The greedy group splits at the last
        // ":n", so a frame id may itself contain colons. Failing both, the tab id serves, as it is
        // also the id of the top frame.
        const frameId = target.frameId ?? /^(.+):n\d+$/.exec(nodeId)?.[1] ?? tabId
        const reply = await runScript(tabId, frameId, buildProbeNodeJs(nodeId, selector, frameId))
        const { data } = probedNodeSchema.safeParse(reply.node)
        if (!data) return { ok: false, error: textOr(reply.error, 'node_not_found'), disconnected: false }
        // The ids come last in the spread, so they are the ones the script was sent to, not
        // something the page said.
        return { ok: true, node: { ...data, tabId, frameId } }
      } catch (error) {
        return { ok: false, error: messageOf(error), disconnected: isTransportFailure(error) }
      }
    },

    clickNode: (node) => actOn(node, buildClickNodeJs(node.nodeId), 'click_failed'),
    fillNode: (node, text) => actOn(node, buildFillNodeJs(node.nodeId, '', text), 'fill_failed'),

    async navigateTab(url, { tabId: requested, newTab, activate = false } = {}) {
      const startedAt = Date.now()
      try {
        // For a new tab the requested id only says where to open it, and is not checked against
        // the open tabs.
        const tabId = newTab
          ? await driver.createTab({ background: !activate, beside: requested })
          : await resolveTab(requested)
        // Set before navigating, so the new tab stays the active one even if its navigation fails.
        if (newTab) activeTabId = tabId
        await driver.navigate(tabId, url)
        // The navigation is already done, so failing to bring the tab to the front does not undo
        // the success.
        if (activate) await driver.activate(tabId).catch(() => {})
        // Reports the address that was asked for. The page is not read back, so a redirect does
        // not show here.
        return success(tabId, url, { url, moved: true }, Date.now() - startedAt)
      } catch (error) {
        return failedAction(error, Date.now() - startedAt)
      }
    },

    async focusTab(tabId) {
      try {
        await driver.activate(tabId)
        // Reached only when the browser accepted the switch; otherwise the former active tab
        // stays.
        activeTabId = tabId
        return { ok: true, connected: true }
      } catch (error) {
        return { ok: false, connected: false, fallback: 'ax', error: messageOf(error) }
      }
    },
  }
}
