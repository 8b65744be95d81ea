import {
  Client,
  SdkError,
  SdkErrorCode,
  SdkHttpError,
  SSEClientTransport,
  SseError,
  StreamableHTTPClientTransport,
} from '@modelcontextprotocol/client'
import { answerLostRequests } from './lost-replies.ts'

type Era = 'auto' | 'legacy'

export interface OpenClient {
  client: Client
  /** Tells the server that the session is no longer needed. */
  end(): Promise<void>
  /** Whether the server has given the client a session, which it may forget. */
  hasSession: boolean
}

interface ClientDeps {
  endpoint: string
  send: typeof fetch
  onToolsChanged(): void
}

const isHttpError = (error: unknown, matches: (status: number) => boolean): boolean =>
  error instanceof SdkHttpError && matches(error.status)

/** Some older servers answer the question for their version with a failure, or not at all. */
const mayNotKnowVersions = (error: unknown): boolean =>
  error instanceof SdkError &&
  (error.code === SdkErrorCode.EraNegotiationFailed || error.code === SdkErrorCode.RequestTimeout)

/** The oldest servers take no request at the address at which their events are read. */
const mayBeOldest = (error: unknown): boolean =>
  isHttpError(error, (status) => status >= 400 && status < 500 && status !== 401 && status !== 403)

/** Connects to an MCP server of any revision of the protocol. */
export async function connectClient(deps: ClientDeps): Promise<OpenClient> {
  const { endpoint, send, onToolsChanged } = deps
  const url = new URL(endpoint)

  const createClient = (mode: Era) =>
    new Client(
      { name: 'Jarn', version: '1.0.0' },
      {
        capabilities: {},
        versionNegotiation: { mode },
        // Its messages can hold what a server sent.
        logger: {},
        listChanged: { tools: { autoRefresh: false, onChanged: onToolsChanged } },
      },
    )

  async function overHttp(mode: Era): Promise<OpenClient> {
    const client = createClient(mode)
    const transport = new StreamableHTTPClientTransport(url, { fetch: send })
    answerLostRequests(transport)
    try {
      await client.connect(transport)
    } catch (error) {
      await client.close().catch(() => {})
      throw error
    }
    return {
      client,
      hasSession: transport.sessionId !== undefined,
      end: () => transport.terminateSession(),
    }
  }

  async function overEvents(): Promise<OpenClient> {
    const client = createClient('legacy')
    const transport = new SSEClientTransport(url, { fetch: send })
    const loseAll = answerLostRequests(transport)
    try {
      await client.connect(transport)
    } catch (error) {
      await client.close().catch(() => {})
      throw error
    }
    // All replies come on one stream.
    client.onerror = (error) => error instanceof SseError && loseAll()
    return { client, hasSession: true, end: async () => {} }
  }

  try {
    return await overHttp('auto').catch((error) => {
      if (!mayNotKnowVersions(error)) throw error
      return overHttp('legacy')
    })
  } catch (error) {
    if (!mayBeOldest(error)) throw error
    return overEvents().catch(() => {
      throw error
    })
  }
}
