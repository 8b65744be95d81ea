/*
 * Joins the mail, chat and file tools into one session and gives them a shared API client, base
 * address and plain fetch. A tool's `run` receives these as its first argument, and an error it
 * raises can be turned into user text by `graphErrorText`.
 */
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { VendorSessionDeps } from '../../contract/vendor-service.ts'
import { ServiceApi } from '../session/service-api.ts'
import { type ServiceTool, ToolSession } from '../session/tool-session.ts'
import { graphErrorText } from './graph-errors.ts'
import { readFile, searchFiles } from './onedrive.ts'
import { createDraft, readMail, searchMail } from './outlook.ts'
import { listChats, readChat, sendChatMessage } from './teams.ts'
import { GraphTokenSource } from './token-source.ts'

const CALL_TIMEOUT_MS = 20_000

export interface GraphApi {
  api: ServiceApi
  /** Without a slash at its end. */
  base: string
  /** Sends no token. */
  fetch: typeof fetch
}
export type GraphTool = ServiceTool<GraphApi>

/**
 * The order here is the order in which the tools are handed to the session.
 */
export const MICROSOFT_TOOLS: readonly GraphTool[] = [
  ...[searchMail, readMail, createDraft],
  ...[listChats, readChat, sendChatMessage],
  ...[searchFiles, readFile],
]

/** Reads Outlook, Teams and OneDrive, saves drafts of mail, and sends chat messages. It never sends mail. */
export class MsGraphSourceSession extends ToolSession<GraphApi> {
  /**
   * The token source and the API client are built from the same `deps`, so token refreshes and
   * tool calls use one fetch.
   */
  constructor(deps: Pick<VendorSessionDeps, 'connection' | 'tokenStore' | 'fetch' | 'now'>) {
    const { connection, fetch } = deps
    const tokens = new GraphTokenSource(deps)
    super({
      service: 'microsoft',
      tools: MICROSOFT_TOOLS,
      api: {
        api: new ServiceApi({ service: 'Microsoft', tokens, fetch, timeoutMs: CALL_TIMEOUT_MS }),
        base: trimEndChars(connection.endpoint, '/'),
        fetch,
      },
      // The two functions take their arguments in opposite order, hence the swap.
      explain: (error, tool) => graphErrorText(tool, error),
    })
  }
}
