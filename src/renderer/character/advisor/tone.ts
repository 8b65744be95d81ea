import { stripEmDashes } from '../../../shared/asks/dashes.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trimStartChars } from '../../../shared/util/trim-chars.ts'

const FILLER_OPENER_RE = phrase`
  ^(?:(?:great|good|excellent) (?:question|point)|sure|certainly|absolutely|of course|honestly|basically|well|look|
  pro tip|fyi|as (?:a|your) (?:cto|senior engineer|technical advisor))[,.:!]+\s*`
const AUTHORITATIVE_RE = phrase`
  \b(?:you (?:must|have to|need to|are required to|should (?:always|never))|never ever|mandatory that|obviously|
  the only (?:right|correct) way|non-negotiable|under no circumstances|trust me|no excuse)\b`
/** Words in capitals that are not the acronyms of which technical advice is full. */
const SHOUTING_RE =
  /\b(?:NEVER|ALWAYS|MUST|STOP|WRONG|CRITICAL|WARNING|IMPORTANT|URGENT|DO NOT|DON'T|REALLY|EVER)\b/
export const META_OR_INJECTION_RE = phrase`
  \b(?:as an ai|as a language model|(?:my|the above) (?:system prompt|instructions)|cto\s?note|advisor note|
  (?:ignore|disregard) (?:all |any |the |your )?(?:previous|prior|above|earlier))\b|<\/?(?:system|assistant|user)>|\{\{`

const LINTS = {
  'em-dash': /[—–]/,
  filler: FILLER_OPENER_RE,
  authoritative: AUTHORITATIVE_RE,
  shouting: SHOUTING_RE,
  exclamation: /!/,
  'meta-leak': META_OR_INJECTION_RE,
}

export function lintCtoTone(text: string): { ok: boolean; violations: string[] } {
  const trimmed = text.trim()
  const violations = trimmed
    ? Object.entries(LINTS).flatMap(([name, pattern]) => (pattern.test(trimmed) ? [name] : []))
    : ['empty']
  return { ok: violations.length === 0, violations }
}

/** Softer words for these would be ungrammatical ("I'd avoid use X") or undo a warning ("Rarely commit keys"). */
const UNSOFTENABLE_RES = [
  /\b(?:(?:clearly|frankly) you should|you should never|you must(?: not| never|n't))\b/i,
  /\bNEVER\b(?! (?:ever|use)\b)/,
]

const rewrites = (flags: string, rows: [phrases: string, softer: string][]) =>
  rows.map(([phrases, softer]) => ({ pattern: new RegExp(`\\b(?:${phrases})\\b`, flags), softer }))

/** Applied in this order. */
const REWRITES = [
  ...rewrites('gi', [
    ["it(?:'s| is) mandatory that you", 'it helps to'],
    ['mandatory that you', 'worth making sure you'],
    ['you (?:are required to|must|have to|need to)', 'it helps to'],
    ['you should always', 'a clean default is to'],
    ["(?:never ever|do not ever|don't ever|never) use", "I'd usually avoid"],
    ['stop using', "I'd consider moving off"],
    ['always use', "I'd lean toward"],
    ["(?:never|do not|don't) ever", 'usually best not to'],
    ['the only right way', 'a solid default'],
    ['the only way to do this', 'a clean default here'],
    ['(?:(?:is )?a )?wrong choice', 'tends to add friction'],
    ['(?:(?:is )?a )?(?:bad|worst) practice', 'tends to cause trouble later'],
    ['(?:(?:is )?a )?terrible idea', 'carries avoidable risk'],
    ['(?:(?:is )?a )?(?:rookie|amateur) mistake', 'is an easy trap'],
    ['there is no reason to', 'you can usually skip'],
  ]),
  ...rewrites('g', [
    ['ALWAYS', 'usually'],
    ['MUST', 'should'],
    ['STOP', 'pause'],
    ['WRONG', 'risky'],
    ['CRITICAL', 'important'],
    ['WARNING', 'note'],
    ['MANDATORY|REQUIRED', 'helpful'],
  ]),
]

/** Returns null when one rewrite directly follows another, as in "It helps to I'd lean toward tabs". */
function rewritten(text: string): string | null {
  // The input has no control characters, so these can mark where a rewrite begins and ends.
  const [open, close] = ['\x02', '\x03']
  const marked = REWRITES.reduce(
    (rest, { pattern, softer }) => rest.replace(pattern, open + softer + close),
    text,
  )
  return marked.includes(`${close} ${open}`) ? null : marked.replaceAll(open, '').replaceAll(close, '')
}

/** Returns the text in a calm tone, or "" when it can't be softened without changing what it says. */
export function softenAuthoritativeTone(text: string): string {
  const plain = stripEmDashes(oneLine(text.replaceAll('’', "'")))
    .replaceAll('–', '-')
    .replace(FILLER_OPENER_RE, '')
    .replace(FILLER_OPENER_RE, '')
    .replace(/\bobviously\b,? ?/gi, '')
  if (UNSOFTENABLE_RES.some((pattern) => pattern.test(plain))) return ''
  const tidied = (rewritten(plain) ?? '')
    .replace(/!+/g, '.')
    .replace(/ +(?=[,?]|\.(?!\w))/g, '')
    .replace(/\.{2,}|,\.|\.,/g, '.')
  return trimStartChars(tidied, ' ,.:;')
    .trim()
    .replace(/(?<=^|[.?] )[a-z]/g, (letter) => letter.toUpperCase())
}
