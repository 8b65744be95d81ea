// What the model is told about how a page was read.
import type { PageDigest } from '../../page-scripts/contract.ts'
import type { ReadCapability } from './capability.ts'

const MAX_FRAMES = 8
const MAX_ORIGINS = 3
const ORIGIN_MAX = 200

const FRAMES_VIA_AX =
  'EMBEDDED FRAMES: this page holds a frame from another site (a card form, a sign-in box). Its fields are not in the page script: find and fill them from the Accessibility rows, and confirm each value there before going on.'

function whyNoScript({ browser, domOff, pageKind }: ReadCapability): string {
  switch (domOff) {
    case 'js-from-apple-events-off':
      return `${browser} has "Allow JavaScript from Apple Events" off`
    case 'automation-denied':
      return `Jarn has no Automation permission for ${browser}`
    case 'no-apple-events-on-windows':
      return `${browser} on Windows is read through UI Automation, not a page script`
    case 'reader-or-pdf':
      return `this is ${pageKind === 'pdf' ? 'a PDF in the browser viewer' : 'a reader view'}, which has no page script`
    default:
      return `${browser} gives no page script access`
  }
}

export function browserCapabilityNote(capability: ReadCapability): string {
  if (capability.domOff === 'not-a-browser') return ''
  const source =
    capability.domOff &&
    `PAGE TEXT SOURCE: ${whyNoScript(capability)}, so this page is read from Accessibility only. Long pages and tables can be cut off in this list: scroll and look again to read further down, and report only values you can see.`
  return [source, capability.framesViaAx && FRAMES_VIA_AX].filter(Boolean).join(' ')
}

export const axPageReaderNote = (name: string, rows: number): string =>
  `PAGE TEXT FROM ACCESSIBILITY: ${name} gives its page through the accessibility tree (${rows} rows below). These rows are the part of the page on screen. Text further down the page is not listed until you scroll; scroll and look again before deciding something is not on the page.\n`

function missingFramesLine({ frames }: PageDigest): string {
  const missing = frames.missing.slice(0, MAX_FRAMES)
  if (missing.length === 0) return ''
  // Parsed again, because the page wrote them and they are shown outside the rows.
  const origins = new Set(missing.map(({ origin }) => URL.parse(origin)?.origin.slice(0, ORIGIN_MAX) ?? ''))
  const named = [...origins]
    .filter((origin) => origin.startsWith('http'))
    .slice(0, MAX_ORIGINS)
    .join(', ')
  const [count, them, those] =
    missing.length === 1
      ? ['1 embedded frame', 'it', 'that frame']
      : [`${missing.length} embedded frames`, 'them', 'those frames']
  return `PARTIAL PAGE: ${count}${named && ` (${named})`} could not be read, so controls inside ${them} are not in this list. Use the screenshot for anything inside ${those}.\n`
}

function pairingLine({ revision }: PageDigest, pixelsAt: number): string {
  if (revision.changedAt > pixelsAt)
    return 'PAGE CHANGED AFTER THIS SCREENSHOT: the element list below is newer than the image. Trust the list for targets and positions.\n'
  if (revision.since > pixelsAt)
    return 'PAGE MAY HAVE CHANGED AFTER THIS SCREENSHOT: this is the first read of this page, so the element list below may be newer than the image. Trust the list for targets and positions.\n'
  return ''
}

/** `pixelsAt` is the time of the screenshot that goes with the read, or 0 without one. */
export const browserProvenanceNote = (digest: PageDigest, pixelsAt: number): string =>
  missingFramesLine(digest) + (pixelsAt > 0 ? pairingLine(digest, pixelsAt) : '')
