export interface SavePromptReply {
  ok: boolean
  outcome: 'pressed' | 'no-prompt' | 'error'
  closed?: boolean
}

/** Parses the output of the macOS script that answers an app's prompt to save changes. */
export function macSavePromptReply(stdout: string): SavePromptReply {
  const reply = stdout.trim()
  if (reply === 'pressed' || reply === 'pressed-closed')
    return { ok: true, outcome: 'pressed', closed: reply === 'pressed-closed' }
  return { ok: false, outcome: reply === 'no-prompt' ? 'no-prompt' : 'error' }
}
