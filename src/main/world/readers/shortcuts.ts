import type { FolderReader } from '../../desktop/folder-reader.ts'
import { type FactDraft, firstOfEachId } from '../facts/fact.ts'
import { withoutSecrets } from '../history/addresses.ts'
import type { Host } from './app-folders.ts'
import { MINUTE_MS, type WorldReader } from './reader.ts'

const ENTRIES_MAX = 60
const SHORTCUT_MAX_BYTES = 64 * 1024
const SHORTCUT = /\.url$/i
const WINDOWS_PROGRAM = /\.(?:exe|cmd|bat|ps1)$/i
const REFUSED_SCHEME = /^(?:javascript|vbscript|data|file):/i

function parseUrlShortcutText(text: string): string | undefined {
  for (const line of text.split('\n')) {
    const value = /^URL\s*=\s*(.+)/i.exec(line.trim())?.[1] ?? ''
    if (REFUSED_SCHEME.test(value)) return undefined
    if (/^[a-z][a-z\d+.-]*:\/\/\S/i.test(value)) return value
  }
  return undefined
}

/** The internet shortcuts on the desktop and the programs in the user's own bin folder. */
export function shortcutsReader(os: Host, folders: FolderReader): WorldReader {
  const isWindows = os.name === 'win32'

  async function filesIn(...parts: string[]): Promise<{ name: string; path: string }[]> {
    const folder = os.path.join(os.homeFolder, ...parts)
    return (await folders.entries(folder))
      .slice(0, ENTRIES_MAX)
      .filter((entry) => entry.isFile())
      .map(({ name }) => ({ name, path: os.path.join(folder, name) }))
  }

  async function shortcuts(): Promise<FactDraft[]> {
    const files = [...(await filesIn('Desktop')), ...(isWindows ? await filesIn('OneDrive', 'Desktop') : [])]
    const drafts: FactDraft[] = []
    for (const { name, path } of files.filter((file) => SHORTCUT.test(file.name))) {
      const url = withoutSecrets(
        parseUrlShortcutText((await folders.text(path, SHORTCUT_MAX_BYTES)) ?? '') ?? '',
      )?.url
      const attrs = { name: name.replace(SHORTCUT, ''), url, shortcut: '.url', path, tier: 'semi_static' }
      if (url) drafts.push({ id: `link:${url}`, kind: 'link', attrs })
    }
    return drafts
  }

  async function programs(): Promise<FactDraft[]> {
    return (await filesIn('.local', 'bin'))
      .filter(({ name }) => !isWindows || WINDOWS_PROGRAM.test(name))
      .map(({ name: exe, path }) => {
        const name = exe.replace(WINDOWS_PROGRAM, '')
        return {
          id: `app:${name}`,
          kind: 'app',
          attrs: { name, exe, path, source: 'local-bin', tier: 'semi_static' },
        }
      })
  }

  return {
    source: 'shortcuts',
    ttlMs: 10 * MINUTE_MS,
    read: async () => firstOfEachId([...(await shortcuts()), ...(await programs())]),
  }
}
