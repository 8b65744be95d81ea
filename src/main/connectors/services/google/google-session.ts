/*
 * Joins the Google tools, the API client and the error texts into one session. A tool receives the
 * client and both base addresses when it runs, so a test can pass its own `fetch` and reach every
 * request.
 */
import type { VendorSessionDeps } from '../../contract/vendor-service.ts'
import { ServiceApi } from '../session/service-api.ts'
import { type ServiceTool, ToolSession } from '../session/tool-session.ts'
import { createDoc, readDoc } from './documents.ts'
import { errorText } from './google-errors.ts'
import { readSheet } from './read-sheet.ts'

const DOCS_API = 'https://docs.googleapis.com'
const SHEETS_API = 'https://sheets.googleapis.com'
const CALL_TIMEOUT_MS = 20_000

interface GoogleApi {
  api: ServiceApi
  /** The base addresses. */
  docs: string
  sheets: string
}
/**
 * A tool whose `run` is handed the client and the addresses above.
 */
export type GoogleTool = ServiceTool<GoogleApi>

export const GOOGLE_TOOLS: readonly GoogleTool[] = [readDoc, readSheet, createDoc]

/** Reads Google Docs and Sheets, and makes new documents. */
export class GoogleSourceSession extends ToolSession<GoogleApi> {
  constructor({ tokens, fetch }: Pick<VendorSessionDeps, 'tokens' | 'fetch'>) {
    super({
      service: 'google',
      tools: GOOGLE_TOOLS,
      api: {
        api: new ServiceApi({ service: 'Google', tokens, fetch, timeoutMs: CALL_TIMEOUT_MS }),
        docs: DOCS_API,
        sheets: SHEETS_API,
      },
      // The arguments change places here: the session gives the error first, `errorText` takes the
      // tool first.
      explain: (error, tool) => errorText(tool, error),
    })
  }
}
