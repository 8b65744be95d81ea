/**
 * The Windows equivalents of macOS chords whose keys do something else there; null when there is none. All
 * other chords are pressed as they are, with Control for Command. Those without "cmd" may have been meant for
 * Windows, which depends on the caller.
 */
export const MAC_CHORDS_ON_WINDOWS: ReadonlyMap<string, string | null> = new Map([
  ['cmd+shift+z', 'ctrl+y'],
  ['cmd+space', 'win'],
  ['cmd+tab', 'alt+tab'],
  ['cmd+shift+tab', 'alt+shift+tab'],
  // Another window of the same application.
  ['cmd+grave', null],
  // Moving copied files takes two steps there.
  ['cmd+alt+v', null],
  // Pictures of the screen, hidden files, hiding and minimising: chords of the Windows key, or of no key.
  ['cmd+shift+3', null],
  ['cmd+shift+4', null],
  ['cmd+shift+5', null],
  ['cmd+shift+period', null],
  ['cmd+h', null],
  ['cmd+alt+h', null],
  ['cmd+m', null],
  ['cmd+ctrl+space', null],

  // Text.
  ['alt+backspace', 'ctrl+backspace'],
  ['alt+left', 'ctrl+left'],
  ['alt+right', 'ctrl+right'],
  ['alt+shift+left', 'ctrl+shift+left'],
  ['alt+shift+right', 'ctrl+shift+right'],
  ['cmd+left', 'home'],
  ['cmd+right', 'end'],
  ['cmd+shift+left', 'shift+home'],
  ['cmd+shift+right', 'shift+end'],
  ['cmd+up', 'ctrl+home'],
  ['cmd+down', 'ctrl+end'],
  ['cmd+shift+up', 'ctrl+shift+home'],
  ['cmd+shift+down', 'ctrl+shift+end'],
  ['cmd+backspace', null],

  // Browsers.
  ['cmd+y', 'ctrl+h'],
  ['cmd+alt+b', 'ctrl+shift+o'],
  ['cmd+shift+j', 'ctrl+j'],
  ['cmd+alt+n', null],
  ['cmd+alt+i', 'ctrl+shift+i'],
  ['cmd+bracketleft', 'alt+left'],
  ['cmd+bracketright', 'alt+right'],
  ['cmd+shift+bracketleft', 'ctrl+shift+tab'],
  ['cmd+shift+bracketright', 'ctrl+tab'],
  ['cmd+alt+left', 'ctrl+shift+tab'],
  ['cmd+alt+right', 'ctrl+tab'],
  ['cmd+ctrl+f', 'f11'],

  // Searching in all notes.
  ['cmd+alt+f', null],
])
