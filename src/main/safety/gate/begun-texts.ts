import { comparableText } from '../../../shared/desktop/label-match.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import type { LoopGateInput, StepFacts } from './act-request.ts'

/** Editors change quotes, capitals and blanks, and some hold an invisible character while they are empty. */
const comparable = (text: string) => comparableText(text).replace(/[\s\p{Cf}\ufffc]/gu, '')

/** `typed` is all that the ask has typed into the field, and `last` the end of it. */
interface Field {
  begun: string
  typed: string
  last: string
  step: string
}

/** Whether a field holds no more than it did when the ask last typed into it. */
function isAsLeft(value: string, { begun, typed, last }: Field): boolean {
  const now = comparable(value)
  return now.includes(comparable(last)) && now.length <= comparable(begun + typed).length
}

/** Remembers what the fields held before an ask first typed into them. */
export function createBegunTexts() {
  let askId: string | undefined
  /** By their roles and names. */
  const fields = new Map<string, Field>()

  return {
    typed(
      { ask_id, step_id: step }: Pick<StepFacts, 'ask_id' | 'step_id'>,
      { control = {}, content }: Pick<LoopGateInput, 'control' | 'content'>,
    ): void {
      // A Return alone is typed as an empty text.
      if (!content?.text.trim()) return
      if (ask_id !== askId) fields.clear()
      askId = ask_id
      const { role, label, value = '' } = control
      // A field without a name of its own is labelled with its text.
      const name = `${role} ${label === value ? '' : label}`
      const known = fields.get(name)
      // In a later step, the box of another conversation may have the same name, or the user may have written more.
      const isSame = known && (known.step === step || isAsLeft(value, known))
      const { begun, typed } = isSame ? known : { begun: value, typed: '' }
      fields.set(name, { begun, typed: typed + content.text, last: content.text, step })
    },

    sent: () => fields.clear(),

    /** What a field held before, if the message that the act would send begins with it or with a part of it. */
    async partOf(
      ask: string,
      { about, adds = '' }: Pick<LoopGateInput, 'about' | 'adds'>,
    ): Promise<string | undefined> {
      const texts = ask === askId ? [...fields.values()] : []
      const filled = texts.filter(({ begun }) => comparable(begun))
      if (filled.length === 0) return undefined
      const sent = comparable(`${(await about?.())?.text ?? ''}${adds}`)
      // Where the ask has typed all that is sent, the old text was replaced, or stood in another field of the form.
      if (texts.some(({ typed }) => comparable(typed).endsWith(sent))) return undefined
      const found = filled.find(({ begun, typed }) => {
        const [held, added] = [comparable(begun), comparable(typed)]
        // The ask may have typed in front of a signature or a quoted mail.
        const start = sent.startsWith(held) ? held : sent.slice(0, Math.max(0, sent.indexOf(added)))
        return start !== '' && held.startsWith(start)
      })
      return found && oneLine(found.begun)
    },
  }
}
