/*
 * Connects to the browser bridge before each step, runs one of four operations and returns a
 * success unchanged. Failures come back as error text that tells the model what to do next.
 */
import { type JsonObject, textOr } from '../../../../../shared/util/json.ts'
import type { BrowserBridge } from '../../../../browsers/bridge/bridge.ts'
import type { ActOptions } from '../../../../browsers/bridge/contract.ts'

const MAYBE_ACTED =
  'maybe_acted: the page did not answer in time; the action may have happened. Look at the screen before trying again.'

/** Runs a bridge step, and words a failure for the model. */
export async function callBridge(
  bridge: BrowserBridge,
  op: 'dom_snapshot' | 'click_node' | 'fill_node' | 'navigate_tab',
  {
    nodeId,
    tabId,
    url,
    text,
    ...options
  }: ActOptions & { nodeId?: string; tabId?: string; url?: unknown; text?: unknown },
): Promise<JsonObject & { ok: boolean; error?: string; danger?: string; kind?: string; question?: string }> {
  // The user may have started the browser since the last attempt.
  await bridge.connect()
  const target = { nodeId, tabId }
  // The entries are functions, so building the table calls nothing and only the chosen operation
  // runs.
  const calls = {
    dom_snapshot: () => bridge.dom_snapshot(),
    click_node: () => bridge.click_node(target, options),
    fill_node: () => bridge.fill_node(target, textOr(text, ''), options),
    navigate_tab: () => bridge.navigate_tab(textOr(url, ''), options),
  }
  const result = await calls[op]()
  if (result.ok) return result
  // A failure with a `reason` is reduced to its error text; other failures keep fields such as
  // `danger` and `question`, which callers may need.
  if ('reason' in result)
    return { ok: false, error: `${result.reason}. Use the controls on the screen instead.` }
  return { ...result, error: result.error === 'maybe_acted' ? MAYBE_ACTED : result.error }
}
