import type { IslandState } from '../../shared/island/state.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'

const announced = new Set<string>()
let promptVisibleProbe: (() => boolean | Promise<boolean>) | undefined

/** Sets the probe that detects a system consent dialog on screen. Called at start-up. */
export function setPromptVisibleProbe(probe: () => boolean | Promise<boolean>): void {
  promptVisibleProbe = probe
}

/** Whether one of these windows belongs to the macOS consent process. */
export const showsConsentPrompt = (windows: readonly { owner: string }[]): boolean =>
  windows.some(({ owner }) => owner === 'UserNotificationCenter')

function consentPromptLine(what: string): string {
  return `macOS is asking whether Jarn may use ${what}. Answer its question and Jarn goes on.`
}

/** Tells the user, once for each subject, that Jarn is waiting for an answer to a system prompt. */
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

/** Announces the prompt only if one is visible, for a slow read that may have another cause. */
export async function announceIfPromptVisible(what: string, post = postIslandNotice): Promise<boolean> {
  let visible: boolean | undefined
  try {
    visible = await promptVisibleProbe?.()
  } catch {
    // Without an answer from the probe, no notice is shown.
  }
  if (visible !== true) {
    console.log(`[jarn-desktop] permissions: ${what} read is slow but no macOS dialog is up; no notice`)
    return false
  }
  return announceConsentPrompt(what, post)
}

/** Explains the system's question on the island until the access request settles. Returns the request's reply. */
export async function watchConsentPrompt<Reply>(
  what: string,
  request: Promise<Reply>,
  updateIsland: (patch: IslandState) => void,
): Promise<Reply> {
  console.log(`[jarn-desktop] permissions: waiting on a macOS prompt for ${what}`)
  updateIsland({ systemPrompt: consentPromptLine(what) })
  try {
    return await request
  } finally {
    updateIsland({ systemPrompt: '' })
  }
}
