/*
 * Keeps the ask that a live voice line has open and turns later speech into something runnable.
 * Each user turn goes through record, which expires an old goal, ties Jarn's preceding line to the
 * turn as an offer, and files the turn as the goal or a correction of it. resolution and context
 * then read that state for one turn number: the first folds corrections into a single ask, the
 * second falls back to an envelope of all the turns. consume closes the goal but remembers it
 * briefly, so that a late correction still has something to bind to.
 */
import type { CorrectionOptions } from '../../../../shared/asks/corrections/replace-object.ts'
import { writeEnvelope } from '../../../../shared/asks/envelope.ts'
import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { isBackchannel } from '../../spoken-turns/bind-bare-reply.ts'
import {
  type GoalOutcome,
  type Resolution,
  resolveCorrection,
} from '../../spoken-turns/resolve-correction.ts'
import {
  isBareAssent,
  isCorrectionTurn,
  isCutOffFragment,
  proposalIn,
  refersBack,
  startsFreshGoal,
} from '../../spoken-turns/turn-kinds.ts'

export const OPEN_GOAL_TTL_MS = 120_000
const WINDOW_MS = 300_000
const RECENT_MS = 120_000
const MAX_TURN_CHARS = 8000
const MAX_CORRECTIONS = 6

interface Said {
  text: string
  at: number
}

/** A user's turn, with the live line's commit sequence number. */
interface Turn extends Said {
  seq: number
}

/** One counter orders the user's turns and Jarn's lines, since their times may be equal. */
interface Stamped extends Said {
  stamp: number
}

/**
 * The first turn stays even when it is cut off, because the later turns need a goal to attach to.
 */
const withoutFragments = (turns: Turn[]) =>
  turns.filter((turn, at) => at === 0 || !isCutOffFragment(turn.text))

/** The open ask of the live voice line, with the corrections spoken after it and what Jarn last said. */
export class PendingVoiceGoal {
  #original?: Turn
  #corrections: Turn[] = []
  #stamp = 0
  #lastUser?: Stamped
  #lastAssistant?: Stamped
  /** Jarn's line that stood as an offer when the user's turn `seq` was recorded. */
  #proposalFor?: { seq: number; text: string }
  /** Jarn's line that "it" points at, and the user's question that the line answered. */
  #referent: { answer?: string; question?: string } = {}
  /**
   * Here `at` is the time of consumption, not of speech, so the two minutes of
   * recentlyConsumedGoal run from when the goal was taken.
   */
  #consumedGoal?: Said & Required<GoalOutcome>

  record(said: string, seq: number, now = Date.now()): void {
    const turn = { text: said.trim().slice(0, MAX_TURN_CHARS), seq, at: now }
    if (!turn.text) return
    this.#expire(seq, now)
    const asked = this.#lastUser
    this.#lastUser = { text: turn.text, at: now, stamp: ++this.#stamp }
    // This has to precede #place, which fills an empty #original and would make the condition
    // false.
    if (!this.#original) this.#noteAnswerBefore(asked, now)
    // Recording the same turn again must keep its offer: by then #lastUser carries a newer stamp
    // than Jarn's line, and the test below would discard it.
    if (this.#proposalFor?.seq !== seq) {
      const line = this.#lastAssistant
      // Only a line spoken since the previous user turn stands. With user 1, Jarn 2, user 3, the
      // line passes as 2 > 1; a further user turn with no new line compares 2 > 3 and gets no
      // offer.
      const stands = line && line.stamp > (asked?.stamp ?? 0) && now - line.at < WINDOW_MS
      this.#proposalFor = stands ? { seq, text: line.text } : undefined
    }
    this.#place(turn)
  }

  noteAssistantLine(text: string, now = Date.now()): void {
    if (text.trim()) this.#lastAssistant = { text: text.trim(), at: now, stamp: ++this.#stamp }
  }

  /** What to run in the place of turn `seq`, if it corrects, accepts or insists on something. */
  resolution(seq: number, now = Date.now(), options: CorrectionOptions = {}): Resolution {
    const turns = this.#turnsUpTo(seq, now)
    if (turns.length === 0) return { kind: 'none', reason: 'no turn recorded' }
    // #turnsUpTo has already left out higher numbers, so this is reached when turn `seq` itself is
    // not held, for example because #place skipped it.
    if (turns.at(-1)!.seq !== seq) return { kind: 'none', reason: 'a later turn exists' }
    const texts = withoutFragments(turns).map(({ text }) => text)
    const latest = texts.pop()!
    const offer = this.#offerFor(seq)
    const offers = offer ? [offer] : []

    // For turns A, B, C the latest is C, the original A and the corrections [B]. A lone turn
    // leaves this list empty and is bound to the consumed goal or the offer instead.
    const [original, ...corrections] = texts
    if (original) {
      let goal = original
      for (const correction of corrections) {
        const folded = resolveCorrection(goal, correction, [], {}, options)
        // Each correction applies to the result of the one before. A turn that yields no ask may
        // be skipped only if it is a backchannel, a "wait" or a "no"; otherwise the folded goal
        // could miss something the user said.
        if (folded.kind === 'ask') goal = folded.ask
        else if (!isBackchannel(correction) && !['wait', 'no'].includes(plainReply(correction) ?? ''))
          return { kind: 'none', reason: 'an earlier turn that only the model can place' }
      }
      return resolveCorrection(goal, latest, offers, {}, options)
    }
    const consumed = this.recentlyConsumedGoal(now)
    if (!consumed && !offer) return { kind: 'none', reason: 'a single turn with nothing to bind' }
    return resolveCorrection(consumed, latest, offers, consumed ? this.consumedOutcome() : {}, options)
  }

