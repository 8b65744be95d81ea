/**
 * Words the notes that tell the planner why a window's text is missing or incomplete, and whether
 * a picture makes up for it. `noReadNote` serves the case without a picture and takes its ending
 * from `MISSES`. The other two notes name a picture's id, so that the planner can cite it.
 */
const PICTURE_NEXT_TURN = 'goes with your next turn'
const STRUCTURED_SOURCE = 'or read the content from a structured source (a connector, docs_fetch of its URL).'

export type PictureMiss = 'capture_off' | 'screen_recording' | 'sensitive' | 'capture_failed'

/**
 * Each text follows the closing bracket in `noReadNote` directly, so it has to bring its own
 * leading comma or full stop.
 */
const MISSES: Record<PictureMiss, string> = {
  screen_recording:
    ', and Jarn cannot take its picture: Screen Recording is not allowed for Jarn. Tell the user that one switch fixes it (System Settings > Privacy & Security > Screen Recording; the card on screen opens it), then ask again.',
  capture_off: `, and screen capture is turned off in Jarn's Privacy settings, so no picture was taken. Tell the user, ${STRUCTURED_SOURCE}`,
  sensitive: '. It is a password manager, a sign-in page or a private window, which Jarn never pictures.',
  capture_failed: `, and taking its picture failed. Look again once, ${STRUCTURED_SOURCE}`,
}

export const noReadNote = (blank: string, miss: PictureMiss): string =>
  `No text could be read from this window (${blank})${MISSES[miss]}`

export const pictureOnlyNote = (id: string, blank: string): string =>
  `(no text could be read from this window (${blank}): picture ${id} of it, as it is now, ${PICTURE_NEXT_TURN}. Read what it shows from it and cite ${id}.)`

/**
 * The first reason that applies wins: with `cut` = ['length'] and a `need`, the note says "was cut
 * (length)" and leaves the need out.
 */
function pictureReason(cut: readonly string[], need?: string, blank?: string | null): string {
  if (cut.length > 0) return `was cut (${cut.join(', ')})`
  if (blank) return `holds no page text, only controls (${blank})`
  return need ? `does not show "${need}"` : 'may omit visual/canvas or icon content'
}

export const pictureNote = (
  id: string,
  cut: readonly string[] = [],
  need?: string,
  blank?: string | null,
): string =>
  `(the text read above ${pictureReason(cut, need, blank)}: picture ${id} of this window, as it is now, ${PICTURE_NEXT_TURN}. Read the values from it and cite ${id}.)`
