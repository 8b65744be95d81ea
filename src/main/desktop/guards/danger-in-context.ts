import type { Frame } from '../../../shared/desktop/frame.ts'
import type { ElementTarget } from '../../../shared/desktop/guide-element.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { foreignDangerIn, onlyWordsOf } from '../menus/label-words.ts'

const LABEL_MAX = 80
const SNIPPET_MAX = 160
const SNIPPET_REACH = 40
/** How much text around a button is read. */
const CONTEXT_MAX_CHARS = 1200
/** In points, between the edges of a button and of a text that belongs to it. */
const NEAR_POINTS = 300

/** Generic confirm labels, whose effect depends on the surrounding text. */
const GENERIC_CONFIRM_RE =
  /^(?:(?:yes|ok|okay)[,.!]? ?)?(?:ok|okay|yes|sure|continue|confirm|proceed|go ahead|next|done|finish|accept|(?:i )?agree|allow|always allow|allow (?:once|always|access)|grant(?: access)?|apply|submit)[.!…]*$/i
/** The same in other languages, with the plainest English labels. */
const CONFIRM_RE = onlyWordsOf('confirm')
const ALLOW_LABEL_RE =
  /^(?:ok|okay|yes|accept|(?:always )?allow(?: once| always| access)?|grant(?: access)?)\b/i
/** An application "wants to"; "Do you want to buy it?" asks for no permission. */
const PERMISSION_ASK_RE =
  /\b(?:would like to|wants (?:to|access|permission)|(?:allow|grant|give) .{0,80}\b(?:to|access|permission)|permission)\b/i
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

const PUBLISH_LABEL_RE =
  /^(?:publish|post|tweet|send|broadcast|go live|deploy|release|share (?:now|publicly))(?: (?:now|all|it|this|post|reply|comment|review|message|email|mail|tweet|changes|update|to everyone|publicly))*[.!…]*$/i
const PUBLISH_TAG_RE = /^(?:button|menubutton|menuitem|splitbutton|)$/

export interface DangerControl {
  label: string
  /** Its accessibility role, with or without "AX". */
  tag?: string
  target?: Pick<ElementTarget, 'pid' | 'windowId'>
  bbox?: Frame
}

interface DangerVerdict {
  danger: 'money' | 'destructive' | 'publish'
  label: string
  /** The words that determined the result. */
  context: string
  receipt: {
    label: string
    context: string
    snippet: string
    pid?: number
    windowId?: number
    frame?: Frame
  }
}

const roleOf = ({ tag = '' }: DangerControl) => tag.replace(/^AX/i, '').toLowerCase()

function near(one: Frame, other: Frame): boolean {
  const across = Math.max(one.x - (other.x + other.w), other.x - (one.x + one.w))
  const down = Math.max(one.y - (other.y + other.h), other.y - (one.y + one.h))
  return Math.max(across, down) <= NEAR_POINTS
}

function verdictOf(
  danger: DangerVerdict['danger'],
  { target, bbox }: DangerControl,
  text: string,
  context: string,
  nearby: string,
): DangerVerdict {
  const label = text.slice(0, LABEL_MAX)
  const { pid, windowId } = target ?? {}
  const receipt = {
    label,
    context,
    snippet: nearby.slice(0, SNIPPET_MAX),
    ...(pid !== undefined && { pid }),
    ...(windowId !== undefined && { windowId }),
    ...(bbox && {
      frame: {
        x: Math.round(bbox.x),
        y: Math.round(bbox.y),
        w: Math.round(bbox.w),
        h: Math.round(bbox.h),
      },
    }),
  }
  return { danger, label, context, receipt }
}

const publishVerdict = (button: DangerControl, label: string): DangerVerdict =>
  verdictOf('publish', button, label, 'publishing control', label.slice(0, LABEL_MAX))

const isPublishControl = (label: string, button: DangerControl) =>
  PUBLISH_LABEL_RE.test(label) && PUBLISH_TAG_RE.test(roleOf(button))

/** The labels around a button, in their order. */
function textsAround(button: DangerControl, rows: readonly (DangerControl | null | undefined)[]) {
  const texts: { label: string; isChrome: boolean }[] = []
  let length = 0
  for (const row of rows) {
    const label = row?.label.trim()
    if (!row || !label || COMMAND_TAG_RE.test(roleOf(row)) || GENERIC_CONFIRM_RE.test(label)) continue
    const [pid, otherPid] = [button.target?.pid, row.target?.pid]
    if (pid !== undefined && otherPid !== undefined && pid !== otherPid) continue
    if (button.bbox && !(row.bbox && near(button.bbox, row.bbox))) continue
    texts.push({ label, isChrome: CHROME_TAG_RE.test(roleOf(row)) })
    length += label.length
    if (length > CONTEXT_MAX_CHARS) break
  }
  return texts
}

/** Whether a press of the button pays, deletes or publishes, by its label and, for an "OK", the text near it. */
export function confirmDangerInContext(
  button: DangerControl,
  rows: readonly (DangerControl | null | undefined)[],
): DangerVerdict | null {
  const label = button.label.trim()
  if (isPublishControl(label, button)) return publishVerdict(button, label)
  const mayOverwrite = OVERWRITE_LABEL_RE.test(label)
  if (!mayOverwrite && !GENERIC_CONFIRM_RE.test(label) && !CONFIRM_RE.test(label)) return null

  const texts = textsAround(button, rows)
  const join = (some: typeof texts) => some.map((text) => text.label).join(' · ')
  const context = join(texts)
  if (mayOverwrite) {
    const [exists] = FILE_EXISTS_RE.exec(context) ?? []
    return exists ? verdictOf('destructive', button, label, exists.toLowerCase(), context) : null
  }
  const money = join(texts.filter(({ isChrome }) => !isChrome))
  const givesPermission = ALLOW_LABEL_RE.test(label) && PERMISSION_ASK_RE.test(context)
  const maybePaying = givesPermission
    ? PRICE_RE.test(money)
    : !BROWSING_LABEL_RE.test(label) || /\bbilled\b/i.test(money)
  const paying = CONTEXT_MONEY_RE.test(money) && (maybePaying || PAYMENT_RE.test(money))
  const hit = (paying ? CONTEXT_MONEY_RE : CONTEXT_DESTRUCTIVE_RE).exec(context)
  if (!hit) {
    // "Next" and "Apply" also stand beside a total that is only shown.
    const foreign = CONFIRM_RE.test(label) ? foreignDangerIn(context) : undefined
    return foreign ? verdictOf(foreign.danger, button, label, foreign.words.toLowerCase(), context) : null
  }
  const end = hit.index + hit[0].length
  const snippet = context.slice(Math.max(0, hit.index - SNIPPET_REACH), end + SNIPPET_REACH).trim()
  return verdictOf(paying ? 'money' : 'destructive', button, label, hit[0].toLowerCase(), snippet)
}
