import type { MemoryItem } from '../../../shared/memory/item.ts'
import { type AskedQuestion, yesOrNo } from '../../../shared/replies/plain-reply.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { capitalised } from '../../../shared/util/words.ts'
import { isWritingAsk, parseStyleAsk, parseStyleDetach } from './parse.ts'
import { type Dimension, holdsAll, joinLabels, offerKey, type StylePref } from './preferences.ts'
import type { StyleInForce } from './style-in-force.ts'

/** Answers the question whether to keep the style before it is asked. */
const FOR_NOW_RE = /[\s,;]+(?:(?:just|only)\s+)?for now[\s.!]*$/i
const OFFER_FRESH_MS = 120_000
/** How long a wish can follow the ask for a text. */
const TEXT_FRESH_MS = 10 * 60_000
/** They are facts about the user, whatever was asked before. */
const ABOUT_USER: Dimension[] = ['skill', 'stack']
const SAVE_PREFIX_RE = phrase`^\s*(?:please )?(?:remember(?: to| that)?|always|from now on)[,:]? `
const STANDING_RE = phrase`\b(?:from (?:now|here) on|going forward|in (?:the )?future|always|answers|replies|responses)\b`
const CHOICES = ['Keep it', 'Just for now']
const KEEP_QUESTION: AskedQuestion = { choices: CHOICES, verbs: ['keep', 'remember', 'save'] }

export interface StyleReply {
  title: string
  text: string
  followUps: string[]
  memories: MemoryItem[]
}

/** "inline" was asked in a reply, "held" waits for the task's end, and "notch" is on show as a question. */
interface Offer {
  prefs: StylePref[]
  at: number
  mode: 'inline' | 'held' | 'notch'
}

const reply = (text: string, followUps: string[] = []) => ({
  title: 'Answer style',
  text,
  followUps,
  memories: [],
})
const gotIt = (prefs: StylePref[]) => `Got it: ${joinLabels(prefs)} from here.`
const keepQuestion = (prefs: StylePref[]) => `${gotIt(prefs)} Want me to keep that for next time?`

const consentOf = (reply: string) => yesOrNo(reply, KEEP_QUESTION)

/** The preferences of an ask that says nothing else. */
function commandIn(ask: string) {
  const style = parseStyleAsk(ask.replace(SAVE_PREFIX_RE, '').replace(FOR_NOW_RE, ''))
  if (!style?.standalone) return null
  const isForNow = FOR_NOW_RE.test(ask)
  const isSave = SAVE_PREFIX_RE.test(ask) && !isForNow
  const isAboutAnswers = isSave || isForNow || STANDING_RE.test(ask)
  const isStanding = isAboutAnswers || style.directive.length > 0
  const mayBeAboutText =
    !isAboutAnswers && !style.prefs.some(({ dimension }) => ABOUT_USER.includes(dimension))
  return { prefs: style.prefs, isSave, isForNow, isStanding, mayBeAboutText }
}

/** Answers asks about the answer style, and offers once to keep each new style. */
export class StyleCommands {
  readonly #style: StyleInForce
  readonly #memoryEnabled: () => boolean
  readonly #hasJustAnswered: () => boolean
  readonly #offered = new Set<string>()
  #offer: Offer | null = null
  /** When the user last asked for a text or a change of it; undefined once they have asked for something else. */
  #textAskedAt: number | undefined

  constructor(style: StyleInForce, memoryEnabled: () => boolean, hasJustAnswered = () => false) {
    this.#style = style
    this.#memoryEnabled = memoryEnabled
    this.#hasJustAnswered = hasJustAnswered
  }

  isStyleCommand(ask: string): boolean {
    const isReply = this.#freshOffer('inline') && consentOf(ask)
    return this.#style.styleMemoryOn() && Boolean(isReply || parseStyleDetach(ask) || this.#commandIn(ask))
  }

  /** Whether the ask sets how all answers are to be. "Shorter" may be about a single one. */
  isStandingCommand(ask: string): boolean {
    return this.isStyleCommand(ask) && (commandIn(ask)?.isStanding ?? true)
  }

