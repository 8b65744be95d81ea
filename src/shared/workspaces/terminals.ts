/** How to restart a program that ran in a terminal. */
export interface TerminalRecipe {
  /** The line to type. */
  run: string
  /** What the user is told meanwhile. */
  say: string
  /** "confirm" leaves the line for the user to enter. */
  tier: 'auto' | 'confirm'
}

const starts = (run: string, name: string): TerminalRecipe => ({ run, say: `Starting ${name}`, tier: 'auto' })
const readies = (run: string): TerminalRecipe => ({ run, say: `Ready to run ${run}`, tier: 'confirm' })

/** Keyed by the program's name in the process list. Only these lines are ever typed into a terminal. */
const TERMINAL_RECIPES = new Map<string, TerminalRecipe>([
  ['claude', starts('claude', 'Claude Code')],
  ['codex', starts('codex', 'Codex')],
  ['gemini', starts('gemini', 'Gemini')],
  ['opencode', starts('opencode', 'OpenCode')],
  ...['npm', 'next', 'next-server', 'vite'].map((name) => [name, readies('npm run dev')] as const),
  ...['bun', 'pnpm', 'yarn'].map((name) => [name, readies(`${name} run dev`)] as const),
  ...['btop', 'emacs', 'htop', 'lazygit', 'nano', 'nvim', 'tig', 'top', 'vim'].map(
    (name) => [name, readies(name)] as const,
  ),
])

/** The programs that a saved terminal can start. */
export const TERMINAL_COMMANDS: readonly string[] = [...TERMINAL_RECIPES.keys()]

const keyOf = (command: string) => command.trim().toLowerCase()

export const terminalRecipe = (command: string): TerminalRecipe | undefined =>
  TERMINAL_RECIPES.get(keyOf(command))

/** Normalises a command for storage. Returns an empty string when it has no recipe. */
export const cleanTerminalCommand = (command: string): string =>
  TERMINAL_RECIPES.has(keyOf(command)) ? keyOf(command) : ''

const TERMINAL_APP_RE =
  /^(?:alacritty|ghostty|hyper|iterm ?2?|kitty|rio|tabby|terminal|warp|wezterm|windows terminal)$/i

export const isTerminalApp = (name: string): boolean => TERMINAL_APP_RE.test(name.trim())

/** The application that opens a terminal which was saved with this one's name. */
export const terminalAppOf = (name: string): string => (isTerminalApp(name) ? name.trim() : 'Terminal')

/** Whether a folder's path is absolute and safe between single quotes in a command line. */
export function safeAbsoluteDir(folder: string, platform: 'darwin' | 'win32' = 'darwin'): boolean {
  // PowerShell treats curly quotes as quotes.
  return platform === 'win32'
    ? /^[a-z]:[\\/][^'"‘’‚‛“”„\p{Cc}]*$/iu.test(folder)
    : /^\/[^'"\p{Cc}]*$/u.test(folder)
}
