/*
 * Answers "pbstate" with the clipboard's change count and, when the options ask, its formats and
 * whether the focused field holds a given text.
 */
import type { HelperInputs, HelperReplies } from '../../../shared/desktop/helper/commands.ts'
import type { Back, Clipboard } from '../back.ts'
import { type Commands, readOptions, requestOf } from './command.ts'

export function createClipboardCommands(
  clipboard: Clipboard,
  { elements, isTrusted }: Pick<Back, 'elements' | 'isTrusted'>,
): Commands {
  /** How often the focused field holds the text, which verifies a paste. */
  async function lookInField(text = ''): Promise<Pick<HelperReplies['pbstate'], 'field' | 'occurrences'>> {
    // A missing permission or a failed reading ends as "unreadable", so the change count is still
    // answered.
    const element = isTrusted() ? await elements?.focused().catch(() => undefined) : undefined
    // Splitting by an empty text would count characters, so it is turned away here.
    if (!text || !element?.editable || element.secure) return { field: 'unreadable' }
    const plain = (from: string) => from.replace(/\r\n?/g, '\n')
    // Splitting gives one piece more than there are matches: "a-b-c" by "-" makes three pieces, so
    // 2.
    const occurrences = plain(element.value ?? '').split(plain(text)).length - 1
    return { field: occurrences > 0 ? 'contains' : 'absent', occurrences }
  }

  return {
    async pbstate({ args, input }) {
      const { options } = readOptions(args)
      const types = options.types ? await clipboard.types() : []
      return {
        ok: true,
        changeCount: await clipboard.changeCount(),
        ...(options.types ? { types, items: Math.min(types.length, 1) } : {}),
        ...(options.field ? await lookInField(requestOf<HelperInputs['pbstate']>(input)?.text) : {}),
      }
    },
  }
}
