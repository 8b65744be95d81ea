import { type OfficialSeed, plainStep } from '../../../shared/coding/official-docs.ts'
import { decodeEntities, replaceTags, visibleHtml } from '../../../shared/page-text/markup.ts'
import { stripMd } from '../../../shared/page-text/strip-markdown.ts'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'

const MIN_STEPS = 2
const MAX_STEPS = 12
const STEP_CHARS = { min: 4, max: 400 }
/** A page that names one of these has become a procedure for removing or reconnecting. */
const UNDO_WORDS = ['disconnect', 'unlink', 'uninstall', 'revoke', 'remove', 'delete', 'reconnect']
const NO_STEP = /<[a-z/!]|javascript:|\{\{|\}\}|function \(|:$|(?<!\p{L})(\p{L}{3,}) \1(?!\p{L})/iu

const cleanItem = (html: string): string =>
  plainStep(stripMd(decodeEntities(replaceTags(html, ' '))))
    .replace(/\s+(?=[,.])/g, '')
    .replace(/,\s*,/g, ',')

/** The contents of the ordered lists that lie in no other one. */
function outerOrderedLists(html: string): string[] {
  const lists: string[] = []
  let [depth, start] = [0, 0]
  for (const tag of html.matchAll(/<(\/?)ol\b[^<>]*>/gi)) {
    if (!tag[1]) {
      if (depth === 0) start = tag.index + tag[0].length
      depth++
    } else if (depth > 0 && --depth === 0) lists.push(html.slice(start, tag.index))
  }
  return lists
}

function stripNestedLists(html: string): string {
  let [text, depth, from] = ['', 0, 0]
  for (const tag of html.matchAll(/<(\/?)(?:ol|ul)\b[^<>]*>/gi)) {
    if (depth === 0) text += html.slice(from, tag.index)
    depth = Math.max(0, depth + (tag[1] ? -1 : 1))
    from = tag.index + tag[0].length
  }
  return depth === 0 ? text + html.slice(from) : text
}

const htmlLists = (body: string): string[][] =>
  outerOrderedLists(visibleHtml(body)).map((list) =>
    stripNestedLists(list)
      .split(/<li\b[^<>]*>/i)
      .slice(1)
      .map((item) => cleanItem(item)),
  )

/** Pictures, blank lines and indented lines may stand between the items. */
function markdownLists(body: string): string[][] {
  const lists: string[][] = []
  let open: string[] | undefined
  for (const line of body.split('\n')) {
    const [, number, text = ''] = /^ {0,3}(\d{1,2})[.)]\s+(\S.*)$/.exec(line) ?? []
    if (number) {
      if (!open || number === '1') {
        open = []
        lists.push(open)
      }
      open.push(cleanItem(text))
    } else if (!/^(?:\s|!\[|$)/.test(line)) open = undefined
  }
  return lists
}

const hasPhrase = (text: string, words: string): boolean =>
  new RegExp(
    `(?<![\\p{L}\\d])${words.trim().split(/\s+/).map(escapeRegExp).join('\\s+')}(?![\\p{L}\\d])`,
    'iu',
  ).test(text)

/** Whether a list on an official page is clearly the procedure that Jarn knows. */
function looksLikeSteps(steps: readonly string[], { steps: known, anchors }: OfficialSeed): boolean {
  const fewest = Math.max(MIN_STEPS, Math.ceil(known.length / 2))
  if (steps.length < fewest || steps.length > MAX_STEPS || anchors.length === 0) return false
  const isStep = (step: string) =>
    step.length >= STEP_CHARS.min && step.length <= STEP_CHARS.max && !NO_STEP.test(step)
  const [text, knownText] = [steps, known].map((list) => list.join('\n')) as [string, string]
  return (
    steps.every(isStep) &&
    anchors.every((anchor) => hasPhrase(text, anchor)) &&
    UNDO_WORDS.every((word) => !hasPhrase(text, word) || hasPhrase(knownText, word))
  )
}

/** The steps that a builder's official page, in HTML or Markdown, lists now. Null when none are clearly those. */
export function pickOfficialSteps(body: string, seed: OfficialSeed): string[] | null {
  const lists = [...htmlLists(body), ...markdownLists(body)].map((list) => list.filter(Boolean))
  return lists.find((list) => looksLikeSteps(list, seed)) ?? null
}
