import { oneLine } from '../../util/one-line.ts'
import { phrase } from '../../util/phrase-pattern.ts'

interface AccountQualifier {
  /** The words of the ask that named the account. */
  raw: string
  email?: string
  /** The local part of a spoken address that lacks its ending. */
  local?: string
  domainHint?: string
  label?: string
}

export interface QualifiedAsk {
  qualifier: AccountQualifier
  /** The ask without the qualifier. */
  stripped: string
}

const LABEL_WORDS = phrase`work|personal|private|school|business|company|university|main|other|second`
const ACCOUNT = phrase`account|profile|login`
const LEAD = phrase`(?:(?:signed|logged) in )?(?:with|using|under|as|on|in|from|for)`

const EMAIL_RE = /(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g
/** "From" and "with" alone also name the other person of a mail, so they need "my" or a word for an account. */
const EMAIL_PHRASE_RE = phrase`
  \b(?:(?:${LEAD} )?(?:my |the )?(?:${LABEL_WORDS} )?${ACCOUNT}(?: for)?|
  ${LEAD} my(?: ${LABEL_WORDS})?(?: e-?mail| address)?|(?:(?:signed|logged) in )?(?:as|using|under))[:,]? $`
const PHRASE_CHARS = 80

const SPOKEN_RE = phrase`
  \b(?:${LEAD} (?:my|the) (?:(${LABEL_WORDS}) )?(?:${ACCOUNT},? )?|(?:(?:signed|logged) in as|as|using) (?:(${LABEL_WORDS}) )?)
  ([a-z][\w.-]{0,40}) at ([a-z][\w-]{0,40})((?:(?: dot |\.)[a-z]{2,12}){1,3})?\b( ${ACCOUNT}\b)?`
const NOT_LOCAL = phrase`^(?:me|it|us|them|him|her|one|look|meeting|call|team|people|desk|office|files?|e?mail|${ACCOUNT})$`
const NOT_DOMAIN = phrase`^(?:the|an?|my|work|home|school|noon|night|midnight|once|all|least|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve)$`
const LABEL_RE = phrase`\b(?:${LEAD} )?(?:my|the|our) (${LABEL_WORDS}) ${ACCOUNT}\b`

function qualified(
  text: string,
  start: number,
  end: number,
  fields: Omit<AccountQualifier, 'raw'>,
): QualifiedAsk {
  return {
    qualifier: { raw: text.slice(start, end).trim(), ...fields },
    stripped: oneLine(`${text.slice(0, start)} ${text.slice(end)}`)
      .replace(/ (?=[,.!?;](?: |$))/g, '')
      .replace(/^[,;] ?|[,;]$/g, ''),
  }
}

const labelled = (label: string | undefined) => (label ? { label: label.toLowerCase() } : {})

const LABEL_WORD_RE = phrase`\b${LABEL_WORDS}\b`

function writtenAddress(text: string): QualifiedAsk | undefined {
  for (const { 0: address, index } of text.matchAll(EMAIL_RE)) {
    const lead = EMAIL_PHRASE_RE.exec(text.slice(Math.max(0, index - PHRASE_CHARS), index))?.[0]
    if (!lead) continue
    const fields = { email: address.toLowerCase(), ...labelled(LABEL_WORD_RE.exec(lead)?.[0]) }
    return qualified(text, index - lead.length, index + address.length, fields)
  }
  return undefined
}

function spokenAddress(text: string): QualifiedAsk | undefined {
  const match = SPOKEN_RE.exec(text)
  if (!match) return undefined
  const [said, label, otherLabel, local = '', domain = '', ending] = match.map((group) =>
    group?.toLowerCase(),
  )
  if (NOT_LOCAL.test(local) || NOT_DOMAIN.test(domain)) return undefined
  // Without "dot com", only a word for an account tells "my sam at acme account" from "my friend at Google".
  if (!ending && !ACCOUNT.test(said!) && !/ in as /.test(said!)) return undefined
  const address = ending
    ? { email: `${local}@${domain}${ending.replaceAll(' dot ', '.')}` }
    : { local, domainHint: domain }
  return qualified(text, match.index, match.index + match[0].length, {
    ...address,
    ...labelled(label ?? otherLabel),
  })
}

function labelPhrase(text: string): QualifiedAsk | undefined {
  const match = LABEL_RE.exec(text)
  return match ? qualified(text, match.index, match.index + match[0].length, labelled(match[1])) : undefined
}

/** Reads which of the user's accounts an ask names: by a written address, a spoken one or a label. */
export function parseAccountQualifier(text: string): QualifiedAsk | null {
  return writtenAddress(text) ?? spokenAddress(text) ?? labelPhrase(text) ?? null
}
