import { asObject, type JsonObject, parseJson } from '../../shared/util/json.ts'

/** An answer exceeded the reader's size limit. */
export class ReplyTooLarge extends Error {}

/** Yields the body's text as it arrives. Stopping early or exceeding the cap closes the connection. */
export async function* textPieces(response: Response, maxBytes: number): AsyncGenerator<string> {
  if (!response.body) return
  const decoder = new TextDecoder()
  let bytes = 0
  for await (const chunk of response.body) {
    bytes += chunk.length
    if (bytes > maxBytes) throw new ReplyTooLarge('edge reply over the read cap')
    yield decoder.decode(chunk, { stream: true })
  }
  yield decoder.decode()
}

/** Lines end with a line feed, the last one with the body. */
async function* textLines(response: Response, maxBytes: number): AsyncGenerator<string> {
  let rest = ''
  for await (const piece of textPieces(response, maxBytes)) {
    const lines = piece.split('\n')
    lines[0] = rest + lines[0]
    rest = lines.pop()!
    yield* lines
  }
  yield rest
}

/** Returns null when the body is not a JSON object. */
export async function readJsonObject(response: Response, maxBytes: number): Promise<JsonObject | null> {
  let text = ''
  for await (const piece of textPieces(response, maxBytes)) text += piece
  return asObject(parseJson(text))
}

interface StreamedAnswer {
  status: number
  body: JsonObject | null
}

/**
 * Reads an answer sent as lines of JSON: `{"d": …}` is a piece of the text, `{"final": …}` the complete
 * answer. Returns null without a final line or when the reply exceeds the cap.
 */
export async function readNdjsonReply(
  response: Response,
  maxBytes: number,
  onDelta?: (text: string) => void,
): Promise<StreamedAnswer | null> {
  let answer: StreamedAnswer | null = null
  try {
    for await (const text of textLines(response, maxBytes)) {
      const line = asObject(parseJson(text))
      if (!line) continue
      if (typeof line.d === 'string') {
        try {
          onDelta?.(line.d)
        } catch {
          // An error in the callback does not stop the read.
        }
      } else if ('final' in line) {
        answer = { status: typeof line.status === 'number' ? line.status : 200, body: asObject(line.final) }
      }
    }
  } catch (error) {
    if (error instanceof ReplyTooLarge) return null
    throw error
  }
  return answer
}
