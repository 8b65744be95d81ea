/*
 * Tells which of a task's known apps and sites a narrated line is about. The line is first turned
 * into hints, from a phrase such as "Opening Word" and from a table of known names, and each hint
 * is compared with the targets. If no hint fits, the line is searched for the name of a target
 * app.
 */
import type { ToolHint } from '../../../../shared/island/records.ts'

const APP_NAME_MAX = 28
const APP_LEAD_RE =
  /\b(?:Opening|Open|Switching to|Switched to|Launching|Back in|Back to|Clicking in|Typing in|In)\s+([A-Z][\w.-]*(?:\s+[A-Z][\w.-]*){0,2})/

const APP_NAME_ALIASES: ReadonlyMap<string, string> = new Map([
  ['chrome', 'Google Chrome'],
  ['edge', 'Microsoft Edge'],
  ['vs code', 'Visual Studio Code'],
  ['vscode', 'Visual Studio Code'],
  ['word', 'Microsoft Word'],
  ['excel', 'Microsoft Excel'],
  ['outlook', 'Microsoft Outlook'],
  ['settings', 'System Settings'],
])

const KNOWN_TOOL_MENTIONS: readonly (readonly [RegExp, ToolHint])[] = [
  [/\bgmail\b/i, { kind: 'site', host: 'mail.google.com' }],
  [/\bgoogle docs?\b/i, { kind: 'site', host: 'docs.google.com' }],
  [/\bgoogle calendar\b/i, { kind: 'site', host: 'calendar.google.com' }],
  [/\bgithub\b/i, { kind: 'site', host: 'github.com' }],
  [/\byoutube\b/i, { kind: 'site', host: 'youtube.com' }],
  [/\bvs ?code\b/i, { kind: 'app', name: 'Visual Studio Code' }],
]

const normTool = (hint: ToolHint) =>
  (hint.kind === 'app' ? hint.name : hint.host)
    .trim()
    .toLowerCase()
    .replace(/^www\.|\.(?:app|exe)$/g, '')

export function sameToolHint(one: ToolHint, other: ToolHint): boolean {
  // The shorter name comes first, so the result does not depend on the order of the arguments. A
  // blank name matches nothing.
  const [shorter = '', longer = ''] = [normTool(one), normTool(other)].sort((a, b) => a.length - b.length)
  if (one.kind !== other.kind || !shorter) return false
  if (shorter === longer) return true
  // "google.com" fits "mail.google.com", and "word" fits "microsoft word". The dot and the split
  // keep a mere part of a word from matching.
  return one.kind === 'site' ? longer.endsWith(`.${shorter}`) : longer.split(/[^a-z\d.]+/).includes(shorter)
}

function appHintsInLine(line: string): ToolHint[] {
  const hints = KNOWN_TOOL_MENTIONS.filter(([pattern]) => pattern.test(line)).map(([, hint]) => hint)
  // The pattern lets dots into a name, so "Opening Notes." yields "Notes." until the full stop is
  // cut.
  const name = APP_LEAD_RE.exec(line)?.[1]?.replace(/\.+$/, '')
  if (!name || name.length > APP_NAME_MAX) return hints
  return [{ kind: 'app', name: APP_NAME_ALIASES.get(name.toLowerCase()) ?? name }, ...hints]
}

const spacedWords = (text: string) =>
  ` ${text
    .toLowerCase()
    .replace(/[^a-z\d]+/g, ' ')
    .trim()} `

/** The task's target that a narrated line is about. */
export function intentAppFor(line: string, targets: readonly ToolHint[]): ToolHint | null {
  for (const hint of appHintsInLine(line)) {
    const target = targets.find((known) => sameToolHint(known, hint))
    if (target) return target
  }
  // The spaces around both texts make this a search for whole words.
  const words = spacedWords(line)
  const isNamed = (name: string) => name.trim() !== '' && words.includes(name)
  return targets.find((target) => target.kind === 'app' && isNamed(spacedWords(normTool(target)))) ?? null
}
