import { messageOf } from '../../../shared/util/message-of.ts'

/** The reason that the main process gave, without the words that the bridge puts around it. */
export const errorText = (error: unknown): string =>
  messageOf(error).replace(/^Error invoking remote method '[^']*': (?:Error: )?/, '')
