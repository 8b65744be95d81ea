import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { CoachRun } from '../run.ts'
import { type Thumb, thumbDiff } from '../screen.ts'
import type { RequiredAction } from '../steps/step.ts'

const PAUSE_MS = 3000
/** Playing times and clocks change without the learner. */
const TIME_RE = /\d+(?::\d\d)+/g

interface WindowText {
  /** Labels and texts, without what stands in fields. */
  fixed: string
  whole: string
}

const folded = (text: string) => text.toLowerCase().replace(TIME_RE, '').replace(/\s+/g, ' ').trim()

function textOf(elements: readonly GuideElement[]): WindowText {
  const textWith = (part: (element: GuideElement) => string) => folded(elements.map(part).join('\n'))
  return {
    fixed: textWith(({ label }) => label),
    whole: textWith(({ label, value = '' }) => `${label}\n${value}`),
  }
}

const timesIn = (text: string, part: string) => text.split(part).length - 1

/**
 * Tells from the text in the front window whether the learner has typed a text or pressed a key. The effect is often
 * too small for the thumbnails: a sent message changes 1 % of the screen.
 */
export class TextWatch {
  readonly #run: CoachRun
  readonly #requiredAction: RequiredAction
  readonly #typeText: string
  #before: WindowText | null = null
  #now: WindowText | null = null
  #changedAt = 0
  #readFor: Thumb | null = null

  /** `typeText` is the exact text that the learner is to type, if there is one. */
  constructor(run: CoachRun, requiredAction: RequiredAction, typeText = '') {
    this.#run = run
    this.#requiredAction = requiredAction
    this.#typeText = folded(typeText)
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
    this.#readFor = thumb
    const now = await this.#read()
    if (!now || now.whole === this.#now.whole) return false
    this.#now = now
    this.#changedAt = Date.now()
    return true
  }

  isDone(): boolean {
    const [before, now] = [this.#before, this.#now]
    if (!before || !now) return false
    if (this.#requiredAction === 'type' && this.#typeText)
      return timesIn(now.whole, this.#typeText) > timesIn(before.whole, this.#typeText)
    // A message that is being corrected before Return changes only its field.
    if (this.#requiredAction === 'key' && now.fixed !== before.fixed) return true
    return now.whole !== before.whole && Date.now() - this.#changedAt >= PAUSE_MS
  }

  async #read(): Promise<WindowText | null> {
    const digest = await this.#run.jarn.axDigest().catch(() => null)
    return digest?.ok ? textOf(digest.elements) : null
  }
}
