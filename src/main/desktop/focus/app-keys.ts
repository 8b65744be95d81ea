/*
 * Sorts applications by name and bundle into a small set of keys, and on top of that decides
 * whether typed text would run as commands. mapToAppKey lowercases both strings and returns at the
 * first rule that matches. isTerminalTarget accepts its 'terminal' key or else consults the list
 * of further terminals.
 */
import { type AppLists, isListed } from '../apps/app-classes.ts'

/**
 * Entries are whole lowercase file names such as 'pwsh.exe', because the lookup is an exact match
 * against the lowercased bundle. A bare 'pwsh' or a full path would not match.
 */
const WIN_TERMINAL_EXES: ReadonlySet<string> = new Set(
  [
    'alacritty',
    'bash',
    'cmd',
    'conemu',
    'conemu64',
    'conhost',
    'hyper',
    'mintty',
    'openconsole',
    'powershell',
    'pwsh',
    'tabby',
    'warp',
    'wezterm-gui',
    'windowsterminal',
    'wt',
  ].map((name) => `${name}.exe`),
)

/** Terminals that have no application key of their own. */
const OTHER_TERMINALS: AppLists = {
  darwin: {
    ids: [
      'co.zeit.hyper',
      'com.github.wez.wezterm',
      'com.mitchellh.ghostty',
      'com.raphaelamorim.rio',
      'io.alacritty',
      'net.kovidgoyal.kitty',
      'org.alacritty',
      'org.tabby',
    ],
    prefixes: ['dev.warp.warp'],
    names: ['alacritty', 'ghostty', 'hyper', 'kitty', 'rio', 'tabby', 'warp', 'wezterm'],
  },
}

/** Returns the key of an application that Jarn treats specially, or an empty string. */
export function mapToAppKey(name: string, bundle: string): string {
  const [n, b] = [name.toLowerCase(), bundle.toLowerCase()]
  const either = (word: string) => b.includes(word) || n.includes(word)
  if (b.includes('com.apple.terminal') || n === 'terminal') return 'terminal'
  if (either('iterm')) return 'terminal'
  if (WIN_TERMINAL_EXES.has(b) || n === 'windows terminal') return 'terminal'
  if (either('claude')) return 'claude-desktop'
  if (b.includes('com.apple.dt.xcode') || n === 'xcode') return 'xcode'
  if (either('docker')) return 'docker'
  // 'code' must be the whole name, since a substring test would also claim a name like 'Barcode'.
  if (b.includes('com.microsoft.vscode') || n === 'code' || n.includes('visual studio code')) return 'vscode'
  if (b.includes('com.openai.chat') || n === 'chatgpt') return 'chatgpt'
  if (b.includes('com.figma') || n === 'figma' || n === 'figma beta') return 'figma'
  return b.includes('replit') || n === 'replit' ? 'replit' : ''
}

/** Whether what is typed into the application is run as commands. */
export const isTerminalTarget = (name: string, bundle: string): boolean =>
  mapToAppKey(name, bundle) === 'terminal' || isListed(name, bundle, OTHER_TERMINALS)
