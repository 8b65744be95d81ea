import { randomUUID } from 'node:crypto'
import type { SystemName } from '../../../../platform/operating-system.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { ScriptAccess } from '../../apple-events/script-access.ts'
import type { TabRunner } from '../../apple-events/tab-runner.ts'
import { type BrowserJsTarget, browserJsTarget, isFirefoxFamily } from '../../apple-events/targets.ts'
import { pageDigestJs } from '../../page-scripts/tab-scripts.ts'
import type { TabPins } from '../act/tab-pins.ts'
import { axPageUrl, browserReadCapability } from './capability.ts'
import { digestRows, MAX_CONTROLS, parseDigest } from './digest-rows.ts'
import { type PageDisplay, pagePlace } from './geometry.ts'
import { mergeDomIntoElements } from './merge.ts'
import { axPageReaderNote, browserCapabilityNote, browserProvenanceNote } from './notes.ts'
import { DomAppBreaker, DomRetry } from './retry-guards.ts'

interface PageReaderDeps {
  system: SystemName
  runInFrontTab: TabRunner['runInFrontTab']
  access: ScriptAccess
  pins: TabPins
  enabled(): boolean
  /** The browser refused the read, and the user could allow it. */
  onRefused(app: string): void
}

interface Observed {
  /** The window, and the time of the user's last input. */
  identity?: { pid: number; windowId: number; inputAt: number }
  /** When the screenshot that goes with the rows was taken. */
  pixelsAt?: number
}

export interface BrowserRows {
  elements: GuideElement[]
  domCount: number
  /** For the model; empty, or lines that each end in a line feed. */
  browserNote: string
  domUrl?: string
  framesMissing?: boolean
}

/** Reads the page in the front tab of the user's browser. */
export function createPageReader({
  system,
  runInFrontTab,
  access,
  pins,
  enabled,
  onRefused,
}: PageReaderDeps) {
  const retry = new DomRetry()
  const breaker = new DomAppBreaker()
  const loggedApps = new Set<string>()

  async function getBrowserDomDigest(
    target: BrowserJsTarget,
    display: PageDisplay,
    areas: readonly Frame[],
    identity?: Observed['identity'],
  ) {
    const { app } = target
    const scope = retry.scope(app, display.id, identity)
    if (!enabled() || access.waitsForRetry(app) || breaker.open(app) || retry.blocked(scope)) return undefined
    const result = await runInFrontTab(target, pageDigestJs(randomUUID(), MAX_CONTROLS))
    const digest = result.ok && parseDigest(result.value)
    if (result.ok && digest) {
      retry.succeeded(scope)
      breaker.succeeded(app)
      const { url, title, nonce } = digest
      pins.rememberTabPin(digest.revision.document, { tab: result.tab, identity: { url, title, nonce } })
      const place = pagePlace(digest.geometry, display, target, areas)
      return { digest, rows: digestRows(digest, place, display, identity) }
    }
    const error = result.ok ? 'invalid-page-result' : result.error
    console.log(`[jarn-desktop] browser-dom: ${app} could not be read (${error})`)
    if (error === 'js-off' || error === 'automation-denied') onRefused(app)
    else retry.failed(scope)
    if (error === 'timeout') breaker.failed(app)
    return undefined
  }

  function logAccessibilityOnly(app: string): void {
    if (loggedApps.has(app)) return
    loggedApps.add(app)
    console.log(
      `[jarn-desktop] browser-dom: ${app} exposes no Apple-Events JavaScript API — this Apple-Events adapter cannot provide its DOM digest. A desktop-owned WebDriver BiDi connection is required for DOM access. Using structured AX text until a desktop-owned browser connection is available.`,
    )
  }

  /** Adds the page's own controls to the accessibility rows of the front app, if that is a browser. */
  async function withBrowserDom(
    rows: GuideElement[],
    app: string,
    display: PageDisplay,
    { identity, pixelsAt = 0 }: Observed = {},
  ): Promise<BrowserRows> {
    const unchanged = (browserNote: string) => ({ elements: rows, domCount: 0, browserNote })
    if (system === 'linux') return unchanged('')
    if (system === 'darwin' && isFirefoxFamily(app)) {
      logAccessibilityOnly(app)
      return unchanged(axPageReaderNote(app, rows.length))
    }
    const areas = rows.filter(({ tag }) => /^webarea$/i.test(tag)).map(({ bbox }) => bbox)
    const seen = { webArea: areas.length > 0, url: axPageUrl(rows) }
    const capability = () => browserReadCapability(app, { system, offReason: access.offReason }, seen)
    const target = browserJsTarget(app, system)
    const read =
      target && !capability().pageKind && (await getBrowserDomDigest(target, display, areas, identity))
    if (!read) {
      const note = browserCapabilityNote(capability())
      return unchanged(note && `${note}\n`)
    }
    return {
      elements: mergeDomIntoElements(rows, read.rows),
      domCount: read.rows.length,
      browserNote: browserProvenanceNote(read.digest, pixelsAt),
      domUrl: read.digest.url,
      framesMissing: read.digest.frames.missing.length > 0,
    }
  }

  return { withBrowserDom }
}
