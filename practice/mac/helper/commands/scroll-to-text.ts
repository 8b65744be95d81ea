/*
 * Finds a text among the elements of one app's on-screen windows and asks the app, through
 * accessibility, to scroll it into view. Each row element is first given the label, tag and
 * document that the text search works with. The reply is built from the reading made before the
 * scroll, and the screen isn't read again.
 */
import { type Command, Refusal } from '../../../../src/helper/program/commands/command.ts'
import { findText, wantedTextOf } from '../../../../src/helper/program/find-text.ts'
import type { InputReply } from '../../../../src/shared/desktop/helper/commands.ts'
import { ACTIONS } from '../back/elements.ts'
import type { MacForHelper } from '../deps.ts'
import { callOn } from '../nodes.ts'
import { documentOf, isRow, kindOf } from '../rows.ts'
import { isOnScreen, type Sight } from '../sight.ts'

/** The command that brings a text of an app into view. */
export const createScrollToText =
  ({ devtools }: Pick<MacForHelper, 'devtools'>, sight: Sight): Command<InputReply & { exact: boolean }> =>
  async ({ args }) => {
    const wanted = wantedTextOf(args)
    const elements = (await sight.read())
      .filter((window) => isOnScreen(window) && window.app.pid === wanted.pid)
      .flatMap((window) =>
        window.elements.filter(isRow).map((element) => ({
          ...element,
          label: element.name,
          tag: kindOf(element).tag,
          document: documentOf(element, window),
        })),
      )
    // No match leaves found undefined, so the next line refuses before anything is scrolled.
    const { found, exact = false } = findText(elements, wanted) ?? {}
    if (!found) throw new Refusal('text-not-found')
    await callOn(devtools, found, ACTIONS['scroll-to-visible'])
    return { ok: true, method: 'ax-scroll-to-visible', changed: !found.visible, exact }
  }
