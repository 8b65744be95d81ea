import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { CoachRun } from '../run.ts'
import { type Thumb, thumbDiff } from '../screen.ts'
import type { RequiredAction } from '../steps/step.ts'

const PAUSE_MS = 3000
/** Playing times, clocks and the age of a message change without the learner. */
const TIME_RE = /\d+(?::\d\d)+|\b(?:\d+|an?) (?:sec|min|hour)\w*(?: ago)?|\b\d+[smh]\b|\bjust now\b/gi
const FIELD_TAG_RE = /^(?:text(?:field|area|box)|search(?:field|box)|combobox)$/

interface WindowText {
  /** Labels and texts, without what stands in fields. */
  fixed: string
  /** What stands in fields. In a window without any, such as a calculator's, the whole text. */
  typed: string
  whole: string
}

const folded = (text: string) => text.toLowerCase().replace(/\s+/g, ' ').trim()
const withoutTimes = (text: string) => folded(text.replace(TIME_RE, ''))
/** Apps curl quotes, join dashes and format numbers while they are typed. */
const lettersOf = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '')

function textOf(elements: readonly GuideElement[]): WindowText {
  const textOfAll = (parts: readonly string[]) => withoutTimes(parts.join('\n'))
  const fields = elements.filter(({ tag }) => FIELD_TAG_RE.test(tag))
  const whole = textOfAll(elements.map(({ label, value = '' }) => `${label}\n${value}`))
  return {
    fixed: textOfAll(elements.map(({ label }) => label)),
    typed: fields.length > 0 ? folded(fields.map(({ value = '' }) => value).join('\n')) : whole,
    whole,
  }
}

const timesIn = (text: string, part: string) => (part ? lettersOf(text).split(part).length - 1 : 0)

/**
 * Tells from the text in the front window whether the learner has typed a text or pressed a key. The effect is often
 * too small for the thumbnails: a sent message changes 1 % of the screen.
 */
export class TextWatch {
  readonly #run: CoachRun
  readonly #requiredAction: RequiredAction
  readonly #typeText: string
  readonly #typeTextWithoutTimes: string
  #before: WindowText | null = null
  #now: WindowText | null = null
  #changedAt = 0
  #hasTyped = false
  #readFor: Thumb | null = null

  /** `typeText` is the exact text that the learner is to type, if there is one. */
  constructor(run: CoachRun, requiredAction: RequiredAction, typeText = '') {
    this.#run = run
    this.#requiredAction = requiredAction
    this.#typeText = lettersOf(folded(typeText))
    this.#typeTextWithoutTimes = lettersOf(withoutTimes(typeText))
  }

  /** Reads the text as it is before the step. */
  async start(): Promise<void> {
    if (this.#requiredAction === 'type' || this.#requiredAction === 'key')
      this.#before = this.#now = await this.#read()
  }

  /** Resolves to whether the text has changed since the last call. */
  async update(thumb: Thumb | null): Promise<boolean> {
    // Reading the text costs more than a thumbnail, which shows whether there is anything new to read.
    if (!this.#now || !thumb || (this.#readFor && thumbDiff(thumb, this.#readFor) === 0)) return false
    const now = await this.#read()
    if (!now) return false
    this.#readFor = thumb
    if (now.whole === this.#now.whole && now.typed === this.#now.typed) return false
    this.#now = now
    this.#changedAt = Date.now()
    this.#hasTyped ||= now.typed !== this.#before?.typed
    return true
  }

  isDone(): boolean {
    const [before, now] = [this.#before, this.#now]
    if (!before || !now) return false
    const hasPaused = Date.now() - this.#changedAt >= PAUSE_MS
    // A message that is being corrected before Return changes only its field.
    if (this.#requiredAction === 'key')
      return now.fixed !== before.fixed || (hasPaused && now.whole !== before.whole)
    // A message that was sent has left its field, and stands elsewhere.
    if (!this.#typeText)
      return hasPaused && (now.typed !== before.typed || (this.#hasTyped && now.fixed !== before.fixed))
    const isNewIn = (part: keyof WindowText, text: string) =>
      timesIn(now[part], text) > timesIn(before[part], text)
    // A text that was sent at once has left its field. Outside of a field it may also be a suggestion.
    return isNewIn('typed', this.#typeText) || (hasPaused && isNewIn('whole', this.#typeTextWithoutTimes))
  }

  async #read(): Promise<WindowText | null> {
    const digest = await this.#run.jarn.axDigest().catch(() => null)
    return digest?.ok ? textOf(digest.elements) : null
  }
}
