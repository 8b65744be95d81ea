import type { RealtimeLineState, RealtimeTurn } from '../../../../../shared/island/records.ts'
import type { IslandState } from '../../../../../shared/island/state.ts'
import { createListeners } from '../../../../../shared/util/listeners.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { LineSlot } from '../line-slot.ts'

export const RT_LINGER_HIDE_MS = 4000
const RT_MIC_ISSUE_MS = 5000
const SHOWN_TURNS_MAX = 12

type Shown = Required<Omit<RealtimeLineState, 'status' | 'error' | 'sessionId' | 'handsFree' | 'ambient'>>

/** What belongs to one connection. The turns and a reconnect outlast it. */
const QUIET = {
  muted: false,
  userPartial: '',
  capturing: false,
  pttTurnOpen: false,
  answering: false,
  notice: null,
  micLive: false,
  replyWindow: false,
  spokenLine: '',
} satisfies Partial<Shown>

interface LineViewDeps {
  slot: LineSlot
  jarn: Pick<Window['jarn'], 'islandUpdate' | 'endGuide'>
  taskActive(): boolean
}

/** What the island and the character show of the line. */
export class LineView {
  readonly #deps: LineViewDeps
  readonly #listeners = createListeners<[]>('live line view')
  #shown: Shown = { ...QUIET, turns: [], reconnecting: false }
  #ambient = true
  #onIsland = false
  #lingerTimer: ReturnType<typeof setTimeout> | undefined
  #noticeTimer: ReturnType<typeof setTimeout> | undefined

  /** Returns an unsubscribe function. */
  readonly onChange = this.#listeners.add

  /** An open device alone does not count: the media hold would turn the voice's answer down. */
  readonly isListening = (): boolean => {
    const { capturing, replyWindow, answering, spokenLine } = this.#shown
    const awaitsHandsFreeTurn = this.inConversation() && !answering && !spokenLine
    return capturing || replyWindow || awaitsHandsFreeTurn
  }

  readonly inConversation = (): boolean => this.#deps.slot.handsFree && this.#shown.micLive

  /** The character's pose; empty when the line gives it none. */
  readonly getPose = (): string => {
    const { capturing, replyWindow, spokenLine, answering } = this.#shown
    if (capturing || replyWindow) return 'listening'
    if (spokenLine) return 'speaking'
    return answering ? 'prompting' : ''
  }

  constructor(deps: LineViewDeps) {
    this.#deps = deps
  }

  get shown(): Readonly<Shown> {
    return this.#shown
  }

  /** Nobody is talking to the line, so the island does not show its view. */
  get ambient(): boolean {
    return this.#ambient
  }

  update(patch: Partial<Shown>): void {
    this.#shown = { ...this.#shown, ...patch }
    this.#publish()
    this.#scheduleLingerHide()
    this.#listeners.emit()
  }

  /** The user is talking to the line. */
  show(patch: Partial<Shown> = {}): void {
    this.#ambient = false
    this.update(patch)
  }

  /** Takes the view off the island. The line stays connected. */
  hide(): void {
    this.#ambient = true
    this.update({ turns: [] })
  }

  /** Hides the view, and lets the island leave unless it shows something else. */
  close(): void {
    const wasShown = !this.#ambient
    this.hide()
    if (wasShown && !this.#deps.taskActive()) withoutWaiting(this.#deps.jarn.endGuide)
  }

  addTurn({ role, text }: RealtimeTurn): void {
    // What an ambient line said would be stale by the time that the view is shown.
    if (!this.#ambient) this.update({ turns: [...this.#shown.turns, { role, text }].slice(-SHOWN_TURNS_MAX) })
  }

  showNotice(notice: string): void {
    clearTimeout(this.#noticeTimer)
    this.#noticeTimer = setTimeout(() => this.update({ notice: null }), RT_MIC_ISSUE_MS)
    this.update({ notice })
  }

  noteLineDown(): void {
    clearTimeout(this.#noticeTimer)
    if (this.#onIsland)
      this.send({
        lingerEndsAt: null,
        contextSharedAt: null,
        voiceTalking: false,
        readAlong: null,
        drawing: false,
      })
    this.update(QUIET)
  }

  /** Bypasses the controller's mirror, which is silent after a stop. */
  send(patch: IslandState): void {
    withoutWaiting(() => this.#deps.jarn.islandUpdate(patch))
  }

  #publish(): void {
    const { status, error, sessionId, handsFree } = this.#deps.slot
    const ambient = this.#ambient
    // The user never sees a line that they did not ask for connect or fail.
    const isShown = ambient ? status === 'live' : status !== 'ended' || this.#shown.reconnecting
    const line = { ...this.#shown, error, sessionId, handsFree, ambient }
    if (isShown) this.send({ realtime: { ...line, status: status === 'ended' ? 'connecting' : status } })
    else if (this.#onIsland) this.send({ realtime: null })
    this.#onIsland = isShown
  }

  #scheduleLingerHide(): void {
    const { slot, taskActive } = this.#deps
    clearTimeout(this.#lingerTimer)
    if (this.#ambient || slot.status !== 'live' || slot.handsFree) return
    this.#lingerTimer = setTimeout(() => {
      const { pttTurnOpen, answering, replyWindow, notice } = this.#shown
      const isInUse = pttTurnOpen || answering || replyWindow || notice || slot.session?.speaking
      if (isInUse || taskActive()) this.#scheduleLingerHide()
      else this.close()
    }, RT_LINGER_HIDE_MS)
  }
}
