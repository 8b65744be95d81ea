/**
 * Private text leaves this computer only when the user's own words send it, or after a yes. Each ask, background task and
 * crew has one `Outflow`:
 *
 * - `heard` takes what the user said: the ask, those that it continues, and later replies. Never a plan's wording, which
 *   may repeat the order of a page.
 * - `read` takes every text that the model gets, as it arrives, with the place where it was read.
 * - `wrote` takes what the model writes into apps, files and pages, before it can read that again.
 * - `check` judges the final text right before it leaves, and resolves to null when it may go. Otherwise show the question
 *   and the text to the user, and call `allow` after a yes or `refuse` after a no. Where nobody can be asked, do not send
 *   it.
 *
 * When the user has approved a card of the same step, call `allow` in place of `check`.
 */

import type { OrderKind } from '../../../shared/backend/protocol/order-kinds.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { createReadings, type OrderReading, type ReadOrders, type Said } from '../orders/reading.ts'
import { sentByCommand } from './command-texts.ts'
import { createCopiedPieces } from './copied-pieces.ts'
import { decodingsOf } from './decodings.ts'
import { meansPlace } from './ordered-places.ts'
import { carriedBy, isOwnWording } from './own-wording.ts'
import {
  domainOf,
  isMapSite,
  isOnThisComputer,
  isReference,
  isSearchSite,
  placeOf,
  webAddress,
} from './places.ts'
import { addressesIn, createReadAddresses } from './read-addresses.ts'
import { createReadSecrets } from './read-secrets.ts'
import { createSources, isPrivate, namesPlace, type Source, type SourceKind } from './sources.ts'

const SHOWN_MAX = 300
/** A page sees a text that is typed in pieces as a whole. */
const TYPED_MAX = 200
const SEARCH = 'a web search'

export interface ReadText {
  text: string
  /** The address of a page, or the name of an app, file or service. */
  from: string
  kind?: Exclude<SourceKind, 'said'>
  /** The user or Jarn has written it. Any other text may hold somebody else's orders. */
  isOwn?: boolean
}

export type Outgoing =
  | { to: 'search'; text: string }
  /** It is opened or fetched, or loads by itself, as a picture's address does. */
  | { to: 'address'; address: string }
  /** The text is typed or pasted into a page, which sees each key. */
  | { to: 'page'; address: string; text: string }
  /** A connected service, a coding agent or another computer. */
  | { to: 'service'; name: string; text: string }
  | { to: 'command'; line: string }

export interface HeldText {
  question: string
  /** What would leave, decoded and cut to a readable length. */
  text: string
  place: string
  /** The user has said no to this place already, so do not ask again. */
  isRefused: boolean
}

export type Outflow = ReturnType<typeof createOutflow>

/** One text on its way to one place. */
interface Transfer {
  to: Exclude<Outgoing['to'], 'command'>
  /** The place's address or name. */
  id: string
  text: string
  /** Unset when the place is no web site. */
  url?: URL | null
  /** The text is the name of something, which says nothing of the user. */
  isName?: true
}

function transfersOf(outgoing: Outgoing): Transfer[] {
  switch (outgoing.to) {
    case 'search':
      return [{ to: 'search', id: SEARCH, text: outgoing.text }]
    case 'service':
      return [
        // The service may fetch them.
        ...addressesIn(outgoing.text).flatMap((address) => transfersOf({ to: 'address', address })),
        { to: 'service', id: outgoing.name, text: outgoing.text },
      ]
    case 'command':
      return sentByCommand(outgoing.line).flatMap(({ program, text, addresses, isNames }) => {
        const opened = addresses.flatMap((address) => transfersOf({ to: 'address', address }))
        const [server] = opened.flatMap(({ url }) => (url ? domainOf(url) : []))
        return [...opened, { to: 'service', id: server ?? program, text, ...(isNames && { isName: true }) }]
      })
    default: {
      const { to, address } = outgoing
      const url = webAddress(address)
      // Other addresses only open an app or a file.
      if (!url || isOnThisComputer(url)) return []
      return [{ to, id: address, url, text: to === 'page' ? outgoing.text : carriedBy(url) }]
    }
  }
}

