/** AppleScripts of the app operations. Names and commands are always run arguments, never script text. */

export const MAC_NEW_TERMINAL_SCRIPT = `on run argv
  tell application "Terminal"
    activate
    do script (item 1 of argv)
  end tell
end run`

export const MAC_QUIT_SCRIPT = `on run argv
  tell application (item 1 of argv) to quit
end run`
