const CHROMIUM_NEW_WINDOW =
  /^(google chrome( canary| beta| dev)?|chromium|brave browser|microsoft edge|vivaldi|opera)$/
const SAFARI_NAMES = new Map([
  ['safari', 'Safari'],
  ['safari technology preview', 'Safari Technology Preview'],
])

/** Returns the macOS command that opens an address in a new window, or null for a browser without one. */
export function newWindowOpenCommand(appName: string, url: string): { file: string; args: string[] } | null {
  const app = appName.trim()
  const name = app.toLowerCase()
  if (!url) return null
  const openWith = (flag: string) => ({ file: '/usr/bin/open', args: ['-na', app, '--args', flag, url] })
  if (/^firefox( |$)/.test(name)) return openWith('-new-window')
  if (CHROMIUM_NEW_WINDOW.test(name)) return openWith('--new-window')
  const safari = SAFARI_NAMES.get(name)
  if (!safari) return null
  // The address is passed as an argument, so that it can't change the script.
  const script = `on run argv
tell application "${safari}"
activate
make new document with properties {URL:item 1 of argv}
end tell
end run`
  return { file: '/usr/bin/osascript', args: ['-e', script, url] }
}
