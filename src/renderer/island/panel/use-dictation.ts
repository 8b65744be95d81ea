import { useEffect, useEffectEvent, useState } from 'react'
import type { DictationEnd, ScopedDictation } from '../../../shared/ipc/dictation.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'

interface Dictation {
  scope: string
  /** What the field held when the dictation began. The words follow it. */
  before: string
  /** The microphone is open. */
  listening: boolean
  /** The last words are on their way, and then this happens to the field's text. */
  ending?: 'send' | 'review'
}

interface DictationDeps {
  draft: string
  setDraft(draft: string): void
  send(text: string): void
  addNotice(line: string): void
}

/** Writes into a field what the user says. The character page has the microphone. */
export function useDictation({ draft, setDraft, send, addNotice }: DictationDeps) {
  const [dictation, setDictation] = useState<Dictation | null>(null)

  const onUpdate = useEffectEvent(({ scope, phase, text }: ScopedDictation) => {
    if (dictation?.scope !== scope) return
    const words = dictation.before + text
    if (phase === 'start') setDictation({ ...dictation, listening: true })
    if (phase === 'partial') setDraft(words)
    if (phase === 'final' || phase === 'cancel') setDictation(null)
    if (phase === 'final') (dictation.ending === 'send' ? send : setDraft)(words)
    if (phase === 'cancel' && text) addNotice(text)
  })
  useEffect(() => window.jarn.onDictation(onUpdate), [])

  const end = ({ scope }: Dictation, how: DictationEnd) =>
    withoutWaiting(() => window.jarn.endDictation(scope, how))

  function endWith(ending: 'send' | 'review'): void {
    if (!dictation || dictation.ending) return
    setDictation({ ...dictation, listening: false, ending })
    end(dictation, ending)
  }

  return {
    /** The next press of the microphone's button sends. */
    dictating: dictation !== null && dictation.ending !== 'review',
    listening: dictation?.listening ?? false,

    begin(): void {
      if (dictation) end(dictation, 'drop')
      const scope = crypto.randomUUID()
      setDictation({ scope, before: draft.trim() && `${draft.trimEnd()} `, listening: false })
      withoutWaiting(() => window.jarn.startDictation(scope))
    },

    /** Sends the field's text once the last words are known. */
    finish: () => endWith('send'),

    /** Stops listening and leaves the words in the field. Words that are being sent still arrive. */
    leave: () => endWith('review'),

    /** Stops listening and leaves the field as it is. */
    drop(): void {
      if (!dictation) return
      setDictation(null)
      end(dictation, 'drop')
    },
  }
}
