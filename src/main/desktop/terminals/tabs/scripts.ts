// AppleScript for Terminal and iTerm2. A tty or a text is always an argument and never part of the source.

export type TtyHost = 'terminal' | 'iterm'
export type Script = readonly string[]

export const FIELD_SEPARATOR = '|~|'

/**
 * Begins two loops that set `w` and `t` to each window and tab. `set` stores a window by its id. A loop over "windows"
 * would refer to it by its place, so that after one is raised, the next line would act on another.
 */
const FOR_EACH_TAB: Script = [
  'repeat with wi from 1 to count of windows',
  'set w to window wi',
  'set tabCount to 0',
  // A window without tabs, such as the settings, raises an error.
  'try',
  'set tabCount to count of tabs of w',
  'end try',
  'repeat with ti from 1 to tabCount',
  'set t to tab ti of w',
]

/** Runs `body` with `w` and `t` (and `s` in iTerm2) set to the tab whose tty is the first argument. */
function inTab(host: TtyHost, body: Script, whenMissing = 'return "missing"'): Script {
  const isIterm = host === 'iterm'
  return [
    'on run argv',
    // Without this test, "tell" would launch the application.
    `if application "${isIterm ? 'iTerm2' : 'Terminal'}" is running then`,
    `tell application "${isIterm ? 'iTerm2' : 'Terminal'}"`,
    ...FOR_EACH_TAB,
    ...(isIterm
      ? [
          'repeat with si from 1 to count of sessions of t',
          'set s to session si of t',
          'if tty of s is item 1 of argv then',
          ...body,
          'end if',
          'end repeat',
        ]
      : ['if tty of t is item 1 of argv then', ...body, 'end if']),
    'end repeat',
    'end repeat',
    'end tell',
    'end if',
    whenMissing,
    'end run',
  ]
}

function scriptsFor(
  host: TtyHost,
  steps: { read: Script; write: string; raise: Script; refuseBusy: Script },
) {
  const { read, write, raise, refuseBusy } = steps
  return {
    text: inTab(host, read, 'error "no such tab"'),
    type: inTab(host, [write, 'return "OK"']),
    raise: inTab(host, [...raise, 'return "OK"']),
    run: inTab(host, [...refuseBusy, ...raise, write, 'return "ok"']),
    runInBackground: inTab(host, [...refuseBusy, write, 'return "ok"']),
  }
}

export const TAB_SCRIPTS = {
  terminal: scriptsFor('terminal', {
    // The whole history can have many megabytes.
    read: [
      'set recent to history of t',
      'if length of recent > 200000 then set recent to text -200000 thru -1 of recent',
      'return recent',
    ],
    write: 'do script (item 2 of argv) in t',
    raise: ['set selected of t to true', 'set index of w to 1', 'activate'],
    refuseBusy: ['if busy of t then return "busy"'],
  }),
  iterm: scriptsFor('iterm', {
    read: ['return text of s'],
    write: 'tell s to write text (item 2 of argv)',
    raise: ['select w', 'select t', 'select s', 'activate'],
    refuseBusy: ['if is processing of s then return "busy"'],
  }),
}

/** Closes Terminal's window of the tab whose tty is the first argument, unless a program runs there or it has other tabs. */
export const CLOSE_WINDOW_SCRIPT: Script = inTab('terminal', [
  'if busy of t or (count of tabs of w) is not 1 then return "in use"',
  'close w saving no',
  'return "closed"',
])

export const SELECTED_TTY_SCRIPTS: Record<TtyHost, Script> = {
  terminal: [
    'if application "Terminal" is running then',
    'tell application "Terminal" to return tty of selected tab of front window',
    'end if',
  ],
  iterm: [
    'if application "iTerm2" is running then',
    'tell application "iTerm2" to return tty of current session of current window',
    'end if',
  ],
}

export const ITERM_RUNNING_SCRIPT: Script = ['return application "iTerm2" is running']

/** Prints the tty and the window id of each of Terminal's tabs whose tty is an argument. */
export const WINDOW_IDS_SCRIPT: Script = [
  'on run argv',
  'set out to ""',
  'tell application "Terminal"',
  ...FOR_EACH_TAB,
  `if argv contains (tty of t) then set out to out & (tty of t) & "${FIELD_SEPARATOR}" & (id of w) & linefeed`,
  'end repeat',
  'end repeat',
  'end tell',
  'return out',
  'end run',
]

const SESSION_FIELDS = [
  '(wi as text)',
  'ti',
  'si',
  '(tty of s)',
  '((id of s) is (id of current session of w))',
  '(count of tabs of w)',
  '(count of sessions of t)',
  '(name of s)',
]

/** Prints one line for each session, as `parseItermSessionList` reads it. */
export const ITERM_SESSIONS_SCRIPT: Script = [
  'set out to ""',
  'tell application "iTerm2"',
  'repeat with wi from 1 to count of windows',
  'set w to window wi',
  'repeat with ti from 1 to count of tabs of w',
  'set t to tab ti of w',
  'repeat with si from 1 to count of sessions of t',
  'set s to session si of t',
  `set out to out & ${SESSION_FIELDS.join(` & "${FIELD_SEPARATOR}" & `)} & linefeed`,
  'end repeat',
  'end repeat',
  'end repeat',
  'end tell',
  'return out',
]

const TAB_FIELDS = ['(name of w)', 'ti', '(tty of t)', 'wi', '(selected of t)', '(count of tabs of w)']

/** Prints one line for each of Terminal's tabs, as `parseTerminalTabList` reads it. */
export const TERMINAL_TABS_SCRIPT: Script = [
  'set out to ""',
  'if application "Terminal" is running then',
  'tell application "Terminal"',
  'repeat with wi from 1 to count of windows',
  // A window without tabs, such as the settings, raises an error.
  'try',
  'set w to window wi',
  'repeat with ti from 1 to count of tabs of w',
  'set t to tab ti of w',
  `set out to out & ${TAB_FIELDS.join(` & "${FIELD_SEPARATOR}" & `)} & linefeed`,
  'end repeat',
  'end try',
  'end repeat',
  'end tell',
  'end if',
  'return out',
]

/** Runs its argument in a new window of Terminal, and prints the tab's tty. */
export const NEW_TAB_SCRIPT: Script = [
  'on run argv',
  'tell application "Terminal"',
  'set t to do script (item 1 of argv)',
  'activate',
  'return tty of t',
  'end tell',
  'end run',
]
