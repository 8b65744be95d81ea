/*
 * Finds the user's name and personal details in remembered statements by matching the sentences
 * themselves, and turns them into lines for the front of a memory block. Name rows are first
 * narrowed to those that are current and belong to this device, then a name the user gave is
 * preferred to the sign-in one. Details go through the same current and device check, but must
 * also come from an explicit statement.
 */
import { isCurrent, isStatement, type MemoryItem } from '../../../../shared/memory/item.ts'
import { looksSecret } from '../../../../shared/memory/looks-secret.ts'
import { isForeignMachineFact } from '../../../../shared/memory/machine-local.ts'
import { CALLED } from '../../../../shared/memory/same-claim.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

export const TYPED_NAME_CLAIM = 'user-name:typed'
export const SIGN_IN_NAME_CLAIM = 'user-name:sign-in'
export const LEGACY_NAME_CLAIM = 'user-name'
/** Fixed, so that forgetting it on one machine keeps every other from filling it in again. */
export const SIGN_IN_NAME_ID = 'user-name-sign-in'

const OWNER = phrase`^(?:my|your|the user's)`
/**
 * Takes 1 to 80 characters and leaves off one closing mark: "my name is Ada." gives "Ada". A
 * sentence that goes on with "not" does not match.
 */
const NAME_RE = phrase`^(?:${OWNER} (?:sign-in )?name is|${CALLED}) (?!not )(.{1,80}?)[.!]?$`
const DETAIL_RE = phrase`${OWNER} ((?:(?:work|home|personal|mobile|cell|mailing|shipping|billing) )?
  (?:e-?mail(?: address)?|(?:[a-z]+ ){0,2}number|phone|address|birthday|date of birth|company|job title|website|zip code))
  \s+is (?!not )(.+?)\.?$`
/**
 * Tested against the label alone, so "passport number" is left out whatever its value looks like.
 */
const SENSITIVE_LABEL_RE = /\b(?:card|social|security|passport|account|routing|pin|licen[cs]e|tax|id)\b/

/** The name that the item states as the user's. */
export const nameIn = (item: MemoryItem): string | undefined =>
  isStatement(item) ? NAME_RE.exec(item.text)?.[1] : undefined

const holdsHere = (item: MemoryItem, deviceId: string) =>
  isCurrent(item) && !isForeignMachineFact(item, deviceId)

/**
 * Rows with the legacy claim do not count as a current name, although `nameIn` still reads them.
 */
export const currentNameRows = (items: readonly MemoryItem[], deviceId: string): MemoryItem[] =>
  items.filter((item) => nameIn(item) && item.claimKey !== LEGACY_NAME_CLAIM && holdsHere(item, deviceId))

/** `told` is false for the name of the sign-in account. */
export function knownUserNameInfo(
  items: readonly MemoryItem[],
  deviceId: string,
): { name: string; told: boolean } | null {
  const rows = currentNameRows(items, deviceId).sort((a, b) => b.createdAt - a.createdAt)
  // The newest row that is not from the sign-in wins, even when the sign-in row was created later.
  const told = rows.find(({ claimKey }) => claimKey !== SIGN_IN_NAME_CLAIM)
  const row = told ?? rows[0]
  return row ? { name: nameIn(row)!, told: told !== undefined } : null
}

/** The newest of each kind of detail that the user gave about themselves. */
export function knownUserDetails(
  items: readonly MemoryItem[],
  deviceId: string,
): { label: string; value: string }[] {
  const details = new Map<string, { label: string; value: string; at: number }>()
  for (const item of items) {
    const match = item.source === 'explicit' && isStatement(item) && DETAIL_RE.exec(item.text)
    if (!match || !holdsHere(item, deviceId)) continue
    const label = match[1]!.toLowerCase().replace('e-mail', 'email')
    const value = match[2]!.trim()
    // "E-mail address" becomes the label "email address" and the kind "email", so it competes with
    // a plain "email" for one place.
    const kind = label.replace(/ (?:address|number)$/, '')
    // On equal creation times the later item in the list wins.
    const isNewest = item.createdAt >= (details.get(kind)?.at ?? 0)
    if (isNewest && !SENSITIVE_LABEL_RE.test(label) && !looksSecret(value))
      details.set(kind, { label, value, at: item.createdAt })
  }
  return [...details.values()].map(({ label, value }) => ({ label, value }))
}

/** The lines about the user's name and own details that go in front of a memory block. */
export function nameFactLines(items: readonly MemoryItem[], deviceId: string): string[] {
  const known = knownUserNameInfo(items, deviceId)
  const own = knownUserDetails(items, deviceId).map(({ label, value }) => `${label} ${value}`)
  const lines: string[] = []
  if (known?.told) {
    lines.push(`fact: The user's name is ${known.name}.`)
    // Only a name the user gave joins the details for forms; a sign-in name gets its own hedged
    // line.
    own.unshift(`name ${known.name}`)
  } else if (known)
    lines.push(`fact: The user's sign-in name is ${known.name}; it may not be what they go by.`)
  if (own.length > 0)
    lines.push(
      `fact: The user's own details, as they gave them to Jarn: ${own.join('; ')}. A form that asks for the user's own details gets these and no other values; ask them for any detail it needs that is not listed.`,
    )
  return lines
}