  /** Resolves to null when the ask is no style command. */
  async handleStyleCommand(ask: string, threadId?: string): Promise<StyleReply | null> {
    if (!this.isStyleCommand(ask)) return null
    const offer = this.#freshOffer('inline')
    const consent = consentOf(ask)
    this.#offer = null
    if (offer && consent) return this.#answerOffer(offer, consent, threadId)

    const detach = parseStyleDetach(ask)
    if (detach) {
      const line = detach === 'all' ? 'Okay, back to my usual style.' : 'Okay, back to normal on that.'
      const isForgotten = await this.#style.detachStyle(detach)
      return reply(isForgotten ? line : `${line} I could not remove the saved style, so it may come back.`)
    }

    const command = this.#commandIn(ask)
    if (!command) return null
    const { prefs, isSave, isForNow } = command
    this.#style.applySessionStyle(prefs)
    if (isSave)
      return (
        (await this.#save(prefs, 'from now on', threadId)) ??
        reply(`${gotIt(prefs)} I could not save it for next time.`)
      )
    const isOffered = !isForNow && this.#makeOffer(prefs, 'inline')
    return isOffered ? reply(keepQuestion(prefs), CHOICES) : reply(gotIt(prefs))
  }

  /** Applies the style instructions inside a task's ask. Call it for every ask. */
  noteStyleInAsk(ask: string): void {
    this.#noteText(ask)
    const style = this.#style.styleMemoryOn() && parseStyleAsk(ask)
    if (!style || style.standalone || holdsAll(this.#style.currentStyle().prefs, style.directive)) return
    this.#style.applySessionStyle(style.directive)
    console.log(`[jarn-style] attached for the session from a task ask: ${offerKey(style.directive)}`)
    this.#makeOffer(style.directive, 'held')
  }

  takeHeldStyleOffer(): { question: string; choices: string[] } | null {
    const offer = this.#freshOffer('held')
    if (!offer) return null
    offer.mode = 'notch'
    return { question: keepQuestion(offer.prefs), choices: CHOICES }
  }

  /** Resolves to the line to show, or to null when the text is no reply to the question. */
  async answerHeldStyleOffer(text: string, threadId?: string): Promise<string | null> {
    const [offer, consent] = [this.#offer, consentOf(text)]
    if (offer?.mode !== 'notch') return null
    this.#offer = null
    return consent && (await this.#answerOffer(offer, consent, threadId)).text
  }

  dropOffer(mode: Offer['mode']): void {
    if (this.#offer?.mode === mode) this.#offer = null
  }

  /** Forgets all that is not saved, for another account or after a wipe. */
  reset(): void {
    this.#offer = null
    this.#offered.clear()
    this.#textAskedAt = undefined
    this.#style.clearSession()
  }

  /**
   * After an answer, "more detail" asks for that answer again, and "be brief" still sets a style. After a text that Jarn
   * was asked to write, both are about the text.
   */
  #commandIn(ask: string) {
    const command = commandIn(ask)
    if (!command || (command.mayBeAboutText && this.#hasText())) return null
    return command.isStanding || !this.#hasJustAnswered() ? command : null
  }

  #hasText = () => this.#textAskedAt !== undefined && Date.now() - this.#textAskedAt < TEXT_FRESH_MS

  #noteText(ask: string): void {
    const isWriting = commandIn(ask) ? undefined : isWritingAsk(ask)
    if (isWriting ?? this.#hasText()) this.#textAskedAt = Date.now()
    else this.#textAskedAt = undefined
  }

  #freshOffer(mode: Offer['mode']): Offer | null {
    return this.#offer?.mode === mode && Date.now() - this.#offer.at < OFFER_FRESH_MS ? this.#offer : null
  }

  #makeOffer(prefs: StylePref[], mode: Offer['mode']): boolean {
    const key = offerKey(prefs)
    if (!this.#memoryEnabled() || holdsAll(this.#style.durableRows(), prefs) || this.#offered.has(key))
      return false
    this.#offered.add(key)
    this.#offer = { prefs, at: Date.now(), mode }
    return true
  }

  async #answerOffer({ prefs }: Offer, consent: 'yes' | 'no', threadId?: string): Promise<StyleReply> {
    if (consent === 'no') return reply('Okay, just for now.')
    return (
      (await this.#save(prefs, 'next time too', threadId)) ??
      reply('I could not save that, so it applies for now only.')
    )
  }

  /** The reply names only the preferences that were saved. */
  async #save(prefs: StylePref[], when: string, threadId?: string): Promise<StyleReply | null> {
    const memories = await this.#style.commitStyle(prefs, threadId)
    if (memories.length === 0) return null
    const labels = joinLabels(prefs.slice(0, memories.length))
    const text = `Saved. ${capitalised(labels)} ${when}.`
    return { title: 'Answer style saved', text, followUps: [], memories }
  }
}
