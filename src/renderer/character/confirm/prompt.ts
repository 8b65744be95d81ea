import { extractCommandFromPrompt } from '../../../shared/answers/prompt-command.ts'
import type { ConfirmDetail } from '../../../shared/island/records.ts'
import type { ConfirmCard } from '../../../shared/loop/events.ts'
import type { PendingConfirm } from '../../../shared/loop/request.ts'
import { commonDir } from '../../../shared/loop/wording/confirm/items.ts'
import { confirmServiceOf } from '../../../shared/loop/wording/confirm/service.ts'
import { movesToTrash, spokenConfirm } from '../../../shared/loop/wording/confirm/spoken.ts'
import { confirmVerbOf } from '../../../shared/loop/wording/confirm/verb.ts'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'
import { speakableUrls } from '../task/questions/web-addresses.ts'

export const LOOP_CONFIRM_CHOICES = ['Yes', 'No'] as const
export const SHOW_MORE_CHOICE = 'Show more'
export const CONFIRM_QUESTION_MAX = 200
const PREVIEW_QUOTE_MAX = 140

/** The loop's ids for windows, tabs and sessions mean nothing to the user. */
const HANDLE_RE = /^(?:[wts]\d+|front)$/
const CANCEL_LEAD_RE = /^cancel\b/i

const TOOL_CHANNEL: Readonly<Record<string, string>> = {
  computer: 'On screen',
  open: 'On screen',
  files: 'Files',
  service: 'Connected service',
  session: 'Terminal',
  run: 'Terminal',
  delegate: 'Background task',
  projects: 'Project',
  memory_write: 'Memory',
}

/** One page of a confirm card. */
export interface ConfirmPrompt {
  question: string
  spoken: string
  choices: string[]
  /** The index of the first item that is not shown yet; null on the last page. */
  next: number | null
}

const QUOTED_MESSAGE_RE = /^(?<question>.+?\?) (?<message>".*")$/s

const stripTrailingPunct = (text: string) => text.trim().replace(/[\s.,;:!?…]+$/, '')
const lowerFirst = (text: string) => text.charAt(0).toLowerCase() + text.slice(1)
const shownTarget = ({ target = '' }: ConfirmCard) => (HANDLE_RE.test(target) ? '' : target)
const toTarget = (card: ConfirmCard) => (shownTarget(card) ? ` to ${shownTarget(card)}` : '')

/** `total` exceeds the number of items when the loop lists only the first ones. */
function itemsQuestion(
  effect: string,
  items: readonly string[],
  start = 0,
  total = items.length,
): Pick<ConfirmPrompt, 'question' | 'next'> {
  const stripped = items.map((item) => stripTrailingPunct(item) || item)
  const only = total === 1 ? (stripped[0] ?? '') : ''
  const { verb, kind } = confirmVerbOf(effect, only)
  const { dir, names } = commonDir(stripped)
  const from = Math.max(0, Math.min(start, names.length - 1))

  function page(end: number): string {
    const shown = names.slice(from, end).join(', ')
    const left = total - end
    if (from > 0)
      return `(${from + 1}–${end} of ${total}) ${shown}${left > 0 ? ', …' : ''}. Okay to ${verb} all ${total}?`
    if (kind === 'cancel' && CANCEL_LEAD_RE.test(only)) return `Okay to ${lowerFirst(only)}?`
    const what = `${total === 1 ? 'this' : `all ${total}`}${dir && ` in ${dir}`}`
    return `Okay to ${verb} ${what}: ${shown}${left > 0 ? `, and ${left} more` : ''}?`
  }

  let end = from + 1
  while (end < names.length && page(end + 1).length <= CONFIRM_QUESTION_MAX) end += 1
  return { question: page(end).slice(0, CONFIRM_QUESTION_MAX), next: end < names.length ? end : null }
}

