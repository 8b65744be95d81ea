import type { AudioOptions, MicrophoneOptions, RealtimeConnection } from '@elevenlabs/client'

export interface ScribeDeps {
  /** The streaming service's address, from the configuration. */
  baseUri: string
  /** Resolves to an empty text when there is no token. */
  fetchSttToken(): Promise<string>
  keyterms(): string[]
  correctTranscript(text: string): string
}

type Client = typeof import('@elevenlabs/client')
type Source = Pick<MicrophoneOptions, 'microphone'> | Pick<AudioOptions, 'audioFormat' | 'sampleRate'>

interface ScribeListeners {
  /** Receives the whole transcript so far. */
  onText(text: string, committed: boolean): void
  /** The service ended the stream, or it broke. Not called after `close`. */
  onLost?(): void
}

export interface ScribeStream {
  /** Resolves to whether the connection opened. */
  opened: Promise<boolean>
  send(audioBase64: string): void
  commit(): void
  close(): void
}

/** The client's microphone keeps sending after the socket has gone, and each such send would throw. */
function guardScribeSend(
  connection: Pick<RealtimeConnection, 'send' | 'close'>,
  isClosed: () => boolean,
  onDisconnect: () => void,
): void {
  const send = connection.send.bind(connection)
  connection.send = (data) => {
    if (isClosed()) return connection.close()
    try {
      send(data)
    } catch (error) {
      if ((error as Error).message !== 'WebSocket is not connected') throw error
      onDisconnect()
    }
  }
}

/** Loads the client on first use and connects. Resolves to null without a token. */
export async function connectScribe(
  deps: ScribeDeps,
  sourceOf: (client: Client) => Source | Promise<Source>,
  { onText, onLost }: ScribeListeners,
): Promise<ScribeStream | null> {
  const token = await deps.fetchSttToken()
  if (!token) return null
  const client = await import('@elevenlabs/client')
  const { Scribe, CommitStrategy, RealtimeEvents } = client
  const connection = Scribe.connect({
    ...(await sourceOf(client)),
    token,
    baseUri: deps.baseUri,
    modelId: 'scribe_v2_realtime',
    commitStrategy: CommitStrategy.VAD,
    includeTimestamps: false,
    noVerbatim: true,
    keyterms: deps.keyterms(),
  })

  const opened = Promise.withResolvers<boolean>()
  const segments: string[] = []
  let closed = false

  function close(): void {
    if (closed) return
    closed = true
    opened.resolve(false)
    connection.close()
  }
  function lose(): void {
    if (closed) return
    close()
    onLost?.()
  }
  function take(words: string, committed: boolean): void {
    if (closed) return
    const corrected = deps.correctTranscript(words).trim()
    const text = [...segments, corrected].filter(Boolean).join(' ')
    if (committed) segments.push(corrected)
    onText(text, committed)
  }

  connection.on(RealtimeEvents.OPEN, () => opened.resolve(true))
  connection.on(RealtimeEvents.PARTIAL_TRANSCRIPT, ({ text }) => take(text, false))
  connection.on(RealtimeEvents.COMMITTED_TRANSCRIPT, ({ text }) => take(text, true))
  // The client reports authentication errors as errors too.
  connection.on(RealtimeEvents.ERROR, lose)
  connection.on(RealtimeEvents.CLOSE, lose)
  guardScribeSend(connection, () => closed, lose)

  return {
    opened: opened.promise,
    send: (audioBase64) => connection.send({ audioBase64 }),
    commit: () => connection.send({ audioBase64: '', commit: true }),
    close,
  }
}
