import type { LocalAnswerParts } from '../../../../shared/connectors/local-answer.ts'
import type { LocalFailure, LocalHelper, LocalReply } from '../helper.ts'

/** What answers an ask from one of the Mac's own sources. */
export interface LocalAnswer extends LocalAnswerParts {
  text: string
}

/** The helper refused or failed. */
export class SourceFailed extends Error {
  readonly reply: LocalFailure
  readonly tool: string

  constructor(reply: LocalFailure, tool: string) {
    super(reply.error)
    this.reply = reply
    this.tool = tool
  }
}

export interface SourceReads {
  /** Runs an op of the helper. Throws `SourceFailed` when it fails. */
  read(op: string, input: object): Promise<LocalReply & { ok: true }>
  now: number
}

export const sourceReads = (helper: LocalHelper, now: number, signal: AbortSignal): SourceReads => ({
  now,
  async read(op, input) {
    const reply = await helper(op, input, signal)
    if (!reply.ok) throw new SourceFailed(reply, op)
    return reply
  },
})
