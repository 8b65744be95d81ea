import { normText } from '../util/norm-text.ts'

const GREETING_WORD_RE =
  /^(?:good (?:morning|afternoon|evening)|morning|hey|hi|hello|yo|ok|okay|so|well|um|uh|jarn|please)(?: |$)/

function withoutGreetings(text: string): string[] {
  const forms = [text]
  while (GREETING_WORD_RE.test(forms.at(-1)!)) forms.push(forms.at(-1)!.replace(GREETING_WORD_RE, ''))
  return forms
}

/** Returns an ask in lower case without marks, then again with one leading greeting word less each time. */
export function askForms(ask: string): string[] {
  const sentences = ask
    .replace(/['’]/g, '')
    .split(/[.!?]+/)
    .map(normText)
  const body = sentences.filter((sentence) => withoutGreetings(sentence).at(-1)).join(' ')
  return withoutGreetings(body).filter(Boolean)
}
