import { hasVerbHead } from '../../asks/verbs.ts'
import type { Frame } from '../../desktop/frame.ts'
import type { GuideElement } from '../../desktop/guide-element.ts'
import { comparableText, labelMatch } from '../../desktop/label-match.ts'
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

/** Removes key chords such as "⌘S" and "(Ctrl+S)" from a label. */
export const withoutShortcuts = (label: string): string =>
  label.replace(/\s?\(?(?:[⌘⌥⇧⌃]|\b(?:ctrl|alt|shift|cmd|win)\+)\S*/gi, '')

export const normalizeHighlightLabel = (label: string): string =>
  comparableText(withoutShortcuts(label) || label)
    .replace(/ ?(?:\.\.\.|:)$/, '')
    .replaceAll(' & ', ' and ')

/** "Wi-Fi" is also written "WiFi", and "Sign in" "sign-in". */
const joined = (label: string) => label.replace(/[ \-\u2010-\u2015]/g, '') || label

const QUOTED = /^["'„«»‹›「『*`]+(.+?)["'«»‹›」』*`]+$/
const KIND_OF_CONTROL =
  /^(?:the )?(.+?)(?: (button|menu|tab|link|field|bar|box|checkbox|slider|switch|toggle|icon|dropdown|option|row|item|folder))?$/
/** After a verb, these words are its object: "Close tab" is no button named "Close". */
const OBJECTS = /^(?:tab|row|item|folder)$/
const MENU_PATH = /^.* ?[>›→▸] ?/

interface Reading {
  want: string
  role?: string
  /** A button fits only when it is of this kind. */
  kind?: string
}

/**
 * Returns the ways to read what a model calls a control, the literal one first: "the File menu" is a menu named "File",
 * and "File > Save" an item of it.
 */
function readingsOf({ text, role }: HighlightQuery): Reading[] {
  const want = normalizeHighlightLabel(text)
  const [, name = '', kind] = KIND_OF_CONTROL.exec(want.replace(MENU_PATH, '')) ?? []
  return [
    { want, role },
    {
      want: normalizeHighlightLabel(name.replace(QUOTED, '$1')),
      role: role || kind,
      kind: kind && OBJECTS.test(kind) && hasVerbHead(name) ? kind : undefined,
    },
  ]
}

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
    if (joined(label) === joined(want)) return 3
    if (label.length <= Math.max(want.length + 28, 48) && prefix.test(label)) return 2
    const mayContain = want.length >= 3 && label.length <= 64 && CONTAINS_MATCH_TAGS.has(tag)
    // "Don't Save" contains "Save".
    return mayContain && word.test(label) && labelMatch(label, want) > 0 ? 1 : 0
  }
}

function isCandidate(element: GuideElement, rect: Frame, owner: Frame | undefined): boolean {
  if (isMenuChromeTag(element.tag)) return true
  if (element.inViewport === false) return false
  if (!owner) return true
  return !!intersectHighlightRect(rect, owner) && rect.w * rect.h <= MAX_SHARE_OF_WINDOW * owner.w * owner.h
}

function candidatesFor(
  { want, role, kind }: Reading,
  area: string | undefined,
  elements: readonly GuideElement[],
  owner: Frame | undefined,
) {
  const tierOf = tierRater(want)
  return elements.flatMap((element) => {
    const rect = highlightBounds(element)
    if (!want || !rect || !isCandidate(element, rect, owner)) return []
    if (kind && plain(element.tag) === 'button' && !matchesRoleHint(element, kind)) return []
    const [label, tag] = [normalizeHighlightLabel(element.label), plain(element.tag)]
    const tier = tierOf(label, tag)
    if (!tier) return []
    const inArea = owner && area ? matchesArea(rect, owner, area) : undefined
    const points: [boolean, number][] = [
      [INTERACTIVE_HIGHLIGHT_TAGS.has(tag), 25],
      [matchesRoleHint(element, role), 35],
      [inArea === true, 45],
      [inArea === false, -30],
      [rect.w <= 420 && rect.h <= 90, 10],
      [label.length === want.length, 8],
      [element.target?.source === 'dom', 4],
    ]
    const score = points.reduce((sum, [applies, value]) => (applies ? sum + value : sum), tier * 100)
    return [{ element, rect, score, size: rect.w * rect.h, inArea }]
  })
}

/** The items that pass the test, or all when none does. */
function preferred<Item>(items: Item[], test: (item: Item) => boolean): Item[] {
  const passing = items.filter(test)
  return passing.length > 0 ? passing : items
}

/** Finds the one element whose label is the text. Returns null when two fit equally well. */
export function resolveElementByText(
  query: HighlightQuery,
  elements: readonly GuideElement[],
  owner?: Frame,
) {
  const candidates =
    readingsOf(query)
      .map((reading) => candidatesFor(reading, query.area, elements, owner))
      .find(({ length }) => length > 0) ?? []
  const inReach = preferred(candidates, ({ element: { ax } }) => !ax?.blocked && !ax?.elsewhere)
  const [first, second] = preferred(inReach, ({ inArea }) => inArea === true).toSorted(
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
