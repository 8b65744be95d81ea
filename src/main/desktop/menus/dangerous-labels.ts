import { visibleLabel } from '../../../shared/desktop/visible-label.ts'
import { clearsViewOnly } from '../apps/clears-view.ts'
import { foreignEffect } from './label-words.ts'

/** These count at any position. Undoing one of them is harmless, and so is "Don't send". */
const ANYWHERE_RE =
  /(?<!\b(?:undo|don['’]t|do not) )\b(?:delete|destroy|discard|don['’]t save|without saving|erase|wipe|purge|shred|uninstall|deactivate|revoke|unsubscribe|move (?:.+ )?to (?:the )?(?:recycle )?(?:trash|bin)|empty (?:the )?(?:recycle )?(?:trash|bin)|revert to (?:saved|last)|force push|pay|buy|purchase|order now|book now|(?:place|confirm|complete) (?:an? |the |my |your )?(?:order|payment|booking|reservation|bid)|publish|tweet|submit|resend|send(?! (?:to back|backwards?|behind)\b))\b/i
/** Harmless labels have these words too, so they count only at the start. */
const FIRST_RE =
  /^(?:clear|remove|reset|factory reset|revert (?:all )?changes|re(?:post|tweet)|post(?: (?:now|to|reply|comment|message|update)\b.*)?$|subscribe|donate|transfer|cancel (?:my |the |your )?(?:order|booking|subscription|membership|plan)|close (?:my |your )?account)\b/i
/** Changes of a document's or a window's appearance are easy to undo. */
const APPEARANCE_RE =
  /^(?:clear|remove|reset) (?:all )?(?:the )?(?:text )?(?:formatting|styles?|(?:hyper)?links?|highlights?|highlighting|zoom|(?:window )?layout|window (?:size|position))\b/i

/** Whether a command of this name deletes, pays, sends, publishes or is otherwise irreversible. */
export function labelIsDangerous(text: string): boolean {
  const label = visibleLabel(text)
  if (ANYWHERE_RE.test(label)) return true
  if (FIRST_RE.test(label)) return !APPEARANCE_RE.test(label) && !clearsViewOnly(label)
  return foreignEffect(label) !== undefined
}
