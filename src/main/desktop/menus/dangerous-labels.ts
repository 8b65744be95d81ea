import { oneLine } from '../../../shared/util/one-line.ts'
import { clearsViewOnly } from '../apps/clears-view.ts'

/** These mean the same wherever they stand. To undo one of them takes nothing away. */
const ANYWHERE_RE =
  /(?<!\bundo )\b(?:delete|destroy|discard|erase|wipe|purge|shred|uninstall|deactivate|revoke|unsubscribe|move (?:.+ )?to (?:the )?(?:recycle )?(?:trash|bin)|empty (?:the )?(?:recycle )?(?:trash|bin)|revert to (?:saved|last)|force push|pay|buy|purchase|place (?:an |the |my )?order|publish|tweet|submit|resend|send(?! (?:to back|backwards?|behind)\b))\b/i
/** These are names of things as well, but not where a label begins. */
const FIRST_RE =
  /^(?:clear|remove|reset|post(?: (?:now|to|reply|comment|message|update)\b.*)?$|subscribe|donate|transfer)\b/i
/** What a document or a window looks like is changed back as easily. */
const APPEARANCE_RE =
  /^(?:clear|remove|reset) (?:all )?(?:the )?(?:text )?(?:formatting|styles?|(?:hyper)?links?|highlights?|highlighting|zoom|(?:window )?layout|window (?:size|position))\b/i

/** Whether a command of this name deletes, pays, sends, publishes or does something else for good. */
export function labelIsDangerous(text: string): boolean {
  const label = oneLine(text)
  if (ANYWHERE_RE.test(label)) return true
  return FIRST_RE.test(label) && !APPEARANCE_RE.test(label) && !clearsViewOnly(label)
}
