/*
 * Gathers named addresses from saved links, remembered dashboards and two fixed tables into one
 * list for a loop request. Each of the two user sources is read on its own, so that a failure in
 * one still leaves the other and the tables.
 */
import { KNOWN_SITE_URLS, WEB_TOOL_URLS } from '../../../../shared/asks/mentions/sites.ts'
import type { LoopPlace } from '../../../../shared/loop/request.ts'
import type { MemoryItem } from '../../../../shared/memory/item.ts'

/** The first group is the project, the second the service. */
const DASHBOARD_CLAIM_RE = /^(.*):dashboard:(.+)$/

export interface PlaceSources {
  peekUserSavedUrls(): { urls: { label: string; url: string; project?: string }[] } | undefined
  readMemory(): readonly MemoryItem[]
}

function memoryDashboards(items: readonly MemoryItem[]): { service: string; url: string; project: string }[] {
  return items.flatMap(({ validTo, claimKey = '', entities: { url, tool, project } = {} }) => {
    const [, claimedProject = '', claimedService] = DASHBOARD_CLAIM_RE.exec(claimKey) ?? []
    // Skips items with an end of validity, with another kind of claim or without an address.
    if (validTo || !claimedService || !url) return []
    // The item's own entities win over its claim key. The key "shop:dashboard:billing" with only a
    // url gives the service billing and the project shop, which is later shown as "billing
    // (shop)".
    return [{ service: tool || claimedService, url, project: project || claimedProject }]
  })
}

const place = (from: LoopPlace['from'], name: string, url: string, project?: string): LoopPlace => ({
  name: project ? `${name} (${project})` : name,
  url,
  from,
})

/**
 * Takes a function so that the read itself happens inside the try.
 */
function orNone(read: () => LoopPlace[] | undefined): LoopPlace[] {
  try {
    return read() ?? []
  } catch {
    return []
  }
}

/** The named addresses that the planner may open. The user's own come first, because the loop keeps only so many. */
export const loopHostPlaces = ({ peekUserSavedUrls, readMemory }: PlaceSources): LoopPlace[] => [
  ...orNone(() =>
    peekUserSavedUrls()?.urls.map(({ label, url, project }) => place('saved', label, url, project)),
  ),
  ...orNone(() =>
    memoryDashboards(readMemory()).map(({ service, url, project }) =>
      place('dashboard', service, url, project),
    ),
  ),
  ...Object.entries(KNOWN_SITE_URLS).map(([name, url]) => place('site', name, url)),
  ...Object.entries(WEB_TOOL_URLS).map(([name, url]) => place('tool', name, url)),
]
