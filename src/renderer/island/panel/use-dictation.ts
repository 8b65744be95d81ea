import { useEffect, useEffectEvent, useState } from 'react'
import type { ScopedDictation } from '../../../shared/ipc/dictation.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'

interface Dictation {
  scope: string
  /** What the field held when the dictation began. The words follow it. */
  before: string
  /** The user has ended it, and its last words are on their way. */
  sending: boolean
}

interface DictationDeps {
  draft: string
  setDraft(draft: string): void
  send(text: string): void
  addNotice(line: string): void
}

/** Starts a dictation, or ends the one that runs. */
const toggle = (scope: string) => withoutWaiting(() => window.jarn.toggleDictation(scope))

/** Writes into a field what the user says. The character page has the microphone. */
export function useDictation({ draft, setDraft, send, addNotice }: DictationDeps) {
  const [dictation, setDictation] = useState<Dictation | null>(null)

  const onUpdate = useEffectEvent(({ scope, phase, text }: ScopedDictation) => {
    if (dictation?.scope !== scope) {
      // The capture had ended by itself just before it was given up, so that the toggle opened another.
      if (phase === 'start') toggle(scope)
      return
    }
    const words = dictation.before + text
    if (phase === 'partial') setDraft(words)
    if (phase === 'final' || phase === 'cancel') setDictation(null)
    if (phase === 'final') (dictation.sending ? send : setDraft)(words)
    if (phase === 'cancel' && text) addNotice(text)
  })
  useEffect(() => window.jarn.onDictation(onUpdate), [])

  return {
    dictating: dictation !== null,

    begin(): void {
      const scope = crypto.randomUUID()
      setDictation({ scope, before: draft.trim() && `${draft.trimEnd()} `, sending: false })
      toggle(scope)
    },

    /** Sends the field's text once the last words are known. */
    finish(): void {
      if (!dictation || dictation.sending) return
      setDictation({ ...dictation, sending: true })
      toggle(dictation.scope)
    },

    /** Leaves the field as it is. With `unsent`, also what the user has already sent. */
    giveUp({ unsent = false } = {}): void {
      if (!dictation || (dictation.sending && !unsent)) return
      setDictation(null)
      if (!dictation.sending) toggle(dictation.scope)
    },
  }
}
