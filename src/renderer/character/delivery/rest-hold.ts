import type { DeliveryLine } from './free-line.ts'

interface RestHoldDeps {
  line: Pick<DeliveryLine, 'liveSession' | 'userPartial' | 'isAnswering' | 'replyWindowOpen'>
  isCapturing(): boolean
  queuedBeats(): number
}

/** Returns why the island must not go to rest after a task, or null. */
export function taskRestHold({ line, isCapturing, queuedBeats }: RestHoldDeps): { reason: string } | null {
  const session = line.liveSession()
  if (isCapturing() || session?.capturing || line.userPartial()) return { reason: 'the user is talking' }
  if (line.isAnswering()) return { reason: 'Jarn is answering' }
  if (line.replyWindowOpen()) return { reason: 'the reply window is open' }
  // Without a line the queue cannot drain, and it would hold the island open for good.
  return session && queuedBeats() > 0 ? { reason: 'a background task is still reporting' } : null
}