  /** Returns the resolved ask or the voice envelope of turn `seq`, or nothing when the turn stands by itself. */
  context(seq: number, now = Date.now()): string | undefined {
    const all = this.#turnsUpTo(seq, now)
    if (all.at(-1)?.seq !== seq) return undefined
    const turns = withoutFragments(all)
    const latest = turns.at(-1)!
    const assents = isBareAssent(latest.text)

    if (!assents && isCorrectionTurn(latest.text) && (turns.length > 1 || this.recentlyConsumedGoal(now))) {
      const resolved = this.resolution(seq, now)
      if (resolved.kind !== 'none') return resolved.kind === 'ask' ? resolved.ask : undefined
    }

    const texts = turns.map(({ text }) => text)
    const referent = texts.some(refersBack) ? this.#referent.answer : undefined
    // This counts `all`, so a goal followed by a mere fragment still gets an envelope.
    if (all.length < 2 && !referent) return undefined
    const { question = '' } = this.#referent
    // The proposal is given only if the newest turn survived the fragment filter; otherwise
    // `latest` is an older turn, to which the offer of `seq` does not belong.
    return writeEnvelope(texts, {
      referent,
      asked: referent && !texts.includes(question) ? question : undefined,
      proposal: assents && latest.seq === seq ? proposalIn(this.#offerFor(seq) ?? '') : undefined,
    })
  }

  /** Notes that a task or an answer took the goal up to turn `seq`. */
  consume(seq: number, now = Date.now()): void {
    // Corrections are filtered before the shift below, so the oldest turn after `seq` becomes the
    // new goal. With goal 3 and corrections 4 and 6, consume(4) leaves 6 as the goal.
    this.#corrections = this.#corrections.filter((turn) => turn.seq > seq)
    if (this.#original && this.#original.seq <= seq) {
      this.#consumedGoal = { text: this.#original.text, at: now, status: 'started' }
      this.#original = this.#corrections.shift()
    }
    if (this.#proposalFor && this.#proposalFor.seq <= seq) this.#proposalFor = undefined
    if (!this.#original) this.#referent = {}
  }

  noteTaskEnded(): void {
    if (this.#consumedGoal) this.#consumedGoal.status = 'ended'
  }

  lastAssistantTurn(): Said | undefined {
    return this.#lastAssistant && { text: this.#lastAssistant.text, at: this.#lastAssistant.at }
  }

  lastAssistantLine(now = Date.now()): string | undefined {
    return this.#lastAssistant && now - this.#lastAssistant.at < RECENT_MS
      ? this.#lastAssistant.text
      : undefined
  }

  recentlyConsumedGoal(now = Date.now()): string | undefined {
    return this.#consumedGoal && now - this.#consumedGoal.at < RECENT_MS ? this.#consumedGoal.text : undefined
  }

  consumedOutcome(): GoalOutcome {
    return { status: this.#consumedGoal?.status }
  }

  consumedGoalFinished(now = Date.now()): boolean {
    return this.recentlyConsumedGoal(now) !== undefined && this.#consumedGoal?.status === 'ended'
  }

  #expire(seq: number, now: number): void {
    if (!this.#original || this.#original.seq === seq) return
    // The lifetime restarts with each correction: a goal at 0 s corrected at 110 s is still open
    // at 220 s, and expires at 230 s if nothing follows.
    const newest = Math.max(this.#original.at, ...this.#corrections.map(({ at }) => at))
    if (now - newest < OPEN_GOAL_TTL_MS) return
    this.#original = undefined
    this.#corrections = []
  }

  #place(turn: Turn): void {
    if (!this.#original || this.#original.seq === turn.seq) {
      this.#original = turn
      return
    }
    const offer = this.#offerFor(turn.seq)
    // A bare assent to a line that proposes nothing adds no content, so the goal and its
    // corrections stay as they were.
    if (offer && isBareAssent(turn.text) && !proposalIn(offer)) return
    if (startsFreshGoal(turn.text)) {
      this.#original = turn
      this.#corrections = []
      this.#noteAnswerBefore(undefined, turn.at)
      return
    }
    // A turn recorded twice replaces its earlier text. Sorting by `seq` keeps the order of speech
    // even if transcripts arrive out of order, and the slice then drops the oldest.
    const others = this.#corrections.filter(({ seq, at }) => seq !== turn.seq && turn.at - at < WINDOW_MS)
    this.#corrections = [...others, turn].sort((one, other) => one.seq - other.seq).slice(-MAX_CORRECTIONS)
  }

  #noteAnswerBefore(asked: Stamped | undefined, now: number): void {
    const answer = this.lastAssistantLine(now)
    // Stamps decide whether Jarn's line came after the question, since both may carry the same
    // time.
    const wasAnswered =
      answer && asked && asked.stamp < this.#lastAssistant!.stamp && now - asked.at < WINDOW_MS
    const isQuestion = wasAnswered && !isBareAssent(asked.text) && !isCutOffFragment(asked.text)
    this.#referent = { answer, question: isQuestion ? asked.text : undefined }
  }

  #offerFor(seq: number): string | undefined {
    return this.#proposalFor?.seq === seq ? this.#proposalFor.text : undefined
  }

  #turnsUpTo(seq: number, now: number): Turn[] {
    if (!this.#original || this.#original.seq > seq) return []
    return [
      this.#original,
      ...this.#corrections.filter((turn) => turn.seq <= seq && now - turn.at < WINDOW_MS),
    ]
  }
}
