/*
 * Builds a tour from the controls on the screen alone. The elements are narrowed to small, named,
 * harmless controls, and each gets points for its place, its tag, a mention in the ask and a
 * matching hint. Two sorts follow, and their order matters: the first picks the best by score, the
 * second puts the chosen ones into visiting order.
 */
import { stripEmDashes } from '../../../../shared/asks/dashes.ts'
import { centreOf, type Frame, validFrame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { GuideStop } from '../../../../shared/loop/events.ts'
import { MAX_GUIDE_STOPS } from '../../../../shared/overlay/guide-stops.ts'
import { withoutShortcuts } from '../../../../shared/overlay/highlight/find-by-text.ts'
import { isSerious, pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import { signsOut } from '../../../../shared/safety/press/signs-out.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'

const NAVIGATION_TAGS = ['link', 'tab', 'treeitem']
const INTERACTIVE_TAGS = [
  ...NAVIGATION_TAGS,
  'button',
  'popupbutton',
  'combobox',
  'textfield',
  'searchfield',
  'radio',
]
/** Window buttons and bare numbers. */
const NOISE_LABEL_RE = /^(?:close|minimi[sz]e|maximi[sz]e|zoom|full screen|cancel|quit)\b|^\P{L}+$/iu
/** The user may click a control to go on, so a tour leads to none that deletes, sends, pays or signs out. */
const isHarmless = (label: string) => !isSerious(pressEffect({ label, tag: 'button' })) && !signsOut(label)

/** In the order in which a tour visits them. */
const AREAS = {
  sidebar: { points: 30, where: 'in the sidebar' },
  topbar: { points: 20, where: 'in the top bar' },
  main: { points: 0, where: 'on this screen' },
  bottom: { points: 5, where: 'on this screen' },
}
type Area = keyof typeof AREAS

/**
 * Reads "- Search: finds any file | Cmd+F" as the key "search" with the summary "finds any file".
 */
function parseKnowledgeHints(block: string): { key: string; summary: string }[] {
  return block.split('\n').flatMap((given) => {
    const line = given.replace(/^[-*•\s]+/, '').trim()
    const colon = line.indexOf(':')
    // Covers a missing colon too, as indexOf then gives -1. A colon far into the line is more
    // likely part of a sentence than the end of a name.
    if (colon < 3 || colon > 69) return []
    // Keys and menus follow after a bar.
    const [text = ''] = line.slice(colon + 1).split(' | ', 1)
    const summary = stripEmDashes(text.trim()).slice(0, 200)
    return summary.length < 10 ? [] : [{ key: line.slice(0, colon).trim().toLowerCase(), summary }]
  })
}

/**
 * The sidebar is tested first, so it owns the top left corner. In a window of 1000 by 800 at the
 * origin, it reaches to x 300, the top bar to y 128, and the bottom starts at y 656.
 */
function areaOf(box: Frame, window: Frame | null): Area {
  // Without a window all controls share one area, and place no longer affects the score.
  if (!window) return 'main'
  const { x, y } = centreOf(box)
  if (x <= window.x + 0.3 * window.w) return 'sidebar'
  if (y <= window.y + Math.min(130, 0.16 * window.h)) return 'topbar'
  return y >= window.y + 0.82 * window.h ? 'bottom' : 'main'
}

function controlsOf(elements: readonly GuideElement[]) {
  const controls = new Map<string, { label: string; tag: string; bbox: Frame }>()
  for (const { inViewport, bbox, ...element } of elements) {
    const tag = element.tag.trim().toLowerCase()
    const label = stripEmDashes(oneLine(withoutShortcuts(element.label)))
    // An element that does not say whether it is in view counts as visible.
    const isControl =
      inViewport !== false &&
      validFrame(bbox) &&
      bbox.w <= 600 &&
      bbox.h <= 140 &&
      INTERACTIVE_TAGS.includes(tag)
    const isNamed =
      label.length >= 2 && label.length <= 44 && !NOISE_LABEL_RE.test(label) && isHarmless(label)
    // The first control with a label wins, whatever its case, so "Files" and "files" give one
    // stop.
    if (isControl && isNamed && !controls.has(label.toLowerCase()))
      controls.set(label.toLowerCase(), { label, tag, bbox })
  }
  return [...controls.values()]
}

interface FallbackTour {
  ask: string
  elements: readonly GuideElement[]
  /** Lines of the form "Control: what it is for". */
  knowledgeBlock?: string
  ownerRect?: Frame
  maxStops?: number
}

/** Picks the stops of a tour from the controls on the screen, for when the backend gave none. */
export function buildFallbackTourStops({
  ask,
  elements,
  knowledgeBlock = '',
  ownerRect,
  maxStops = 5,
}: FallbackTour): GuideStop[] {
  const hints = parseKnowledgeHints(knowledgeBlock)
  // The visiting order is the key order of AREAS, so moving an entry there reorders the tours.
  const order = Object.keys(AREAS)
  return controlsOf(elements)
    .map(({ label, tag, bbox }) => {
      const name = label.toLowerCase()
      const area = areaOf(bbox, validFrame(ownerRect))
      // Either text may contain the other: the key "search" fits the label "Search files". The
      // first such hint in the block is taken.
      const hint = hints.find(({ key }) => name.includes(key) || key.includes(name))
      // A sidebar link has 30 + 10 = 40 points, as many as a plain button in the main area that
      // the ask mentions. The tie goes to the one higher on the screen.
      const score =
        AREAS[area].points +
        (NAVIGATION_TAGS.includes(tag) ? 10 : 0) +
        (ask.toLowerCase().includes(name) ? 40 : 0) +
        (hint ? 25 : 0)
      return { label, tag, area, hint, score, top: bbox.y }
    })
    .sort((a, b) => b.score - a.score || a.top - b.top)
    .slice(0, clamp(maxStops, 2, MAX_GUIDE_STOPS))
    .sort((a, b) => order.indexOf(a.area) - order.indexOf(b.area) || a.top - b.top)
    .map(({ label, tag, area, hint }) => {
      const line = hint
        ? `${label}: ${hint.summary}`.slice(0, 240)
        : `${label} (${AREAS[area].where}) opens the ${label} section.`
      return { target: label, title: label, role: tag, area, explanation: line, speech: line }
    })
}
