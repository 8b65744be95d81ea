import { oneLine } from '../../../../shared/util/one-line.ts'

/** Editors may change blanks and line breaks when they lose the focus to a question. */
const idOf = (app: string, text: string) => `${app}: ${oneLine(text)}`

export type RefusedDrafts = ReturnType<typeof createRefusedDrafts>

/**
 * Remembers the messages that Jarn typed and the user refused to send. They may still stand in their message boxes.
 * What the user typed is never among them.
 */
export function createRefusedDrafts() {
  let lastTyped = ''
  const refused = new Set<string>()

  return {
    /** `text` is all that the field holds, and Jarn has typed all of it. */
    noteTyped(app: string, text: string): void {
      lastTyped = idOf(app, text)
    },
    isLastTyped: (app: string, text: string) => idOf(app, text) === lastTyped,

    /** Call when the user has answered whether the message may be sent. */
    noteAnswer(app: string, text: string, maySend: boolean): void {
      const id = idOf(app, text)
      if (maySend) refused.delete(id)
      else if (id === lastTyped) refused.add(id)
    },
    /** For a message that is known to be Jarn's own. */
    noteRefused: (app: string, text: string) => void refused.add(idOf(app, text)),
    isRefused: (app: string, text: string) => refused.has(idOf(app, text)),
    /** Returns whether the message was refused, and forgets it. */
    take: (app: string, text: string) => refused.delete(idOf(app, text)),
  }
}
