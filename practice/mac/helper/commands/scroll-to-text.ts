import { type Command, numbersOf, Refusal } from '../../../../src/helper/program/commands/command.ts'
import type { InputReply } from '../../../../src/shared/desktop/helper/commands.ts'
import { ACTIONS } from '../back/elements.ts'
import type { MacForHelper } from '../deps.ts'
import { callOn } from '../nodes.ts'
import { isRow } from '../rows.ts'
import { isOnScreen, type Sight } from '../sight.ts'

/** The command that brings a text of an app into view. */
export const createScrollToText =
  ({ devtools }: Pick<MacForHelper, 'devtools'>, sight: Sight): Command<InputReply & { exact: boolean }> =>
  async ({ args }) => {
    const [pid] = numbersOf(args.slice(0, 1))
    const text = args.at(-1)?.trim().toLowerCase()
    if (args.length < 2 || !text) throw new Refusal('usage')
    const elements = (await sight.read())
      .filter((window) => isOnScreen(window) && window.app.pid === pid)
      .flatMap((window) => window.elements.filter(isRow))
    const named = (test: (name: string) => boolean) =>
      elements.find(({ name }) => test(name.trim().toLowerCase()))
    const exact = named((name) => name === text)
    const element = exact ?? named((name) => name.includes(text))
    if (!element) throw new Refusal('text-not-found')
    await callOn(devtools, element, ACTIONS['scroll-to-visible'])
    return { ok: true, method: 'ax-scroll-to-visible', changed: !element.visible, exact: exact !== undefined }
  }
