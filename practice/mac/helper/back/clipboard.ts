/*
 * Answers clipboard questions by asking the practice screen at each call, so nothing is cached
 * here. Only darwin gets `write`; elsewhere the key is absent.
 */
import type { Back, Clipboard } from '../../../../src/helper/program/back.ts'
import type { MacForHelper } from '../deps.ts'

/** The macOS names of the clipboard's formats. */
const nativeTypes: Record<string, string> = {
  'text/plain': 'public.utf8-plain-text',
  'text/html': 'public.html',
  'text/rtf': 'public.rtf',
  'image/png': 'public.png',
  'text/uri-list': 'public.file-url',
}

export function createClipboardBack(
  { screen }: Pick<MacForHelper, 'screen'>,
  system: Back['system'],
): Clipboard {
  return {
    changeCount: async () => (await screen.call('clipState')).changes,
    // "image/png" becomes "public.png"; a type without an entry passes through unchanged.
    types: async () => (await screen.call('clipState')).types.map((type) => nativeTypes[type] ?? type),
    ...(system === 'darwin' && { write: (text: string) => screen.call('writeClipboard', { text }) }),
  }
}
