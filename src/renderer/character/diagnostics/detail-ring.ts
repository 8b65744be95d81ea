import type { AskDetail } from '../../../shared/ipc/diagnostics.ts'
import { downscaleFrame } from './downscale-frame.ts'

const DETAIL_TTL_MS = 30 * 60_000
const DETAIL_MAX_ASKS = 20
const MAX_SPOKEN_LINES = 40
const MAX_SPOKEN_KIND_CHARS = 24
const MAX_SPOKEN_CHARS = 600

type DetailEntry = Omit<AskDetail, 'screenshot'>

/** Oldest first. */
const ring = new Map<string, DetailEntry>()

function prune(now = Date.now()): void {
  for (const [askId, { at }] of ring) if (now - at > DETAIL_TTL_MS) ring.delete(askId)
  const surplus = [...ring.keys()].slice(0, Math.max(0, ring.size - DETAIL_MAX_ASKS))
  for (const askId of surplus) ring.delete(askId)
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

/** Forgets the words of all asks, so that no report includes what was deleted, or what another account said. */
export const clearDiagDetail = (): void => ring.clear()

/** The details of these asks, by ask. What an ask did, and its picture of the screen, are read from the loop's log. */
export async function collectDiagDetail(
  askIds: readonly unknown[],
  loop?: Pick<Window['jarn']['loop'], 'receipt' | 'picture'>,
): Promise<Record<string, AskDetail>> {
  const collected: Record<string, AskDetail> = {}
  try {
    prune()
    for (const askId of askIds) {
      const found = ring.get(String(askId))
      if (!found) continue
      const detail = structuredClone(found)
      const receipt = await loop?.receipt(detail.askId).catch(() => null)
      const picture = await loop?.picture(detail.askId).catch(() => null)
      detail.trace.push(...(receipt?.steps ?? []))
      detail.frontmostByTurn.push(...(receipt?.apps ?? []))
      collected[detail.askId] = {
        ...detail,
        screenshot: picture ? await downscaleFrame(picture) : undefined,
      }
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
  window.jarn.onDiagCollect((askIds) => collectDiagDetail(askIds, window.jarn.loop))
}
