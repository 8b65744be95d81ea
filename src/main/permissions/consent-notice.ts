import { postIslandNotice } from '../surfaces/island-notices.ts'

const announced = new Set<string>()
let promptVisibleProbe: (() => boolean | Promise<boolean>) | undefined

/** Called at start-up with what tells whether one of the system's consent dialogs is on screen. */
export function setPromptVisibleProbe(probe: () => boolean | Promise<boolean>): void {
  promptVisibleProbe = probe
}

/** Whether the part of macOS that asks for consent shows one of these windows. */
export const showsConsentPrompt = (windows: readonly { owner: string }[]): boolean =>
  windows.some(({ owner }) => owner === 'UserNotificationCenter')

function consentPromptLine(what: string): string {
  return `macOS is asking whether Jarn may use ${what}. Answer its question and Jarn goes on.`
}

/** Tells the user, once for each thing, that Jarn waits for an answer to the system. */
export function announceConsentPrompt(what: string, post = postIslandNotice): boolean {
  const subject = what.trim().toLowerCase()
  if (!subject || announced.has(subject)) return false
  announced.add(subject)
  console.log(`[jarn-desktop] permissions: waiting on a macOS prompt for ${what}; told the user`)
  try {
    post(consentPromptLine(what.trim()))
  } catch {
    // The dialog itself is on screen.
  }
  return true
}

/** The same, for a slow read that may have another reason. */
export async function announceIfPromptVisible(what: string, post = postIslandNotice): Promise<boolean> {
  let visible: boolean | undefined
  try {
    visible = await promptVisibleProbe?.()
  } catch {
    // Nobody knows: no notice.
  }
  if (visible !== true) {
    console.log(`[jarn-desktop] permissions: ${what} read is slow but no macOS dialog is up; no notice`)
    return false
  }
  return announceConsentPrompt(what, post)
}
