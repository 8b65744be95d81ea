const SHELL_LANGS = new Set('sh bash zsh shell terminal console cmd powershell ps1'.split(' '))

/** A word of a shell line that is a path, an address or a file name. */
export const PATH_LIKE_RE = /^(?:~\/|\/|\.{1,2}\/|https?:\/\/)|\.[a-z\d]{1,6}$/i
export const ENV_ASSIGN_RE = /^[A-Z_][A-Z\d_]*=/
/** After one of these, the next word is still the program. */
export const WRAPPER_BINS: ReadonlySet<string> = new Set('sudo env nohup time npx uvx caffeinate'.split(' '))

/** Whether a code block with this language tag holds commands for a terminal. */
export const isShellLanguage = (lang: string | null | undefined): boolean =>
  SHELL_LANGS.has(lang?.trim().toLowerCase() ?? '')

/** Removes the "$" that stands for the terminal's prompt. A shell would take it for a command. */
export const withoutPrompts = (commands: string): string => commands.replace(/^[ \t]*\$ [ \t]*(?=\S)/gm, '')
