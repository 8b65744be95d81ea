/*
 * Turns a confirm request into a promise that settles with the user's answer, or with null when
 * none came. Each request becomes a card and a waiter keyed by its confirm id, and is enqueued in
 * the arbiter; the effects that come back send cards, run timers and resolve promises. All changes
 * to the arbiter state pass through `dispatch`, which may run again inside itself. The waiters and
 * that state describe the same cards, so both must be updated together.
 */
import { randomUUID } from 'node:crypto'
import {
  CONFIRM_TIMEOUT_MS,
  type ConfirmCard,
  type GuideEvent,
  type LoopEvent,
  PREVIEW_MAX,
} from '../../../../shared/loop/events.ts'
import { mapStrings } from '../../../../shared/loop/plan/references.ts'
import { boundItems, countItems } from '../../../../shared/loop/wording/confirm/items.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { inReadingOrder } from '../../../../shared/util/reading-order.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import type { ConfirmRequest } from '../turn/deps.ts'
import {
  type ArbiterEffect,
  type ArbiterEvent,
  INITIAL_ARBITER_STATE,
  reduceConfirmArbiter,
} from './arbiter.ts'

interface LoopBridgeDeps {
  /** Returns whether the character window received the event. */
  send(event: LoopEvent): boolean
  uuid?(): string
  confirmTimeoutMs?: number
  onConfirmExpired?(askId: string): void
}

interface Waiter {
  card: ConfirmCard
  /** Set once the card is on screen. */
  timer?: NodeJS.Timeout
  /**
   * Resolves the promise that `confirm` returned.
   */
  settle(approved: boolean | null): void
}

function cardOf(
  confirm_id: string,
  {
    ask_id,
    step,
    preview,
    question,
    spaced_paths = [],
    items = [],
    recipient,
    speak,
    untrusted,
  }: ConfirmRequest,
): ConfirmCard {
  // The total is taken from the full request, so the card can say how many items there are when
  // the list was cut. `items_total` is left out when all of them are listed.
  const listed = boundItems(items)
  const total = countItems(items)
  const card: ConfirmCard = {
    ask_id,
    kind: 'confirm',
    confirm_id,
    step: step.id,
    tool: step.tool,
    effect: step.effect,
    ...(step.target && { target: step.target }),
    preview: preview.slice(0, PREVIEW_MAX),
    ...(question && { question: question.slice(0, PREVIEW_MAX) }),
    ...(spaced_paths.length > 0 && { spaced_paths }),
    ...(listed.length > 0 && { items: listed }),
    ...(total > listed.length && { items_total: total }),
    ...(recipient && { recipient }),
    ...(question && speak && { speak: true }),
    ...(untrusted && { untrusted: true }),
  }
  // Done on the finished card, so that names inside the question and the items are covered as well
  // as the preview.
  return mapStrings(card, inReadingOrder)
}

export type LoopBridge = ReturnType<typeof createLoopBridgeMain>

