import { secureAddress } from '../../../../shared/answers/addresses.ts'
import { mathToPlainText } from '../../../../shared/speech/latex.ts'
import {
  stripFences,
  stripHeadingAndQuoteMarks,
  stripLabelMarks,
} from '../../../../shared/speech/markdown.ts'
import { ADDRESS_REST } from '../../../../shared/util/address-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'

export type InlinePart =
  | { kind: 'text' | 'code'; text: string }
  /** The text can hold further marks. */
  | { kind: 'strong' | 'em' | 's'; text: string }
  | { kind: 'link'; text: string; url: string }

const CODE_SPAN = /``(?<withTicks>(?:[^`]|`(?!`))+)``|`(?<code>[^`]+)`/

const TOKEN = new RegExp(
  [
    // A Windows path keeps its backslashes and underscores.
    /(?<path>\b[a-z]:\\\S*|(?<!\S)\\\\\S+)/,
    CODE_SPAN,
    /\\(?<escaped>[*_~`$#[\]|&>!+%]|(?<=(?:^|[\s\d])\\)[.-])/,
    // In code, brackets after a name are an index, as in "handlers[0](event)".
    /!?\[(?:(?<![\w\])]!?\[)|(?=[^[\]\n]*\]\(https?:))(?<label>[^[\]\n]*)\]\((?<target>(?:[^()\n]|\([^()\n]*\))+)\)/u,
    /\[\^(?<footnote>\d+)\]/,
    new RegExp(`<(?<bracketed>https?://${ADDRESS_REST})>`),
    new RegExp(`(?<address>https?://${ADDRESS_REST})`),
    // A mark next to a blank or an opening bracket is a sign or an argument, as in "2 ** 3" or "f(**options)", and one
    // between a name and a digit is a power, as in "a**2 + b**2".
    /\*\*(?!\s|(?<=[\p{Script=Latin}\p{Script=Greek}\p{N})]\*\*)\d)(?<strong>(?:[^*]|\*(?!\*(?!\*)))+)(?<![\s([{])\*\*/u,
    // A name such as __init__ keeps its underscores.
    /(?<![\p{L}\p{N}_])__(?![\s_]|[a-z]+__)(?<strongUnderscore>[^_]+)(?<!\s)__(?![\p{L}\p{N}_])/u,
    // A footnote's sign stands before a comma or point, as in "5 €*, 6 €*", and a wildcard before a file type.
    /(?<![\w*/])\*(?![\s*,;:)]|\.(?:\s|$))(?<star>[^*\n]+)(?<![\s([{])\*(?![\w*]|\.\w)/,
    /(?<![\p{L}\p{N}_])_(?![\s_])(?<underscore>[^_\n]+)(?<!\s)_(?![\p{L}\p{N}_])/u,
    /~~(?<struck>[^~\n]+)~~/,
    /(?<lineBreak><br\s*\/?>|(?<=\S)\\\n)/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'giu',
)

/** The letters and digits of an address or a phone number, which a label may write in another form. */
const bareForm = (text: string) => text.toLowerCase().replace(/[^\p{L}\d]/gu, '')

function contactText(label: string, address: string): string {
  const [shown, bare] = [bareForm(label), bareForm(address)]
  return shown.includes(bare) || (/\d{7}/.test(shown) && bare.endsWith(shown))
    ? label
    : `${label} (${address})`
}

function linkPart(label: string, written: string): InlinePart {
  const target = written.trim().replace(/^<(.*)>$|\s+["'].*$/, '$1')
  const url = secureAddress(target)
  if (url) return { kind: 'link', text: stripLabelMarks(label).trim() || url, url }
  const [, contact] = /^(?:mailto|tel):([^?]+)/i.exec(target) ?? []
  if (contact) return { kind: 'text', text: label ? contactText(label, contact) : contact }
  return { kind: 'text', text: label && label !== target ? `${label} (${target})` : target }
}

function partsOfToken(token: string, groups: Record<string, string | undefined>): InlinePart[] {
  const {
    withTicks,
    code = withTicks?.trim(),
    escaped,
    label,
    target,
    footnote,
    bracketed,
    address,
    struck,
    lineBreak,
  } = groups
  const strong = groups.strong ?? groups.strongUnderscore
  const em = groups.star ?? groups.underscore
  if (code) return [{ kind: 'code', text: code }]
  if (target) return [linkPart(label ?? '', target)]
  if (bracketed) return [linkPart('', bracketed)]
  if (address) {
    const url = trimEndChars(address, '.,;:!?*_')
    return [linkPart('', url), { kind: 'text', text: address.slice(url.length) }]
  }
  if (strong) return [{ kind: 'strong', text: strong }]
  if (em) return [{ kind: 'em', text: em }]
  if (struck) return [{ kind: 's', text: struck }]
  if (footnote) return [{ kind: 'text', text: `[${footnote}]` }]
  return [{ kind: 'text', text: lineBreak ? '\n' : (escaped ?? token) }]
}

/** Splits a text at its Markdown marks and addresses. LaTeX becomes plain symbols. */
export function inlineParts(written: string): InlinePart[] {
  const text = mathToPlainText(written)
  const parts: InlinePart[] = []
  function add(part: InlinePart): void {
    const last = parts.at(-1)
    if (part.kind === 'text' && last?.kind === 'text') last.text += part.text
    else if (part.text) parts.push(part)
  }
  let end = 0
  for (const { 0: token, index, groups = {} } of text.matchAll(TOKEN)) {
    add({ kind: 'text', text: text.slice(end, index) })
    partsOfToken(token, groups).forEach(add)
    end = index + token.length
  }
  add({ kind: 'text', text: text.slice(end) })
  return parts
}

export const withoutInlineMarks = (text: string): string =>
  inlineParts(text)
    .map((part) => (['strong', 'em', 's'].includes(part.kind) ? withoutInlineMarks(part.text) : part.text))
    .join('')

/**
 * Returns a text without its marks, line by line, for a view that draws none. Unlike the text for the voice, it keeps its
 * dashes and the numbers of its lists.
 */
export const plainLines = (written: string): string =>
  withoutInlineMarks(
    stripHeadingAndQuoteMarks(stripFences(written))
      .replace(/^[ \t]*([-*_])(?:[ \t]*\1){2,}[ \t]*$/gm, '')
      .replace(/^([ \t]*)[-*][ \t]+/gm, '$1• '),
  )
    .replace(/\n{3,}/g, '\n\n')
    .trim()
