/*
 * Works out the text that may be typed ahead for a step. The app in front decides the kind: a
 * browser without a ring can get an address, a terminal a command, other apps nothing. Text over
 * the limit is dropped whole, because a shortened address or command would mean something else.
 */
import { ADDRESS_REST } from '../../../../shared/util/address-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { isTerminalApp } from '../../../../shared/workspaces/terminals.ts'
import type { CoachStep } from './step.ts'

const COACH_PRETYPE_MAX_CHARS = 300
const PRETYPE_URL_RE = new RegExp(String.raw`\bhttps?://${ADDRESS_REST}`, 'i')
const PRETYPE_BROWSER_RE =
  /\b(?:safari|chrome|chromium|firefox|arc|brave|edge|opera|vivaldi|orion|browser)\b/i
const DETAIL_COMMAND_RE = /^(?:type|run|enter) *[:：] *(.+)$/i

export interface CoachPreTypeCandidate {
  kind: 'url' | 'command'
  text: string
}

export const isBrowserName = (app: string): boolean => PRETYPE_BROWSER_RE.test(app)

function preTypeUrl(text = ''): string {
  const url = URL.parse(trimEndChars(PRETYPE_URL_RE.exec(text)?.[0] ?? '', '.,;:!?…'))
  return url && !url.username && !url.password && url.href.length <= COACH_PRETYPE_MAX_CHARS ? url.href : ''
}

/** A line break or any other control character could make the terminal run the command. */
function preTypeCommand({ typeText = '', detail = '' }: CoachStep): string {
  // Explicit text wins, then what follows "Type:" or the like in the detail, then the first phrase
  // in backticks.
  const given =
    typeText.trim() || DETAIL_COMMAND_RE.exec(detail)?.[1] || /`([^`\n]{2,})`/.exec(detail)?.[1] || ''
  // Removes line breaks written out as a backslash and a letter at the end. One left in the middle
  // makes the next check drop the command.
  const command = given.replace(/(?:\\[rn]){1,8}$/, '').trim()
  return command.length > COACH_PRETYPE_MAX_CHARS || /[\p{Cc}\p{Zl}\p{Zp}]|\\[rn]/u.test(command)
    ? ''
    : command
}

/** The address or command that Jarn may type for the learner. It is never submitted. */
export function coachPreTypeCandidate(
  step: CoachStep,
  { frontmostApp, hasRing }: { frontmostApp: string; hasRing: boolean },
): CoachPreTypeCandidate | null {
  const app = frontmostApp.trim().replace(/\.app$/i, '')
  if (isBrowserName(app) && !hasRing) {
    // The first source with a usable address wins. navigateUrl takes part only when the step is a
    // navigation.
    const sources = [step.action === 'navigate' ? step.navigateUrl : '', step.say, step.detail]
    const url = sources.map(preTypeUrl).find(Boolean)
    return url ? { kind: 'url', text: url } : null
  }
  const command = isTerminalApp(app) && step.action === 'type' && preTypeCommand(step)
  return command ? { kind: 'command', text: command } : null
}
