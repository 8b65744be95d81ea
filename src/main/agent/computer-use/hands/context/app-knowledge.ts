/*
 * Finds out which app and page a capture shows and fetches the notes that help the model to work
 * there. The capture's fields are first reduced to trimmed strings, which the notes function then
 * uses for its lookup. That function keeps state for one run, so it has to be created once per run
 * and not once per turn.
 */
import { trimmedText } from '../../../../../shared/util/cut-text.ts'

const ATLAS_BLOCK_MAX = 4000
const GOOGLE_EDITORS_HOST = 'docs.google.com'
const GOOGLE_EDITORS = [
  ['/spreadsheets', 'Google Sheets'],
  ['/presentation', 'Google Slides'],
  ['/document', 'Google Docs'],
] as const

/** Looks up what is known about working in an app or on a site. */
export type AtlasLookup = (query: {
  ask: string
  frontApp: string
  frontUrl: string
  purpose: 'computer'
}) => Promise<{ block?: string; topicIds?: readonly string[] } | null>

export interface CaptureContext {
  app: string
  appKey: string
  url: string
}

export function captureAppAndUrl(
  capture: Partial<Omit<CaptureContext, 'app'>> & {
    frontApp?: string
    displays?: readonly { active?: boolean; frontmostApp?: string }[]
  },
  fallbackApp = '',
): CaptureContext {
  const { frontApp, displays, appKey, url } = capture
  // The first name that is not blank wins, so the app key serves as the name before the caller's
  // fallback does.
  const names = [frontApp, displays?.find(({ active }) => active)?.frontmostApp, appKey, fallbackApp]
  return {
    app: names.map((name) => trimmedText(name)).find(Boolean) ?? '',
    appKey: trimmedText(appKey),
    url: trimmedText(url),
  }
}

/** Google's editors share one host, so the task names the editor for the lookup. */
function atlasAskWithUrlHint(given: string, url = ''): string {
  const task = given.trim()
  const page = URL.parse(url)
  if (!task || page?.hostname !== GOOGLE_EDITORS_HOST) return task
  const hint = GOOGLE_EDITORS.find(([path]) => page.pathname.toLowerCase().startsWith(path))?.[1]
  // On a page whose path starts with /spreadsheets, "sum column B" becomes "sum column B (Google
  // Sheets)". A task that already names the editor stays as it is.
  return !hint || task.toLowerCase().includes(hint.toLowerCase()) ? task : `${task} (${hint})`
}

async function resolveAtlasBlockForTurn(
  lookup: AtlasLookup,
  { task, app, url }: { task: string; app: string; url: string },
): Promise<{ block: string; topicIds: readonly string[] }> {
  const query = {
    ask: atlasAskWithUrlHint(task, url),
    frontApp: app,
    frontUrl: url,
    purpose: 'computer',
  } as const
  // Notes are optional, so a rejected lookup counts as nothing known and the turn goes on.
  const known = await lookup(query).catch(() => null)
  return { block: trimmedText(known?.block, ATLAS_BLOCK_MAX), topicIds: known?.topicIds ?? [] }
}

/** Returns a function that gives the notes on the app and page in front, each at most once in a run. */
export function createAppNotes(lookup: AtlasLookup, task: string) {
  const given = new Set<string>()
  let lastKey: string | undefined
  return async ({ app, url }: CaptureContext): Promise<string> => {
    const key = `${app.toLowerCase()}|${url}`
    if (key === lastKey) return ''
    // The key is stored before the lookup, so a failed lookup is not tried again until the app or
    // page changes. Going back to an earlier page does look it up again, and `given` then holds
    // back a block that was already handed out.
    lastKey = key
    const { block, topicIds } = await resolveAtlasBlockForTurn(lookup, { task, app, url })
    if (!block || given.has(block)) return ''
    given.add(block)
    console.log(`[jarn-atlas] seed docs notes: ${topicIds.join(', ')} (${block.length} chars)`)
    return block
  }
}
