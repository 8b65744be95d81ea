import { FRONT_CHANGED } from '../focus/front-change.ts'
import type { AxRunReply } from './run-reply.ts'

/** The outcome of a paste, and the state of the clipboard afterwards. */
export interface PasteReceipt {
  /** "no": the clipboard couldn't be written; "unknown": the keys failed. */
  inputDispatched: 'yes' | 'no' | 'unknown'
  /** "yes" only when the field proves it. */
  clipboardConsumed: 'yes' | 'unknown'
  /** "unproven": the field already held the text. */
  fieldVerified: 'yes' | 'no' | 'unproven' | 'unreadable'
  clipboardRestore: 'restored' | 'user-copied' | 'ownership-unproven' | 'failed' | 'not-written'
  /** Some formats of the user's clipboard could not be preserved. */
  lossy?: true
  /** From the key press to the last check of the field. */
  settleMs?: number
  /** The system has no clipboard change count, so ownership is judged by the text alone. */
  ownership?: 'text-only'
  restoredFormats?: ('text' | 'html' | 'rtf' | 'image' | 'files')[]
}

const DISPATCHED = {
  yes: 'paste delivered',
  no: 'paste not delivered',
  unknown: 'paste may be partly delivered',
}

const VERIFIED = {
  yes: 'the field shows the text',
  no: 'the field does not show the text yet',
  unproven: 'the field already held this text, so the paste could not be confirmed',
  unreadable: 'the field could not be read',
}

const RESTORE = {
  restored: 'clipboard restored',
  'user-copied': 'clipboard left as the user changed it',
  'not-written': 'clipboard untouched',
  'ownership-unproven':
    'clipboard left holding the pasted text, since a copy by the user could not be ruled out',
  failed: 'clipboard restore failed',
}

/** The receipt as a sentence, for the model and the log. */
export function describeInsertion(receipt: PasteReceipt): string {
  const { inputDispatched, fieldVerified, clipboardRestore, lossy } = receipt
  const lost = lossy && clipboardRestore === 'restored' ? ' (some formats could not be kept)' : ''
  return `${DISPATCHED[inputDispatched]}; ${VERIFIED[fieldVerified]}; ${RESTORE[clipboardRestore]}${lost}. Nothing was sent or submitted by the paste itself.`
}

/** Whether the text can still be typed: the paste failed before the application saw any of it. */
export function pasteNeverDispatched({ ok, error, insertion }: AxRunReply): boolean {
  if (ok || error === 'aborted' || error === FRONT_CHANGED) return false
  return !insertion || insertion.inputDispatched === 'no'
}
