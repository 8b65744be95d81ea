import { mapStrings } from '../../../../shared/loop/plan/references.ts'

/** The strings inside a JSON value, each on a line of its own. */
export function textsIn(value: unknown): string {
  const texts: string[] = []
  mapStrings(value, (text) => {
    texts.push(text)
    return text
  })
  return texts.join('\n')
}
