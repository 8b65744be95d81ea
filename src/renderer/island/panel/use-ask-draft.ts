import { useState } from 'react'
import type { PickedAttachment } from '../../../shared/island/records.ts'
import { setUserProps, track } from '../../shared/analytics/track.ts'

/** The ask being typed and its attachments. The main process holds the files themselves. */
export function useAskDraft(send: (ask: string) => Promise<boolean>) {
  const [draft, setDraft] = useState('')
  const [attachedFiles, setAttachedFiles] = useState<PickedAttachment[]>([])

  async function handleAttach(): Promise<void> {
    const picked = await window.jarn.attachFiles().catch(() => [])
    if (picked.length === 0) return
    track('attachment_added', { count: picked.length })
    setUserProps({ uses_attachments: true })
    setAttachedFiles((files) => [
      ...files,
      ...picked.filter(({ id }) => !files.some((file) => file.id === id)),
    ])
  }

  async function submitAskText(text: string): Promise<void> {
    if (!text.trim()) return
    setDraft('')
    setAttachedFiles([])
    if (await send(text)) return
    setDraft((typedSince) => typedSince || text)
    setAttachedFiles(attachedFiles)
  }

  return {
    draft,
    setDraft,
    attachedFiles,
    onAttach: () => void handleAttach(),
    submit: () => void submitAskText(draft),
  }
}