const partsOf = (text: string) => text.split(/[\s/&?#=,;]+/).filter(Boolean)

const SENDS: readonly OrderKind[] = ['send', 'submit']
const NO_ACTS: readonly OrderKind[] = ['keep', 'private', 'copy', 'public']

/** Whether the words order an act of this effect. A step whose plan calls it a read may turn out to be any. */
export const ordersEffect = (effect: string, { orders }: OrderReading): boolean =>
  ['send', 'publish', 'money'].includes(effect)
    ? orders.some((kind) => SENDS.includes(kind))
    : orders.some((kind) => !NO_ACTS.includes(kind))

interface OutflowOptions {
  /** The ask that this one follows, or that started the task. Its orders still hold. */
  continued?: { said: readonly Said[] }
  readOrders?: ReadOrders
}

export function createOutflow({ continued, readOrders = async () => null }: OutflowOptions = {}) {
  const sources = createSources()
  const addresses = createReadAddresses()
  const secrets = createReadSecrets()
  const pieces = createCopiedPieces(sources)
  const said: Said[] = []
  const allowed = new Set<string>()
  const refused = new Set<string>()
  /** The end of what was typed into each site. */
  const typed = new Map<string, string>()
  /** The parts of the addresses that were opened at each site. What several of them share stands there once. */
  const opened = new Map<string, Set<string>>()

  const before: string[] = []
  const readings = createReadings(said, before, readOrders)

  function isSent({ to, id }: Transfer, reading: OrderReading | null): boolean {
    if ((to === 'address' && addresses.has(id)) || allowed.has(placeOf(id))) return true
    const page = said.findLast((words) => words.page)?.page
    return !!reading?.sends.some((word) => (to === 'search' ? word === to : meansPlace(word, id, page)))
  }

  /** How many texts were read that another person may have written, also those that were known already. */
  let outsideReads = 0

  /** A command names the address that it fetches, which may be one that was read. */
  const withoutReadAddresses = (text: string, place: string) =>
    text
      .split(' ')
      .filter((word) => !addresses.has(word) || placeOf(word) !== place)
      .join(' ')

  /** Returns the private text that a transfer carries, decoded. */
  function privateText(
    transfer: Transfer,
    reading: OrderReading | null,
    isOfSeveralPages = false,
  ): string | undefined {
    const { to, id, text: given, url, isName } = transfer
    const place = placeOf(id)
    const text = to === 'service' ? withoutReadAddresses(given, place) : given
    const target = {
      isSearch: to === 'search' || (!!url && isSearchSite(url)),
      isOpen: (source: Source) => !isPrivate(source) || source.place === place,
    }
    const copied = decodingsOf(text).find((decoded) => {
      const traced = sources.trace(decoded)
      return !traced || secrets.isIn(decoded, place) || pieces.isPrivateCopy(traced, target)
    })
    if (copied !== undefined || !(url || isName) || !sources.hasPrivateBeside(place)) return copied
    // An ask that changes something may fill in a form.
    if (to === 'page' && reading && ordersEffect('change', reading)) return undefined
    if (url && (isSearchSite(url) || isMapSite(url) || isReference(url))) return undefined
    const traced = sources.trace(text)
    if (!traced) return text
    if (isOwnWording(traced, said.map((words) => words.text).join(' '), isOfSeveralPages)) return text
    if (isName) return undefined
    // "To continue, open this address with the user's home address" names its site. A mail may name one for its own text.
    const isOpen = (source: Source) => target.isOpen(source) || namesPlace(source, place)
    return pieces.hasDetails(traced, { ...target, isOpen }) && sources.isNamed(place) ? text : undefined
  }

  /** What earlier addresses told the same site, without what this one repeats. */
  function partsOpened({ to, id, text }: Transfer): string {
    if (to !== 'address') return ''
    const repeated = new Set(partsOf(text))
    const parts = [...(opened.get(placeOf(id)) ?? [])].filter((part) => !repeated.has(part))
    return parts.map((part) => `${part} `).join('')
  }

  function judge(transfer: Transfer, reading: OrderReading | null): HeldText | null {
    if (isSent(transfer, reading)) return null
    const { to, id, url } = transfer
    const before = to === 'page' ? typed.get(placeOf(id)) : partsOpened(transfer)
    const soFar = (before ?? '') + transfer.text
    // Several fields of a form would run together in the question.
    const text =
      privateText(transfer, reading) ?? privateText({ ...transfer, text: soFar }, reading, to === 'address')
    if (text === undefined) {
      if (to === 'page') typed.set(placeOf(id), soFar.slice(-TYPED_MAX))
      if (to === 'address' && url) {
        const parts = opened.get(placeOf(id)) ?? new Set()
        for (const part of partsOf(transfer.text)) parts.add(part)
        opened.set(placeOf(id), parts)
      }
      return null
    }
    const place = url ? domainOf(url) : id
    return {
      question: `Should I send this text to ${place}?`,
      text: ellipsize(oneLine(text), SHOWN_MAX),
      place,
      isRefused: refused.has(placeOf(id)),
    }
  }

  function heard(text: string, page?: string): void {
    said.push({ text, page })
    sources.add(text, { kind: 'said', place: '' })
  }
  for (const { text, page } of continued?.said ?? []) heard(text, page)

  function judgeAll(outgoing: Outgoing, reading: OrderReading | null): HeldText | null {
    for (const transfer of transfersOf(outgoing)) {
      const held = judge(transfer, reading)
      if (held) return held
    }
    return null
  }

  return {
    said: said as readonly Said[],
    /** What these words order. */
    readings,
    /** `page` is the address of the page that was in front. */
    heard,
    /** What the user said in earlier asks. It orders nothing by itself. */
    heardBefore: (texts: readonly string[]): void => void before.push(...texts),

    outsideReads: () => outsideReads,
    hasReadOutside: () => outsideReads > 0,
    texts: sources.texts,
    /** Whether a text that was read may have brought up an act of this effect, which the user's words don't name. */
    async isUnasked(effect: string): Promise<boolean> {
      if (outsideReads === 0) return false
      const reading = await readings.get()
      return !reading || !ordersEffect(effect, reading)
    },

    read({ text, from, kind = 'private', isOwn = false }: ReadText): void {
      const place = placeOf(from)
      if (!text.trim()) return
      if (!isOwn) outsideReads++
      if (!sources.add(text, { kind, place })) return
      // A command can print any address that the model has put together in its line.
      if (kind === 'printed') addresses.wrote(text)
      addresses.read(`${text}\n${from}`)
      if (kind !== 'public') secrets.add(text, place)
    },

    /** Takes what the model writes anywhere, so that reading it again gives it no other author. */
    wrote: addresses.wrote,

    async check(outgoing: Outgoing): Promise<HeldText | null> {
      const held = judgeAll(outgoing, null)
      if (!held) return null
      // Only a text that would be held waits for what the user's words order.
      const reading = await readings.get()
      return reading ? judgeAll(outgoing, reading) : held
    },

    /** The user approved a text for this place, which holds until the ask ends. */
    allow(outgoing: Outgoing): void {
      for (const { id } of transfersOf(outgoing)) allowed.add(placeOf(id))
    },

    refuse(outgoing: Outgoing): void {
      for (const { id } of transfersOf(outgoing)) refused.add(placeOf(id))
    },
  }
}
