// The texts that tell the computer-use model what is on the screen.

import { oneLine } from '../../../shared/util/one-line.ts'

const CAPTION_MAX_CHARS = 200
const CAPTION_APP_MAX = 32

interface FrameFacts {
  app?: string
  /** A fingerprint of the element list. */
  axFp?: string
}

/**
 * The tests run in order of weight: a change of app is reported alone, even if the elements
 * changed too. Missing fingerprints are caught before the comparison, since two absent ones would
 * otherwise count as unchanged.
 */
function frameChange(previous: FrameFacts | undefined, current: FrameFacts): string {
  if (!previous) return 'first frame'
  if (previous.app && current.app && previous.app !== current.app)
    return `front app ${oneLine(previous.app, CAPTION_APP_MAX)} → ${oneLine(current.app, CAPTION_APP_MAX)}`
  if (!previous.axFp || !current.axFp) return 'no element list to compare'
  return previous.axFp === current.axFp ? 'elements unchanged (pixels may differ)' : 'elements changed'
}

/**
 * Start time and last frame live in this closure, so one captioner belongs to one run of frames.
 * Call `caption` once per frame and in order: a second call for the same frame would compare it
 * with itself.
 */
export function createFrameCaptioner(now: () => number = Date.now) {
  let startedAt = now()
  let previous: (FrameFacts & { at: number }) | undefined
  const secs = (at: number) => `+${((at - startedAt) / 1000).toFixed(1)}s`

  return {
    caption(facts: FrameFacts): string {
      const at = now()
      const since = previous ? `since ${secs(previous.at)} frame: ` : ''
      const caption = `[screenshot ${secs(at)}; ${since}${frameChange(previous, facts)}]`
      // Stored after the text is built, because frameChange and `since` still need the frame
      // before this one.
      previous = { ...facts, at }
      return caption.slice(0, CAPTION_MAX_CHARS)
    },
    // Times count from zero again, and the next caption says "first frame", as after creation.
    reset(): void {
      startedAt = now()
      previous = undefined
    },
  }
}

interface Display {
  id: number
  bounds: { width: number; height: number }
  active: boolean
  frontmostApp?: string
}

const describeDisplay = ({ id, bounds, active, frontmostApp }: Display) =>
  `${active ? '▶ACTIVE ' : ''}#${id} ${bounds.width}×${bounds.height}${frontmostApp ? ` [${frontmostApp}]` : ''}`

/**
 * Without a known front app the clause that names it is left out, and the rest stands.
 */
const noElementList = (front: string | undefined) =>
  `NO ELEMENT LIST this turn${front ? ` — ${front} exposes no accessibility tree` : ''}. You can still SEE the screen, but you cannot point at anything precisely: with no [index] the only box you can draw is a pixel region, and a pixel region has no identity. Jarn keeps it where you drew it while that window stays put (it follows a window move), but it cannot follow the content: if the page scrolls or reflows, or the window is resized, the box comes down. If you draw one, ALSO say in words exactly where the thing is ("the third radio button, labelled 1(b)"), and never claim a box you have not drawn.`

/**
 * An empty `axText` is replaced by advice on working from pixels, which names the active display's
 * front app. The display list appears from two displays on, since with one there is nothing to
 * choose.
 */
export function screenContextBlock({
  axText,
  displays = [],
}: {
  axText: string
  displays?: Display[]
}): string {
  const elements = axText || noElementList(displays.find(({ active }) => active)?.frontmostApp)
  if (displays.length < 2) return elements
  return `DISPLAYS (${displays.length}) — you see and act on the ACTIVE one; to work on another, bring its app to the front first: ${displays.map(describeDisplay).join(' · ')}\n\n${elements}`
}

/**
 * An empty name gives empty text. Otherwise the line ends in a blank line, so a caller can put the
 * result straight in front of its next paragraph.
 */
export const seedFrontAppLine = (app: string): string =>
  app &&
  `The app in front of the user RIGHT NOW is ${app} — that is the window shown below and the one they are working in. When the user has not named a different app, prefer reusing this existing window and an appropriate existing tab. If they name an app, use that app; the current browser is not a substitute for a requested desktop app. If they say "this terminal / this window / here / the current …", they mean ${app}.\n\n`
