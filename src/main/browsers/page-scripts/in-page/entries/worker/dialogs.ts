/*
 * Returns the notes that answerDialogs stored, or an empty list without them.
 */
import type { PageDialogNote } from '../../../contract.ts'
import { stored } from '../../page-state.ts'

export default function dialogs(): PageDialogNote[] {
  return stored('jarn.crew.dialogs') ?? []
}
