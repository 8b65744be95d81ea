import type { AskDetail } from '../../../shared/ipc/diagnostics.ts'
import type { AskReceipt } from '../../../shared/loop/controls.ts'
import { downscaleFrame } from './downscale-frame.ts'

const DETAIL_TTL_MS = 30 * 60_000
const DETAIL_MAX_ASKS = 20
const DETAIL_MAX_FRAMES = 3
const MAX_SPOKEN_LINES = 40
const MAX_SPOKEN_KIND_CHARS = 24
const MAX_SPOKEN_CHARS = 600

interface DetailEntry extends Omit<AskDetail, 'screenshot'> {
  /** One picture of the screen, as it was captured. */
  rawFrame?: string
}

/** Oldest first. */
const ring = new Map<string, DetailEntry>()

function prune(now = Date.now()): void {
  for (const [askId, { at }] of ring) if (now - at > DETAIL_TTL_MS) ring.delete(askId)
  const surplus = [...ring.keys()].slice(0, Math.max(0, ring.size - DETAIL_MAX_ASKS))
  for (const askId of surplus) ring.delete(askId)
  const withFrame = [...ring.values()].filter(({ rawFrame }) => rawFrame)
  for (const old of withFrame.slice(0, -DETAIL_MAX_FRAMES)) old.rawFrame = undefined
}

/** What is kept of the ask. The loop and the controller add to it as they go. */
export function entry(askId: string | undefined, now = Date.now()): DetailEntry | undefined {
  if (!askId) return undefined
  let detail = ring.get(askId)
  if (!detail) {
    detail = { askId, at: now, source: '', askText: '', spoken: [], frontmostByTurn: [], trace: [] }
    ring.set(askId, detail)
    prune(now)
  }
  return detail
}

export function noteDiagAskText(askId: string, source: string, askText: string): void {
  Object.assign(entry(askId) ?? {}, { source, askText })
}

export function noteDiagRoute(askId: string, route: string, routeReason: string): void {
  Object.assign(entry(askId) ?? {}, { route, routeReason })
}

export function noteDiagSpoken(
  askId: string | undefined,
  kind: string,
  text: string,
  viaRealtime: boolean,
): void {
  const spoken = entry(askId)?.spoken
  if (!spoken || !text || spoken.length >= MAX_SPOKEN_LINES) return
  spoken.push({
    kind: kind.slice(0, MAX_SPOKEN_KIND_CHARS),
    text: text.slice(0, MAX_SPOKEN_CHARS),
    viaRealtime,
  })
}

/** Forgets the words and pictures of all asks, so that another account's report cannot include them. */
export const clearDiagDetail = (): void => ring.clear()

/** The details of these asks, by ask. What an ask did, and in which apps, is read from its receipt. */
export async function collectDiagDetail(
  askIds: readonly unknown[],
  readReceipt: (askId: string) => Promise<AskReceipt | null> = async () => null,
): Promise<Record<string, AskDetail>> {
  const collected: Record<string, AskDetail> = {}
  try {
    prune()
    for (const askId of askIds) {
      const found = ring.get(String(askId))
      if (!found) continue
      const { rawFrame, ...detail } = structuredClone(found)
      const receipt = await readReceipt(detail.askId).catch(() => null)
      detail.trace.push(...(receipt?.steps ?? []))
      detail.frontmostByTurn.push(...(receipt?.apps ?? []))
      collected[detail.askId] = { ...detail, screenshot: rawFrame && (await downscaleFrame(rawFrame)) }
    }
  } catch {
    // What was collected so far is still sent.
  }
  return collected
}

let installed = false

/** Lets the main process ask for details, for a report that the user is about to send. */
export function installDiagDetailBridge(): void {
  if (installed || !globalThis.window?.jarn) return
  installed = true
  window.jarn.onDiagCollect((askIds) => collectDiagDetail(askIds, window.jarn.loop.receipt))
}
