/*
 * Holds the wording of the permission sheet: what each permission is for, why a restart is needed,
 * and how page scripting is turned on in a browser. The functions pick or build plain strings from
 * an id, a reason or a state, and keep no state themselves.
 */
import type { RelaunchReason } from '../../../shared/ipc/permissions.ts'

/**
 * These lines take the place of the reason in the payload for the ids listed. Each string becomes
 * one line of a grant, so they carry no final full stop.
 */
const JIT_PERM_PURPOSE = new Map([
  [
    'mic',
    [
      'To hear you, I need your microphone',
      'I only listen while you hold the keys, or after “Click to talk”',
    ],
  ],
  [
    'screen',
    [
      'To see what is on your screen, I need Screen Recording',
      'Your screen history is kept on this Mac, and Jarn sends what an answer needs of it',
    ],
  ],
  [
    'ax',
    [
      "To click and type for you, I need Accessibility. It's the Mac setting for apps that can use the mouse and keyboard",
    ],
  ],
  ['input', ['So the talk keys work in every app, I need Input Monitoring']],
])

export const SCREEN_PRIVACY = {
  link: 'What happens to my screen?',
  note: "To answer you, Jarn sends screenshots to its AI provider, whose rules say how long they are kept there. Jarn's own servers never store them.",
}

/** Returns the lines that say what a permission is for. */
export function reachOf(why: string, id?: string): string[] {
  // Splits after a full stop that is followed by space, then drops the stop: “Reads the page.
  // Clicks links.” becomes “Reads the page” and “Clicks links”. A dot inside a word, as in
  // “example.com”, does not split.
  const sentences = why.split(/(?<=\.)\s+/).map((sentence) => sentence.trim().replace(/\.$/, ''))
  // Known ids win over the given text, which only serves the others. An empty text gives no lines
  // at all.
  return JIT_PERM_PURPOSE.get(id ?? '') ?? sentences.filter(Boolean)
}

/**
 * The Record type demands an entry for each reason, so a new one without copy fails the type
 * check.
 */
const RELAUNCH_COPY: Record<RelaunchReason, { title: string; reach: string; action: string }> = {
  screen: {
    title: 'Restart Jarn to see your screen',
    reach: 'macOS turns on Screen Recording for Jarn after a restart',
    action: 'Restart Jarn',
  },
  ax: {
    title: 'Reopen Jarn to let it click and type',
    reach: 'macOS only gives a new Accessibility grant to a freshly launched app',
    action: 'Quit & Reopen',
  },
  mic: {
    title: 'Reopen Jarn to use your mic',
    reach: 'macOS only gives a new microphone grant to a freshly launched app',
    action: 'Quit & Reopen',
  },
  helper: {
    title: 'Reopen Jarn to update it',
    reach: 'Its parts match again after a fresh launch',
    action: 'Quit & Reopen',
  },
}

export const relaunchCopy = (relaunchFor: RelaunchReason) => RELAUNCH_COPY[relaunchFor]

/** Says where the switch for page scripting is. */
export function pageScriptsHelp(app: string, language = navigator.language): string {
  // Covers regional forms such as en-GB. The quoted menu names are right only where the browser
  // shows its menus in English.
  if (language.startsWith('en'))
    return app === 'Safari'
      ? 'In Safari’s settings, under Developer, turn on “Allow JavaScript from Apple Events”'
      : `In ${app}’s menu bar, choose View, Developer, “Allow JavaScript from Apple Events”`
  // Browsers translate the names of their menus.
  return app === 'Safari'
    ? 'In Safari’s settings, on the page for developers, turn on what names JavaScript and Apple Events'
    : `In ${app}’s menu bar, open the menu for the view, then the one for developers, and choose what names JavaScript and Apple Events`
}

/**
 * Takes any string, and those without a case of their own fall to the last line. That includes
 * “unknown”, which the sheet sets when turning it on fails.
 */
export function pageScriptsStateLine(state: string, app: string): string {
  switch (state) {
    case 'on':
      return `Page scripting is on in ${app}.`
    case 'off':
      return `Page scripting is still off in ${app}.`
    case 'not-running':
      return `Open ${app}, then try again.`
    case 'needs-develop-menu':
      // Only Safari hides that menu. A browser in another language names it in that language.
      return app === 'Safari'
        ? `Show the developer menu in ${app}’s settings, then try again.`
        : `${pageScriptsHelp(app)}.`
    case 'no-window':
      return `Open a window in ${app}, then try again.`
    case 'denied':
      return `Allow Jarn to control ${app} in Privacy & Security, Automation.`
    // Claims neither on nor off, since the state does not tell.
    default:
      return `Jarn could not tell whether it is on in ${app}.`
  }
}
