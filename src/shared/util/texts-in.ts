/** The strings inside a JSON value, each on a line of its own. */
export function textsIn(value: unknown): string {
  const texts: string[] = []
  JSON.stringify(value, (_key, item: unknown) => {
    if (typeof item === 'string') texts.push(item)
    return item
  })
  return texts.join('\n')
}
