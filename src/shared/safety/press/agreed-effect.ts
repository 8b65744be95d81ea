import type { Frame } from '../../desktop/frame.ts'
import type { ElementTarget } from '../../desktop/guide-element.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { foreignDangerIn, onlyWordsOf } from './label-words.ts'

/** How much text around a button is read. */
const CONTEXT_MAX_CHARS = 1200
/** In points, between the edges of a button and of a text that belongs to it. */
const NEAR_POINTS = 300

/** Generic confirm labels, whose effect depends on the surrounding text. */
const GENERIC_CONFIRM_RE =
  /^(?:(?:yes|ok|okay)[,.!]? ?)?(?:ok|okay|yes|sure|continue|confirm|proceed|go ahead|next|done|finish|accept|(?:i )?agree|allow|always allow|allow (?:once|always|access)|grant(?: access)?|apply|submit)[.!…]*$/i
/** The same in other languages, with the plainest English labels. */
const CONFIRM_RE = onlyWordsOf('confirm')
const GRANTS =
  /^(?:(?:always )?allow\b|grant\b|authori[sz]e\b|(?:ok|okay|yes|accept)[.!]?$|while (?:using|visiting)\b)/i
/** An application "wants to"; "Do you want to buy it?" asks for no permission. */
const MENTIONS_PERMISSION =
  /\b(?:would like to|wants (?:to|access|permission)|(?:allow|grant|give) .{0,80}\b(?:to|access|permission)|permission)\b/i
const ASKS_PERMISSION =
  /\b(?:would like to|wants to) (?:access|use|control|record|know|see|show|send you)\b|\b(?:wants|requests?|is requesting|is asking for) (?:access|permission)|\b(?:allow|grant|give) .{1,80}\b(?:access|permission|to (?:use|control|record))\b/i
const CONTEXT_MONEY_RE =
  /[$€£¥]\s?\d|\b(?:pay(?:ment|ing|s)?|purchas(?:e|es|ing)|buy(?:ing|s)?|check ?out|place (?:your )?order|order total|price|charge[ds]?|subscri(?:be|ption)|transfer|withdraw(?:al)?(?! (?:of )?(?:your )?consent)|donat(?:e|ion)|billing|billed|invoice)\b/i
const PRICE_RE = /[$€£¥] ?\d/
const PAYMENT_RE =
  /\b(?:pay|payment|purchase|check ?out|place (?:your )?order|order total|charge[ds]?|subscribe|subscription|transfer|withdraw(?! your consent)|donate|billing)\b/i
/** These also turn pages, set filters and close pickers, beside prices that are only shown. */
const BROWSING_LABEL_RE = /^(?:next|done|apply)[.!…]*$/i
/** A notice that something "was deleted" or "can't be deleted" asks for nothing, unlike "it will be deleted". */
const CONTEXT_DESTRUCTIVE_RE = phrase`
  (?<!\byou can (?:\w+ )?|\bfind (?:and|&) |\bpassword )\b
  (?:delet(?:es?|ing|ion)|eras(?:es?|ing)|remov(?:es?|ing|al)|discard(?:s|ing)?|overwrit(?:es?|ing)|replac(?:es?|ing)(?! with\b)|
  uninstall(?:s|ing)?|reset(?:s|ting)?(?! (?:your |the |my )?pass(?:word|code))|wip(?:es?|ing)|destroy(?:s|ing)?|
  revok(?:es?|ing)|deactivat(?:es?|ing)|terminat(?:es?|ing)|
  format(?:ting)? (?:(?:the|this|your) )?(?:\w+ )?(?:disk|drive|volume|card|stick|partition)|
  empty (?:the )?(?:trash|bin|recycle bin)|permanently|(?:is|are|be) permanent|unsaved|
  (?:can ?not|can't) be (?:undone|recovered|restored))\b|
  (?<!\b(?:not|cannot|can't|couldn't) )\b(?:be|being|is|are|gets?|once)
  \s(?:\w+(?: \w+)? and )?(?:\w+ly )?(?:deleted|formatted|erased|removed|discarded|overwritten|replaced|uninstalled|reset|wiped|destroyed|revoked|deactivated|terminated|lost)\b`
