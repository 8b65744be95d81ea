import type { wrapUntrusted } from '../../../shared/safety/untrusted.ts'

const BLOCK = /<untrusted_data-([\da-f]+) source="([^"]*)">\n([\s\S]*)\n<\/untrusted_data-\1>/

/** Returns the text inside the fence of untrusted data, without notes around it. A text without one is returned whole. */
export const unfenced = (text: string): string => BLOCK.exec(text)?.[3] ?? text

/** Returns the text inside the fence, and a function that puts another text into the same kind of fence. */
export function unwrap(
  text: string,
  wrap?: typeof wrapUntrusted,
): { body: string; rewrap(body: string): string } {
  const [block = '', , source = '', body = ''] = BLOCK.exec(text) ?? []
  if (!block || block !== text.trim()) return { body: text, rewrap: (other) => other }
  return { body, rewrap: (other) => (wrap ? wrap(source, other) : other) }
}
