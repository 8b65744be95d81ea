/** The 53-bit hash cyrb53 with the seed 0, in hexadecimal. It only tells texts apart and is not secure. */
export function textHash(text: string): string {
  let [h1, h2] = [3735928559, 1103547991]
  for (let at = 0; at < text.length; at++) {
    h1 = Math.imul(h1 ^ text.charCodeAt(at), 2654435761)
    h2 = Math.imul(h2 ^ text.charCodeAt(at), 1597334677)
  }
  const mix = (a: number, b: number) =>
    Math.imul(a ^ (a >>> 16), 2246822507) ^ Math.imul(b ^ (b >>> 13), 3266489909)
  h1 = mix(h1, h2)
  h2 = mix(h2, h1)
  return (2 ** 32 * (h2 & 0x1fffff) + (h1 >>> 0)).toString(16)
}
