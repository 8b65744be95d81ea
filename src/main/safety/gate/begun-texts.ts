import { comparableText } from '../../../shared/desktop/label-match.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import type { LoopGateInput } from './act-request.ts'

/** Editors change quotes, capitals and blanks, and some hold an invisible character while they are empty. */
const comparable = (text: string) => comparableText(text).replace(/[\s\p{Cf}\ufffc]/gu, '')

export type BegunTexts = ReturnType<typeof createBegunTexts>

/** Remembers what the fields held before a step first typed into them. */
export function createBegunTexts() {
  /** By their roles and names. `typed` is all that the step has typed into the field. */
  const fields = new Map<string, { begun: string; typed: string }>()

  return {
    typed({ control = {}, content }: Pick<LoopGateInput, 'control' | 'content'>): void {
      // A Return alone is typed as an empty text.
      if (!content?.text.trim()) return
      const { role, label, value = '' } = control
      // A field without a name of its own is labelled with its text.
      const name = `${role} ${label === value ? '' : label}`
      const { begun, typed } = fields.get(name) ?? { begun: value, typed: '' }
      fields.set(name, { begun, typed: typed + content.text })
    },

    sent: () => fields.clear(),

    /** What a field held before, if the message that the act would send begins with it or with a part of it. */
    async partOf({ about, adds = '' }: Pick<LoopGateInput, 'about' | 'adds'>): Promise<string | undefined> {
      const texts = [...fields.values()]
      const filled = texts.filter(({ begun }) => comparable(begun))
      if (filled.length === 0) return undefined
      const sent = comparable(`${(await about?.())?.text ?? ''}${adds}`)
      // Where the step has typed all that is sent, the old text was replaced, or stood in another field of the form.
      if (texts.some(({ typed }) => comparable(typed).endsWith(sent))) return undefined
      const found = filled.find(({ begun, typed }) => {
        const [held, added] = [comparable(begun), comparable(typed)]
        // The step may have typed in front of a signature or a quoted mail.
        const start = sent.startsWith(held) ? held : sent.slice(0, sent.indexOf(added))
        return start !== '' && held.startsWith(start)
      })
      return found && oneLine(found.begun)
    },
  }
}
