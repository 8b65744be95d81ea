/*
 * Turns the replies to workspace calls into the sentences shown under the forms. A refusal carries
 * a short code, which is looked up in a map; an unknown code, or no reply at all, gets a general
 * line that asks to try again.
 */
import { countOf } from '../../../../shared/util/words.ts'
import { MAX_TABS, MAX_TERMINALS, type RecaptureResult } from '../../../../shared/workspaces/workspaces.ts'
import { ownLine } from '../../../shared/platform-wording.ts'

const GONE = 'That workspace is gone. Refresh the list.'

/**
 * The lookup is exact, so a key has to match the code in the reply letter for letter.
 */
const SAVE_ERRORS = new Map([
  ['no name', 'Give it a name.'],
  ['name taken', 'Another workspace already has that name.'],
  ['empty', 'Keep at least one app, tab or terminal.'],
  ['bad url', 'One of the tab links could not be saved.'],
  ['bad folder', 'One of the folders is not an absolute path.'],
  ['bad command', 'Pick a command from the list.'],
  ['too many tabs', `Up to ${MAX_TABS} tabs.`],
  ['too many terminals', `Up to ${MAX_TERMINALS} terminals.`],
  ['unknown app', 'That app is no longer in this workspace. Cancel and try again.'],
  ['unknown workspace', GONE],
])

/** The note after a refused save. */
export const saveErrorLine = (error = ''): string =>
  SAVE_ERRORS.get(error) ?? 'Could not save that change. Try again.'

const NO_WINDOWS = 'None of its apps have a window on screen. Open them first.'
const RECAPTURE_ERRORS = new Map([
  ['unavailable', 'Window positions are not available on this Mac.'],
  ['no windows', NO_WINDOWS],
  ['nothing on screen', NO_WINDOWS],
  ['no apps', 'This workspace has no apps to place.'],
  ['unknown workspace', GONE],
])

/** The note after the layout was captured, or was not. */
export function recaptureLine(reply?: RecaptureResult): string {
  // A call that failed without a reply comes here too. A non-empty line in the reply wins over the
  // map.
  if (!reply?.ok)
    return (
      reply?.line ||
      ownLine(RECAPTURE_ERRORS.get(reply?.error ?? '') ?? 'Could not read the layout. Try again.')
    )
  // Empty names are dropped first: ['', 'Mail'] gives 'Mail', and [''] counts as nothing missing.
  const missing = reply.missing.filter(Boolean).join(', ')
  const captured = `Captured ${countOf(reply.windows, 'window')} on ${countOf(reply.displays, 'display')}.`
  return missing ? `${captured} ${missing} not on screen, kept as saved.` : captured
}
