import { oneLine } from '../../../shared/util/one-line.ts'
import type { LoopGateInput } from './act-request.ts'

/** Some empty editors hold an invisible character. */
const VISIBLE = /[^\s\p{C}\ufffc]/u

export type BegunTexts = ReturnType<typeof createBegunTexts>

/** Remembers what the fields held before a step first typed into them. */
export function createBegunTexts() {
  /** By the fields' roles and names. */
  const texts = new Map<string, string>()
  let lastTyped = ''

  return {
    typed({ control = {}, content }: Pick<LoopGateInput, 'control' | 'content'>): void {
      // A Return alone is typed as an empty text.
      if (!content?.text.trim()) return
      const { role, label, value = '' } = control
      // A field without a name of its own is labelled with its text.
      const field = `${role} ${label === value ? '' : label}`
      if (!texts.has(field)) texts.set(field, VISIBLE.test(value) ? oneLine(value) : '')
      lastTyped = oneLine(content.text)
    },

    sent: () => texts.clear(),

    /** The beginning of the message that the act would send, if it was there before. */
    async partOf({ about, adds = '' }: Pick<LoopGateInput, 'about' | 'adds'>): Promise<string | undefined> {
      const begun = [...texts.values()].filter(Boolean)
      if (begun.length === 0) return undefined
      const sent = oneLine(`${(await about?.())?.text ?? ''}${adds}`)
      // The text that was typed last has taken the place of the old one. Editors change its quotes and capitals.
      if (sent.length <= lastTyped.length) return undefined
      return begun.find((text) => sent !== text && sent.startsWith(text))
    },
  }
}
