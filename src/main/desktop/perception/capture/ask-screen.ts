/*
 * Takes the picture for an ask along with facts about the front app, and passes the window's rows
 * to the timeline on the side. The frame, the front app and the browser's address are fetched in
 * parallel, and each falls back to an empty value on failure, so the ask goes on with whatever is
 * there. The window read starts at the same time, but its result is handled by record, which the
 * caller never waits for.
 */
import type { AskScreen, AskScreenMeta } from '../../../../shared/ipc/perception.ts'
import { scrubScreenText } from '../../../../shared/redaction/redact.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { ScreenRow } from '../privacy/sensitive-rows.ts'
import { sensitiveScreen } from '../privacy/sensitive-screen.ts'
import type { ScreenTimelineStore } from '../timeline/store.ts'
import type { AskScreenFrame } from './ask-frame.ts'

interface UserWindow {
  app: string
  window: string
  elements: readonly ScreenRow[]
  /** Why it must not be pictured. */
  refusal?: string
}

export interface AskScreenDeps {
  captureContextFrame(): Promise<AskScreenFrame | null>
  captureAskFallbackFrame(): Promise<AskScreenFrame | null>
  /** The app in front, or the one before when Jarn is. */
  userFrontApp(): Promise<{ name: string; bundle: string }>
  browserUrl(app: string): Promise<string>
  windowFacts(): { app: string; window: string; url: string } | null
  readUserWindow(): Promise<UserWindow | null>
  timeline: Pick<ScreenTimelineStore, 'enabled' | 'record'>
}

const log = (line: string) => console.log(`[jarn-screen] ${line}`)

/**
 * The title is left out for a sensitive screen and scrubbed otherwise, and of the address only the
 * host is logged. Double quotes become single ones because the front part stands in double quotes
 * itself.
 */
function askScreenLine({
  display,
  displays,
  width,
  height,
  kb,
  app,
  title,
  url,
  via,
}: AskScreenMeta): string {
  const shownTitle = sensitiveScreen({ app, window: title, url }) ? '' : scrubScreenText(title)
  const front = oneLine([app, shownTitle].filter(Boolean).join(' — '), 120).replaceAll('"', "'") || '?'
  const site = URL.parse(url)?.host || '-'
  return `ask screenshot: display=${display}${displays > 1 ? `/${displays}` : ''} ${width}x${height} kb=${kb} front="${front}" url=${site} via=${via}`
}

/**
 * A capture that throws counts as one without pixels. The fallback starts only after the first way
 * has failed, and via tells which one delivered.
 */
async function takeFrame(
  deps: AskScreenDeps,
): Promise<{ frame: AskScreenFrame | null; via: AskScreenMeta['via'] }> {
  const frame = await deps.captureContextFrame().catch(() => null)
  if (frame) return { frame, via: 'context' }
  log(
    'ask screenshot EMPTY: the display capture returned no pixels (0 KB). Falling back to a single-display capture so the answer is not sent blind.',
  )
  const fallback = await deps.captureAskFallbackFrame().catch(() => null)
  if (fallback) return { frame: fallback, via: 'fallback' }
  log(
    'ask screenshot FAILED: both capture methods returned no pixels; this answer goes without a picture of the screen.',
  )
  return { frame: null, via: 'none' }
}

/** Pictures the screen for an ask, and records the state in the timeline without making the ask wait for that. */
export async function captureAskScreen(deps: AskScreenDeps): Promise<AskScreen> {
  // Taken before any waiting, so that the meta and the timeline entry bear the time of the ask and
  // not that of the finished capture.
  const at = Date.now()
  const front = deps.userFrontApp().catch(() => ({ name: '', bundle: '' }))
  // Started before the capture is awaited, so that the rows are read close to the moment of the
  // picture. It stays undefined when the timeline is off.
  const reading = deps.timeline.enabled() ? deps.readUserWindow().catch(() => null) : undefined
  const [{ frame, via }, { name: app, bundle }, page] = await Promise.all([
    takeFrame(deps),
    front,
    front.then(({ name }) => name && deps.browserUrl(name)).catch(() => ''),
  ])
  const facts = deps.windowFacts()
  // The facts may still be about another app, so their title counts only if the app names match
  // apart from case.
  const title = facts?.app.toLowerCase() === app.toLowerCase() ? facts.window : ''
  // The browser's own answer comes first. The address from the facts is used only along with their
  // title, which proves that they belong to this app.
  const url = page || (title && facts?.url) || ''
  const { screenshot, width = 0, height = 0, displays = 0 } = frame ?? {}
  // Base64 takes four characters for three bytes: 409600 characters are about 307200 bytes, or 300
  // KB.
  const kb = Math.round(((screenshot?.length ?? 0) * 0.75) / 1024)
  const meta = { at, display: frame ? 1 : 0, displays, width, height, kb, app, title, url, via }
  log(askScreenLine(meta))

  async function record(read: UserWindow | null): Promise<unknown> {
    if (!read?.elements.length)
      return log(
        'timeline: no AX rows for this ask, nothing recorded (private windows and secure fields cannot be ruled out)',
      )
    // The front app may have no window on top, and another app's rows would escape the denylist under its name.
    if (read.app.toLowerCase() !== app.toLowerCase())
      return log('timeline: the window on top belongs to another app, nothing recorded')
    // The title from the facts wins, and the one from the window read fills in when it is empty.
    const identity = { app, bundle, window: title || read.window, url }
    // The store refuses and notes what it can see itself, but the read may have known the address better.
    if (read.refusal === 'sensitive' && !sensitiveScreen(identity, read.elements))
      return log('timeline: the window is sensitive, nothing recorded')
    // Any refusal keeps the picture out, even when the entry itself goes to the store. The picture
    // is that of the active display, not the stitched one, so that it fits the display bounds.
    const picture = frame &&
      !read.refusal && { screenshot: frame.active.screenshot, displayBounds: frame.active.bounds }
    return deps.timeline.record({ at, ...identity, elements: read.elements, ...picture })
  }
  // Without an app name the read can't be matched to the front app, so nothing is recorded. Errors
  // end here because nobody awaits this promise.
  if (app) reading?.then(record).catch(() => {})
  return screenshot ? { screenshot, meta } : { meta }
}
