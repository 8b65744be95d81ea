import { useEffect, useState } from 'react'
import { setUserProps, track } from '../../shared/analytics/track.ts'
import { createPastedTexts } from '../../shared/bridge/pasted-texts.ts'
import { useDictation } from './use-dictation.ts'

/** The main process holds the picked files and lists them in the island's state. */
async function handleAttach(): Promise<void> {
  const picked = await window.jarn.attachFiles().catch(() => [])
  if (picked.length === 0) return
  track('attachment_added', { count: picked.length })
  setUserProps({ uses_attachments: true })
}

const accountId = () =>
  window.jarn.getSession().then(
    (session) => session?.userId ?? null,
    () => null,
  )

/** The ask being typed or dictated. It is dropped when its user signs out. */
export function useAskDraft(
  send: (ask: string, own?: string) => Promise<boolean>,
  addNotice: (line: string) => void,
) {
  const [draft, setDraft] = useState('')
  const [pasted] = useState(createPastedTexts)
  useEffect(() => {
    let current = accountId()
    return window.jarn.onAuthChanged(async (_signedIn, userId) => {
      const before = current
      current = Promise.resolve(userId)
      // The event also confirms the same account, a moment after each start.
      const typedBy = await before
      if (typedBy !== null && typedBy !== userId) setDraft('')
    })
  }, [])

  async function submitAskText(text: string): Promise<void> {
    if (!text.trim()) return
    setDraft('')
    if (!(await send(text, pasted.takeTyped(text)))) setDraft((typedSince) => typedSince || text)
  }

  const dictation = useDictation({
    draft,
    setDraft,
    send: (text) => void submitAskText(text),
    addNotice,
  })

  return {
    draft,
    dictation,
    setDraft(typed: string) {
      dictation.drop()
      setDraft(typed)
    },
    send: (text: string) => void submitAskText(text),
    onPaste: pasted.onPaste,
    onAttach: handleAttach,
    submit() {
      if (dictation.dictating) dictation.finish()
      else void submitAskText(draft)
    },
  }
}
