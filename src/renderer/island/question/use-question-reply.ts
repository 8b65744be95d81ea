import { useRef, useState } from 'react'
import { choiceNamed } from '../../../shared/replies/choices.ts'

export const COULD_NOT_SEND = 'Jarn could not send that. Try again.'

interface QuestionReplyInputs {
  /** Differs for each question received, also when its text repeats. */
  questionId: number
  choices: string[]
  /** A dictated reply is under review. */
  review: boolean
}

/** Sends one answer per question. A failed send unlocks the question again. */
export function useQuestionReply({ questionId, choices, review }: QuestionReplyInputs) {
  const [attempt, setAttempt] = useState<{ questionId: number; picked?: string; failed?: boolean }>()
  // Two events can arrive before the state above has been rendered.
  const sentFor = useRef<number>(undefined)

  async function submit(written: string, via: 'chip' | 'typed'): Promise<void> {
    const picked = via === 'chip' ? written : choiceNamed(written, choices)
    const reply = (picked ?? written).trim()
    if (!reply || sentFor.current === questionId) return
    sentFor.current = questionId
    setAttempt({ questionId, picked })
    const how = via === 'chip' ? 'chip tapped' : 'typed answer'
    console.log(`[jarn-question] island ${how} (${reply.length} chars) → dispatching to main`)

    const send = review ? window.jarnIsland.endVoice : window.jarnIsland.answer
    const { ok } = await send(reply).catch(() => ({ ok: false }))
    if (ok || sentFor.current !== questionId) return
    sentFor.current = undefined
    setAttempt({ questionId, failed: true })
  }

  const current = attempt?.questionId === questionId ? attempt : undefined
  return {
    submit: (written: string, via: 'chip' | 'typed') => void submit(written, via),
    sent: current !== undefined && !current.failed,
    picked: current?.picked,
    note: current?.failed ? COULD_NOT_SEND : '',
  }
}