function confirmQuestion(card: ConfirmCard): string {
  const preview = stripTrailingPunct(card.preview).slice(0, PREVIEW_QUOTE_MAX)
  const { verb, kind } = confirmVerbOf(card.effect, preview)
  const service = kind === 'cancel' ? confirmServiceOf(preview, shownTarget(card)) : ''
  let action = `${kind === 'billing' ? verb : `${verb} this`}${toTarget(card)}${preview && `: "${preview}"`}`
  if (kind === 'cancel' && CANCEL_LEAD_RE.test(preview)) action = lowerFirst(preview) + toTarget(card)
  else if (service) action = `cancel ${service}`
  return `Okay to ${action}?`.slice(0, CONFIRM_QUESTION_MAX)
}

export function confirmDetailOf(card: ConfirmCard): ConfirmDetail {
  const { effect, items = [], recipient, untrusted } = card
  const target = shownTarget(card)
  const body = card.preview.trim()
  const question = card.question?.trim() ?? ''
  const tool = card.tool.trim()
  // A fact to forget may tell of a payment or a cancellation.
  const subject = tool === 'memory_write' ? '' : body || question || items[0] || ''
  const { title, verb, kind } = confirmVerbOf(effect, subject)

  function summaryOf(): string {
    if (question) return question
    if (movesToTrash(card)) return spokenConfirm(card)
    if (items.length > 0) return itemsQuestion(effect, items, 0, card.items_total).question
    const service = kind === 'cancel' ? confirmServiceOf(body, target) : ''
    if (service) return `Okay to cancel ${service}?`
    return `Okay to ${kind === 'billing' ? verb : `${verb} this`}${toTarget(card)}?`
  }

  const summary = summaryOf()
  // A files step that replaces a file has a question of its own, and moves nothing to the Trash.
  const isTrashed = movesToTrash(card) && summary.endsWith(spokenConfirm(card))
  return {
    title: isTrashed ? 'Move to the Trash' : title,
    summary,
    effect,
    ...(tool && { channel: Object.hasOwn(TOOL_CHANNEL, tool) ? TOOL_CHANNEL[tool] : tool }),
    ...(target && { target }),
    ...(recipient && { recipient }),
    ...(body && { body }),
    ...(items.length > 0 && { items }),
    ...(untrusted && { untrusted }),
  }
}

/** Puts the paths into backticks, in which the voice takes them as a whole. */
function withMarkedPaths(text: string, paths: readonly string[] = []): string {
  if (paths.length === 0) return text
  // A folder must not match inside the path of its file.
  const longestFirst = paths.toSorted((a, b) => b.length - a.length).map(escapeRegExp)
  // A command at the end is not said.
  const said = extractCommandFromPrompt(text)?.lead ?? text
  return said.replace(new RegExp(`(?:${longestFirst.join('|')})(?![\\w/])`, 'g'), '`$&`')
}

export function confirmCard(card: ConfirmCard, start = 0): ConfirmPrompt {
  const choices: string[] = [...LOOP_CONFIRM_CHOICES]
  const own = card.question?.trim()
  if (own) {
    // A quotation at the end would be left out as a command.
    const spoken =
      card.effect === 'send' ? own.replace(QUOTED_MESSAGE_RE, 'Your message: $<message> $<question>') : own
    return { question: own, spoken: withMarkedPaths(spoken, card.spaced_paths), choices, next: null }
  }
  if (!card.items?.length) {
    const question = confirmQuestion(card)
    return { question, spoken: speakableUrls(question), choices, next: null }
  }
  const { question, next } = itemsQuestion(card.effect, card.items, start, card.items_total)
  if (next !== null) choices.push(SHOW_MORE_CHOICE)
  return { question, spoken: start === 0 ? spokenConfirm(card) : question, choices, next }
}

/** Describes an open card to the ask that the user makes instead of answering it. */
export function buildPendingConfirmSnapshot(card: ConfirmCard, resumeTurn = 0): PendingConfirm {
  const destination = shownTarget(card)
  return {
    askId: card.ask_id,
    step: card.step,
    preview: card.preview.trim(),
    question: confirmCard(card).question,
    effect: card.effect,
    ...(destination && { destination }),
    ...(Number.isFinite(resumeTurn) && resumeTurn >= 0 && { resumeTurn: Math.floor(resumeTurn) }),
  }
}