/** Sends the loop's events and confirm cards to the character window, and takes its replies. */
export function createLoopBridgeMain(deps: LoopBridgeDeps) {
  const { uuid = randomUUID, confirmTimeoutMs = CONFIRM_TIMEOUT_MS } = deps
  const waiters = new Map<string, Waiter>()
  let state = INITIAL_ARBITER_STATE

  // A throw counts as not delivered, so callers need to handle only one kind of failure.
  function send(event: LoopEvent): boolean {
    try {
      return deps.send(event)
    } catch {
      return false
    }
  }

  function present(confirmId: string): void {
    const waiter = waiters.get(confirmId)
    if (!waiter) return
    const expire = () => dispatch({ type: 'timeout', confirmId })
    // The time starts here, not when the request was made, so waiting in the queue costs a card
    // nothing. `unref` keeps a pending card from holding the process open.
    waiter.timer = setTimeout(expire, confirmTimeoutMs).unref()
    // An undelivered card can get no answer, so it expires now instead of blocking the queue for
    // the whole timeout. This dispatches while the outer `dispatch` is still running.
    if (!send(waiter.card)) expire()
  }

  function settle({ confirmId, askId, approved, reason }: Extract<ArbiterEffect, { type: 'settle' }>): void {
    const waiter = waiters.get(confirmId)
    if (!waiter) return
    // Removed before any callback runs, so a second settlement of the same id finds no waiter and
    // `hasCard` no longer counts it.
    waiters.delete(confirmId)
    clearTimeout(waiter.timer)
    // A missing timer means the card was never presented, so the page has nothing to close. No
    // closing event follows the user's own answer either.
    if (waiter.timer && reason !== 'user')
      send({ ask_id: askId, kind: 'confirm_closed', confirm_id: confirmId })
    waiter.settle(approved)
    try {
      if (reason === 'timeout') deps.onConfirmExpired?.(askId)
    } catch {
      // The next card must still be presented.
    }
  }

  // Carries out the effects in the arbiter's order. If presenting `c1` fails, the nested call
  // settles `c1` and presents `c2` before the outer loop goes on; with the old state still in
  // place, it would work from a queue without `c1`.
  function dispatch(event: ArbiterEvent): void {
    const next = reduceConfirmArbiter(state, event)
    // Stored first, because an effect may dispatch again.
    state = next.state
    for (const effect of next.effects) {
      if (effect.type === 'present') present(effect.entry.confirmId)
      else settle(effect)
    }
  }

  return {
    emit(event: LoopEvent): void {
      send(event)
    },

    /** Resolves to null when the card timed out or was withdrawn. */
    confirm(request: ConfirmRequest): Promise<boolean | null> {
      const card = cardOf(uuid(), request)
      return new Promise((resolve) => {
        // Must come before the dispatch, which can present the card at once and looks up its
        // waiter by id. Without it the card would not be sent and the promise would stay open.
        waiters.set(card.confirm_id, { card, settle: resolve })
        dispatch({
          type: 'enqueue',
          entry: {
            confirmId: card.confirm_id,
            askId: card.ask_id,
            source: 'loop_gate',
            prompt: card.question ?? card.preview,
            danger: card.effect,
            createdAt: Date.now(),
          },
        })
      })
    },

    /** Takes the page's unchecked reply. Returns whether it answered the card on screen. */
    onConfirmReply(reply: unknown): boolean {
      // A reply that is not an object leaves all three fields undefined and so fails the id check
      // below.
      const { ask_id, confirm_id, yes } = asObject(reply) ?? {}
      const { active } = state
      if (!active || confirm_id !== active.confirmId || ask_id !== active.askId) return false
      // Anything but the boolean `true` is a refusal, including `1` and `'true'`.
      dispatch({ type: 'resolve', confirmId: active.confirmId, approved: yes === true })
      return true
    },

    // Covers both the card on screen and the queued ones of this ask; their promises resolve to
    // null.
    withdraw: (askId: string) => dispatch({ type: 'abort_ask', askId }),

    /** Whether a card of the ask is on screen or queued. */
    hasCard: (askId: string) => [...waiters.values()].some(({ card }) => card.ask_id === askId),

    /** Tells the character window to start a guide when the ask ends. Resolves to null when it cannot. */
    async runGuide(request: Omit<GuideEvent, 'kind'>, signal: AbortSignal): Promise<ToolReceipt | null> {
      const { ask_id, action, text, app, stops } = request
      const event: GuideEvent = {
        ask_id,
        kind: 'guide',
        action,
        text,
        ...(app && { app }),
        ...(stops?.length ? { stops } : {}),
      }
      // The abort is tested first, so an ask that has already been stopped sends no guide to the
      // page.
      if (signal.aborted || !send(event)) return null
      const name = action === 'tour' ? 'tour' : 'walkthrough'
      return {
        ok: true,
        out: `the ${name} starts on ${app || 'the screen'} as soon as this ask ends: end the plan with this step`,
      }
    },
  }
}
