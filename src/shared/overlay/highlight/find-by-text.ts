import type { Frame } from '../../desktop/frame.ts'
import type { GuideElement } from '../../desktop/guide-element.ts'
import { highlightBounds, intersectHighlightRect, matchesArea } from './rects.ts'

const MAX_SHARE_OF_WINDOW = 0.45
const INTERACTIVE_HIGHLIGHT_TAGS: ReadonlySet<string> = new Set(
  'button link checkbox radio switch tab menuitem popupbutton combobox textfield textarea slider stepper'.split(
    ' ',
  ),
)
/** A word in the middle of any other element's label is more likely prose than the element's name. */
const CONTAINS_MATCH_TAGS: ReadonlySet<string> = new Set([
  ...INTERACTIVE_HIGHLIGHT_TAGS,
  'row',
  'cell',
  'heading',
])

export interface HighlightQuery {
  text: string
  role?: string
  area?: string
}

const plain = (word = '') => word.trim().toLowerCase()
const withoutAx = (word?: string) => plain(word).replace(/^ax/, '')

export const isMenuChromeTag = (tag: string | undefined): boolean =>
  ['menubar', 'menubaritem', 'menu', 'menuitem'].includes(plain(tag))

export const normalizeHighlightLabel = (label: string): string =>
  label
    .normalize('NFKC')
    .toLowerCase()
    .replace(/\s+/g, ' ')
    .replace(/[‘’]/g, "'")
    .trim()
    .replace(/ ?(?:\.\.\.|:)$/, '')

function matchesRoleHint({ tag, ax }: GuideElement, hint: string | undefined): boolean {
  const role = withoutAx(hint)
  return role !== '' && (plain(tag).includes(role) || withoutAx(ax?.role).includes(role))
}

/** Returns a function that rates a label: 3 equal, 2 begins with the text, 1 contains it as a word, else 0. */
function tierRater(want: string) {
  const escaped = want.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  const prefix = new RegExp(`^${escaped}(?:$|[\\s:([–—·/,-])`, 'i')
  const word = new RegExp(`(?:^|\\b|[^a-z0-9])${escaped}(?:$|\\b|[^a-z0-9])`, 'i')
  return (label: string, tag: string): number => {
    if (label === want) return 3
    if (label.length <= Math.max(want.length + 28, 48) && prefix.test(label)) return 2
    return want.length >= 3 && label.length <= 64 && CONTAINS_MATCH_TAGS.has(tag) && word.test(label) ? 1 : 0
  }
}

function isCandidate(element: GuideElement, rect: Frame, owner: Frame | undefined): boolean {
  if (isMenuChromeTag(element.tag)) return true
  if (element.inViewport === false) return false
  if (!owner) return true
  return !!intersectHighlightRect(rect, owner) && rect.w * rect.h <= MAX_SHARE_OF_WINDOW * owner.w * owner.h
}

/** Finds the one element whose label is the text. Returns null when two fit equally well. */
export function resolveElementByText(
  query: HighlightQuery,
  elements: readonly GuideElement[],
  owner?: Frame,
) {
  const want = normalizeHighlightLabel(query.text)
  if (!want) return null
  const tierOf = tierRater(want)
  const candidates = elements.flatMap((element) => {
    const rect = highlightBounds(element)
    if (!rect || !isCandidate(element, rect, owner)) return []
    const [label, tag] = [normalizeHighlightLabel(element.label), plain(element.tag)]
    const tier = tierOf(label, tag)
    if (!tier) return []
    const inArea = owner && query.area ? matchesArea(rect, owner, query.area) : undefined
    const points: [boolean, number][] = [
      [INTERACTIVE_HIGHLIGHT_TAGS.has(tag), 25],
      [matchesRoleHint(element, query.role), 35],
      [inArea === true, 45],
      [inArea === false, -30],
      [rect.w <= 420 && rect.h <= 90, 10],
      [label.length === want.length, 8],
      [element.target?.source === 'dom', 4],
    ]
    const score = points.reduce((sum, [applies, value]) => (applies ? sum + value : sum), tier * 100)
    return [{ element, rect, score, size: rect.w * rect.h, inArea }]
  })
  const inArea = candidates.filter((candidate) => candidate.inArea)
  const [first, second] = (inArea.length > 0 ? inArea : candidates).toSorted(
    (one, other) => other.score - one.score || one.size - other.size,
  )
  if (!first) return null

  let { element } = first
  if (second?.score === first.score && second.size === first.size) {
    const inChrome = [first, second].filter(
      ({ rect }) => owner && (matchesArea(rect, owner, 'sidebar') || matchesArea(rect, owner, 'topbar')),
    )
    if (inChrome.length !== 1) return null
    element = inChrome[0]!.element
  }
  const ofWindow = element.target?.source === 'dom' ? 'dom-element' : 'ax-element'
  return { element, provenance: isMenuChromeTag(element.tag) ? 'ax-menu' : ofWindow }
}
