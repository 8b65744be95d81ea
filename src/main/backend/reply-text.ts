import { asObject, type JsonObject, parseJson } from '../../shared/util/json.ts'

/** An answer was longer than its reader takes. */
export class ReplyTooLarge extends Error {}

/** The body's text as it arrives. Whoever stops reading, or reads past the cap, closes the connection. */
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
export async function* textLines(response: Response, maxBytes: number): AsyncGenerator<string> {
  let rest = ''
  for await (const piece of textPieces(response, maxBytes)) {
    const lines = piece.split('\n')
    lines[0] = rest + lines[0]
    rest = lines.pop()!
    yield* lines
  }
  yield rest
}

/** Null when the body is no JSON object. */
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
 * Reads an answer that comes as lines of JSON: `{"d": …}` brings a piece of its text, `{"final": …}` the whole.
 * Null when the whole never came or the reply is longer than the cap.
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
          // The answer is read to its end all the same.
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
