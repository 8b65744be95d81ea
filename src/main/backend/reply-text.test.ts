/*
 * Checks that readNdjsonReply turns a byte stream into text deltas and one final answer, wherever
 * the chunks cut lines and characters.
 */
import { expect, it } from 'vitest'
import { readNdjsonReply } from './reply-text.ts'

/** A reply that arrives in chunks of a few bytes, which split lines and characters. */
function reply(text: string, pieceBytes = 3): Response {
  const bytes = new TextEncoder().encode(text)
  let at = 0
  return new Response(
    new ReadableStream({
      pull(controller) {
        if (at >= bytes.length) return controller.close()
        controller.enqueue(bytes.subarray(at, at + pieceBytes))
        at += pieceBytes
      },
    }),
  )
}

// The cap is 200 bytes. The last row exceeds it, so its answer is null although both deltas were
// already delivered. A line with both d and final counts as a delta, and the later of two final
// lines wins.
it.each([
  [
    '{"d":"Grüße "}\r\n\nno JSON\n7\n{"d":"👋","final":1}\n{"final":{"a":1}}',
    { status: 200, body: { a: 1 } },
  ],
  [
    '{"d":"Grüße "}\n{"d":"👋"}\n{"final":{"a":1}}\n{"final":[1],"status":502}\n',
    { status: 502, body: null },
  ],
  ['{"d":"Grüße "}\n{"d":"👋"}\n', null],
  [`{"d":"Grüße "}\n{"d":"👋"}\n{"final":{"a":"${'x'.repeat(200)}"}}\n`, null],
])('reads an answer in lines: %s', async (text, answer) => {
  const deltas: string[] = []
  expect(await readNdjsonReply(reply(text), 200, (delta) => deltas.push(delta))).toEqual(answer)
  expect(deltas).toEqual(['Grüße ', '👋'])
})
