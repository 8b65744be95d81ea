/*
 * Turns the error code of a failed capture into a sentence for the user. For 'nothing on screen'
 * the two lists decide: applications on another desktop are named first, and those that aren't
 * running only if there are none of the former.
 */
import { listWords } from '../../../shared/util/words.ts'

const NAMED_MAX = 3

interface RecaptureFacts {
  /** Applications whose windows are on another desktop. */
  offDesktop: readonly string[]
  notRunning: readonly string[]
}

/** What the user is told when the layout could not be captured. */
export function recaptureFailureLine(error: string, { offDesktop, notRunning }: RecaptureFacts): string {
  const told = (apps: readonly string[]) => {
    // Duplicates go before the count, so two windows of Notes still give "Notes is". Of four
    // different names the first three are listed and the fourth is dropped without a hint.
    const names = [...new Set(apps)]
    const one = names.length === 1
    return { names: listWords(names.slice(0, NAMED_MAX)), is: one ? 'is' : 'are', it: one ? 'it' : 'them' }
  }
  switch (error) {
    case 'no windows':
      return 'I could not see any windows just now. Check that Jarn still has Accessibility access in System Settings, then try again.'
    case 'unavailable':
      return 'Window positions are not available on this Mac.'
    case 'no apps':
      return 'This workspace has no apps or folders to place.'
    case 'unknown workspace':
      return 'That workspace is gone. Refresh the list.'
    case 'nothing on screen': {
      if (offDesktop.length > 0) {
        const { names, is } = told(offDesktop)
        return `${names} ${is} open on another desktop. Switch to that desktop, then recapture.`
      }
      if (notRunning.length > 0) {
        const { names, is, it } = told(notRunning)
        return `${names} ${is} not open. Open ${it} where you want ${it}, then recapture.`
      }
      return 'None of its apps have a window on screen. Open them where you want them, then recapture.'
    }
    // Codes without a sentence of their own end here, such as 'store write failed'.
    default:
      return 'Could not read the layout. Try again.'
  }
}
