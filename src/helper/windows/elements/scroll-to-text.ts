/*
 * Takes the process and the wanted text from the arguments, picks the first ordinary window of
 * that process that isn't minimized, and leaves the search and the scrolling to the source.
 */
import type { HelperReplies } from '../../../shared/desktop/helper/commands.ts'
import { type Command, Refusal } from '../../program/commands/command.ts'
import { wantedTextOf } from '../../program/find-text.ts'
import type { OpenWindows } from '../desktop/open-windows.ts'
import type { ElementSource } from './element.ts'

/** The command that scrolls a text of an app's front window into view, without the pointer. */
export const createScrollToTextCommand =
  (
    source: Pick<ElementSource, 'scrollToText'>,
    windows: Pick<OpenWindows, 'list'>,
  ): Command<HelperReplies['scrollto']> =>
  async ({ args }) => {
    const { pid, ...wanted } = wantedTextOf(args)
    // The method is optional; a source without it makes the command unknown, whatever windows are
    // open.
    if (!source.scrollToText) throw new Refusal('unknown-command')
    const window = windows.list().find((each) => each.pid === pid && each.ordinary && !each.minimized)
    if (!window) throw new Refusal('no-window')
    // The source adds `changed` and `exact`, and its refusals pass through.
    return { ok: true, method: 'ax-scroll-to-visible', ...(await source.scrollToText(window.id, wanted)) }
  }
