import { textOr } from '../../../../shared/util/json.ts'
import type { Helper } from '../../../desktop/helper/install.ts'

export interface DocumentText {
  text: string
  truncated: boolean
}

/** Reads the whole document of a window on macOS, with what is scrolled out of sight. Null when the app gives none. */
export async function documentText(
  { getMacDaemonStack }: Pick<Helper, 'getMacDaemonStack'>,
  { pid, windowId }: { pid?: number; windowId?: number },
  signal?: AbortSignal,
): Promise<DocumentText | null> {
  const reply = pid ? await getMacDaemonStack().backend.ax.textMarkers({ pid, windowId }, signal) : null
  if (!reply?.ok) return null
  const text = textOr(reply.result.text, '')
    .replace(/\uFFFC+/g, '[icon]')
    .trim()
  return text ? { text, truncated: reply.result.truncated === true } : null
}