/** A search for text has a "Replace" too, which is easy to undo. */
const OVERWRITE_LABEL_RE =
  /^(?:replace|overwrite)(?: (?:it|file|existing(?: file)?|all|the files? in the destination))?[.!…]*$/i
const FILE_EXISTS_RE =
  /\balready exists?\b|\b(?:already (?:has|contains)|destination has) (?:an?|\d+) (?:file|folder|item)s?\b/i
/** Their labels say what they do themselves, and nothing of an "OK" beside them. */
const COMMAND_TAG_RE = /^(?:button|menubutton|splitbutton|menuitem|link)$/
/** Window chrome is ignored: a tab called "Pricing" says nothing about a button. */
const CHROME_TAG_RE = /^(?:menubar(?:item)?|menuitem|menu|tab|tabgroup|toolbar|scrollbar|window)$/

/** An element with a label. The text around a button consists of these. */
export interface LabelledElement {
  label: string
  /** Its accessibility role, with or without "AX". */
  tag?: string
  target?: Pick<ElementTarget, 'pid' | 'windowId'>
  bbox?: Frame
}

export const tagOf = ({ tag = '' }: Pick<LabelledElement, 'tag'>): string =>
  tag.replace(/^AX/i, '').toLowerCase()

function near(one: Frame, other: Frame): boolean {
  const across = Math.max(one.x - (other.x + other.w), other.x - (one.x + one.w))
  const down = Math.max(one.y - (other.y + other.h), other.y - (one.y + one.h))
  return Math.max(across, down) <= NEAR_POINTS
}

/** The labels around a button, in their order. */
function textsAround(button: LabelledElement, rows: readonly (LabelledElement | null | undefined)[]) {
  const texts: { label: string; isChrome: boolean }[] = []
  let length = 0
  for (const row of rows) {
    const label = row?.label.trim()
    if (!row || !label || COMMAND_TAG_RE.test(tagOf(row)) || GENERIC_CONFIRM_RE.test(label)) continue
    const [pid, otherPid] = [button.target?.pid, row.target?.pid]
    if (pid !== undefined && otherPid !== undefined && pid !== otherPid) continue
    if (button.bbox && !(row.bbox && near(button.bbox, row.bbox))) continue
    texts.push({ label, isChrome: CHROME_TAG_RE.test(tagOf(row)) })
    length += label.length
    if (length > CONTEXT_MAX_CHARS) break
  }
  return texts
}

/** Whether a button of this label grants the permission that the text asks for. Cookies are no permission. */
export const grantsPermission = (label: string, text: string): boolean =>
  GRANTS.test(label.trim()) && ASKS_PERMISSION.test(text) && !/\bcookies?\b/i.test(text)

/** What a press of an "OK", "Continue" or "Allow" agrees to, by the text near it. */
export function agreedEffect(
  button: LabelledElement,
  rows: readonly (LabelledElement | null | undefined)[],
): 'money' | 'delete' | 'grant' | undefined {
  const label = button.label.trim()
  const mayOverwrite = OVERWRITE_LABEL_RE.test(label)
  const isConfirm = CONFIRM_RE.test(label)
  const isGeneric = isConfirm || GENERIC_CONFIRM_RE.test(label)
  if (!mayOverwrite && !isGeneric && !GRANTS.test(label)) return undefined

  const texts = textsAround(button, rows)
  const join = (some: typeof texts) => some.map((text) => text.label).join(' · ')
  const context = join(texts)
  if (mayOverwrite) return FILE_EXISTS_RE.test(context) ? 'delete' : undefined
  if (!isGeneric) return grantsPermission(label, context) ? 'grant' : undefined
  const money = join(texts.filter(({ isChrome }) => !isChrome))
  const givesPermission = GRANTS.test(label) && MENTIONS_PERMISSION.test(context)
  const maybePaying = givesPermission
    ? PRICE_RE.test(money)
    : !BROWSING_LABEL_RE.test(label) || /\bbilled\b/i.test(money)
  if (CONTEXT_MONEY_RE.test(money) && (maybePaying || PAYMENT_RE.test(money))) return 'money'
  if (CONTEXT_DESTRUCTIVE_RE.test(context)) return 'delete'
  if (grantsPermission(label, context)) return 'grant'
  // "Next" and "Apply" also stand beside a total that is only shown.
  return isConfirm ? foreignDangerIn(context) : undefined
}
