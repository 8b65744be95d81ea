/**
 * AppleScripts that close apps. Names are always run arguments, never script text. System Events calls some processes
 * otherwise than their apps, so it finds them by their ids, which are empty when unknown.
 */

/** Takes the app, "window" or "quit", "keep" for an app that must stay running, and the process id. Prints one word. */
export const MAC_CLOSE_SCRIPT = `on run argv
  set {appName, closeMode, keepRunning, processId} to argv
  if application appName is not running then return "not-running"
  if closeMode is "quit" and keepRunning is "go" then
    ignoring application responses
      tell application appName to quit
    end ignoring
    repeat 30 times
      delay 0.1
      if application appName is not running then return "quit"
    end repeat
    return "needs-you"
  end if
  if processId is "" then tell application "System Events" to set processId to unix id of process appName
  set processId to processId as integer
  tell application "System Events" to tell (first process whose unix id is processId)
    if (count of windows) is 0 then return "no-window"
    repeat
      set windowCount to count of windows
      click (first button of window 1 whose subrole is "AXCloseButton")
      delay 0.4
      if (count of windows) is not less than windowCount then return "needs-you"
      if closeMode is "window" or windowCount is 1 then return "closed"
    end repeat
  end tell
end run`

/** Takes the app, "save", "discard", "cancel", or "look", which only tells whether there is a prompt, and the process id. */
export const MAC_SAVE_PROMPT_SCRIPT = `on run argv
  set {appName, choice, processId} to argv
  set titles to {"Cancel"}
  if choice is "save" then set titles to {"Save", "Save…"}
  if choice is "discard" then set titles to {"Don’t Save", "Don't Save", "Delete"}
  if processId is "" then tell application "System Events" to set processId to unix id of process appName
  set processId to processId as integer
  tell application "System Events" to tell (first process whose unix id is processId)
    if not (exists sheet 1 of window 1) then return "no-prompt"
    set prompt to sheet 1 of window 1
    if exists splitter group 1 of prompt then set prompt to splitter group 1 of prompt
    if not ((exists button "Save" of prompt) or (exists button "Save…" of prompt)) then return "no-prompt"
    if choice is "look" then return "prompt"
    set windowCount to count of windows
    repeat with buttonTitle in titles
      if exists button (buttonTitle as text) of prompt then
        click button (buttonTitle as text) of prompt
        delay 0.5
        if not (exists) then return "pressed-closed"
        if (count of windows) < windowCount then return "pressed-closed"
        return "pressed"
      end if
    end repeat
  end tell
  return "no-button"
end run`

export const MAC_ACTIVATE_RUNNING_SCRIPT = `on run argv
  set appName to item 1 of argv
  if application appName is running then tell application appName to activate
end run`
