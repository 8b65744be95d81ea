import { nowLine } from '../../../../shared/asks/now-line.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { connectionsContextLine, type ServiceConnection } from './connections.ts'
import { type ScreenFacts, screenContextText, screenLines } from './screen-text.ts'

const TEXT_MIN_INTERVAL_MS = 5000
const IMAGE_MIN_INTERVAL_MS = 30_000
const READ_TIMEOUT_MS = 5000
/** Reading the work context starts several processes, and the other facts must not wait long for it. */
const WORK_TIMEOUT_MS = 1000
const SCREENSHOT_CAPTION = '[screen] live screenshot of what the user is looking at right now'

/** Both report whether the item was sent. */
interface ContextReceiver {
  injectContext(text: string): boolean
  injectImage(dataUrl: string, caption: string): boolean | Promise<boolean>
}

export interface ScreenPushDeps {
  jarn: Pick<
    Window['jarn'],
    | 'platform'
    | 'frontmostApp'
    | 'frontmostBrowserUrl'
    | 'runningApps'
    | 'getWorkContext'
    | 'userWindowIsPrivate'
    | 'captureScreen'
    | 'islandUpdate'
  >
  activeLine(): ContextReceiver | null | undefined
  userName(): ScreenFacts['userName']
  serviceConnections(): Promise<ServiceConnection[]>
}

/** Tells the active line what is on the screen. A window has one, so that its rate limits outlast a line. */
export function createScreenPush({ jarn, activeLine, userName, serviceConnections }: ScreenPushDeps) {
  const never = { textAt: Number.NEGATIVE_INFINITY, imageAt: Number.NEGATIVE_INFINITY, frontApp: '' }
  let last = { ...never }
  let inFlight = false
  const sentBlocks = new WeakMap<ContextReceiver, { now?: string; connections?: string }>()

  /** A line that was replaced during a read may be another account's. */
  const isActive = (line: ContextReceiver) => activeLine() === line
  /** A window that cannot be checked counts as private. */
  const windowIsPrivate = () => settledWithin(jarn.userWindowIsPrivate, READ_TIMEOUT_MS, true)

  function sendIfChanged(line: ContextReceiver, block: 'now' | 'connections', text: string | null): void {
    const sent = sentBlocks.get(line)
    if (text && text !== sent?.[block] && isActive(line) && line.injectContext(text))
      sentBlocks.set(line, { ...sent, [block]: text })
  }

  async function pushConnections(line: ContextReceiver): Promise<void> {
    const services = await settledWithin(serviceConnections, READ_TIMEOUT_MS, [])
    sendIfChanged(line, 'connections', connectionsContextLine(services))
  }

  async function readScreen() {
    const [frontApp, tabUrl, runningApps, work, isPrivate] = await Promise.all([
      settledWithin(jarn.frontmostApp, READ_TIMEOUT_MS, ''),
      settledWithin(jarn.frontmostBrowserUrl, READ_TIMEOUT_MS, ''),
      settledWithin(jarn.runningApps, READ_TIMEOUT_MS, []),
      settledWithin(jarn.getWorkContext, WORK_TIMEOUT_MS, null),
      windowIsPrivate(),
    ])
    return { userName: userName(), frontApp, tabUrl: isPrivate ? '' : tabUrl, runningApps, work, isPrivate }
  }

  /** Resolves to whether a screenshot was sent. The capture itself obeys the privacy switch. */
  async function pushScreenshot(line: ContextReceiver): Promise<boolean> {
    // The user may have switched windows since the first check.
    const [screen, isPrivate] = await Promise.all([
      settledWithin(jarn.captureScreen, READ_TIMEOUT_MS, null),
      windowIsPrivate(),
    ])
    const screenshot = screen?.screenshot
    if (isPrivate || !screenshot?.startsWith('data:image/') || !isActive(line)) return false
    const sent = await line.injectImage(screenshot, SCREENSHOT_CAPTION)
    if (sent) last.imageAt = Date.now()
    return sent
  }

  async function pushScreen(line: ContextReceiver, force: boolean): Promise<void> {
    const [facts] = await Promise.all([readScreen(), pushConnections(line)])
    if (!isActive(line)) return
    const lines = screenLines(facts)
    const textSent = lines.length > 0 && line.injectContext(screenContextText(lines, jarn.platform))

    const appChanged = facts.frontApp !== '' && facts.frontApp !== last.frontApp
    last.frontApp = facts.frontApp || last.frontApp
    const imageIsDue = force || appChanged || Date.now() - last.imageAt >= IMAGE_MIN_INTERVAL_MS
    // The picture stays due until one is sent.
    if (imageIsDue) last.imageAt = never.imageAt
    const imageSent = imageIsDue && !facts.isPrivate && (await pushScreenshot(line))

    if (textSent || imageSent) jarn.islandUpdate({ contextSharedAt: Date.now() }).catch(() => {})
    console.log(`[jarn-realtime] screen context pushed (${lines.length} fields)`)
  }

  return {
    async pushRealtimeScreenContext({ force = false } = {}): Promise<void> {
      const line = activeLine()
      if (!line) return
      sendIfChanged(line, 'now', nowLine())
      if (inFlight || (!force && Date.now() - last.textAt < TEXT_MIN_INTERVAL_MS)) return
      inFlight = true
      last.textAt = Date.now()
      try {
        await pushScreen(line, force)
      } finally {
        inFlight = false
      }
    },

    /** Lifts the rate limits, so that the next account's first turn gets the screen. */
    reset(): void {
      last = { ...never }
    },
  }
}
