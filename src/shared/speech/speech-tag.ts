export type SpeechKind = 'ack' | 'progress' | 'completion' | 'answer' | 'narration'
export type SpeechTaskState = 'queued' | 'dispatched' | 'needs-help' | 'verified' | 'uncertain' | 'failed'

/** What is known about a line that is about to be spoken. */
export interface SpeechTag {
  /** Where the line comes from, such as "ambient", "task-progress" or "local-answer". */
  route: string
  kind?: SpeechKind
  taskState?: SpeechTaskState
  taskId?: string
  lookup?: 'fast'
  /** The chat already shows the line. */
  chatVisible?: boolean
  /** The full text that the line was made from. */
  source?: string
  /** The task's result has already been opened for the user. */
  resultOpened?: boolean
  /** A visual was really shown with the line. */
  visualRendered?: boolean
}

/** Returns the tag as one line for the log. The source text is left out. */
export function describeTag({
  route,
  kind,
  taskState,
  taskId,
  visualRendered,
  chatVisible,
}: SpeechTag): string {
  return [
    `route=${route}`,
    kind && `kind=${kind}`,
    taskState && `state=${taskState}`,
    taskId && `task=${taskId}`,
    visualRendered && 'visual',
    chatVisible && 'chat',
  ]
    .filter(Boolean)
    .join(' ')
}
