/*
 * Reports the state of the clipboard and, on request, whether the focused field holds a given
 * text. The change count is in every reply, while the types and the look into the field each need
 * their option.
 */
import { type Commands, readOptions, requestOf } from '../../../../src/helper/program/commands/command.ts'
import type { HelperReplies } from '../../../../src/shared/desktop/helper/commands.ts'
import { focusedElement } from '../back/elements.ts'
import type { MacForHelper } from '../deps.ts'
import type { Sight } from '../sight.ts'

/** The macOS names of the clipboard's formats. */
const nativeTypes: Record<string, string> = {
  'text/plain': 'public.utf8-plain-text',
  'text/html': 'public.html',
  'text/rtf': 'public.rtf',
  'image/png': 'public.png',
  'text/uri-list': 'public.file-url',
}

/** The helper's commands for the clipboard and for verifying a paste. */
export function createPasteboardCommands(mac: MacForHelper, sight: Sight): Commands {
  /** How often the focused field holds the text. */
  async function lookInField(text: string): Promise<Pick<HelperReplies['pbstate'], 'field' | 'occurrences'>> {
    // Without trust, the screen isn't read at all. An empty text is refused an answer too, because
    // splitting by it would count characters instead of occurrences.
    const element = sight.isTrusted() ? focusedElement(await sight.read())?.element : undefined
    if (!text || !element?.editable || element.secure) return { field: 'unreadable' }
    const plain = (from: string) => from.replace(/\r\n?/g, '\n')
    // Both sides have their line breaks made equal first. Splitting "ab ab" by "ab" gives three
    // pieces, hence two occurrences.
    const occurrences = plain(element.value ?? '').split(plain(text)).length - 1
    return { field: occurrences > 0 ? 'contains' : 'absent', occurrences }
  }

  return {
    async pbstate({ args, input }) {
      const { options } = readOptions(args)
      const { changes, types } = await mac.screen.call('clipState')
      // A type without a macOS name here keeps its own. `items` is 1 if there is any type,
      // otherwise 0.
      return {
        ok: true,
        changeCount: changes,
        ...(options.types
          ? { types: types.map((type) => nativeTypes[type] ?? type), items: Math.min(types.length, 1) }
          : {}),
        ...(options.field ? await lookInField(requestOf<{ text: string }>(input).text) : {}),
      }
    },
  }
}
