import { wordSet } from '../../../../shared/util/words.ts'

type PathStep = string | number

const DESTINATIONS = wordSet(
  `to cc bcc recipient recipients receiver email emails mail address addresses phone channel channels chat dm
  conversation thread room user users member members assignee assignees attendee attendees invitee invitees
  participant participants guest guests contact contacts team group workspace organization org owner project repo repository database parent
  folder board calendar account domain host site url uri link webhook destination target audience segment`,
)
const NOT_WORDS = wordSet(
  `id ids uuid guid key slug url uri link href date time datetime timezone at due start end from until duration
  locale language currency type kind status state stage priority severity color colour icon format mime encoding
  hash sha ref branch token cursor limit offset page version code amount price quantity count number size mode
  visibility role permission order sort field operator`,
)

/** Splits the name of an argument or a tool into lower-case words. */
export const nameWords = (name: string): string[] =>
  name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .match(/[a-z\d]+/g) ?? []

/** Whether the argument says who or what a write reaches. */
export const isDestinationKey = (key: string): boolean =>
  nameWords(key).some((word) => DESTINATIONS.has(word))

/** Whether the argument holds a code, a date or a choice instead of the user's words. */
export const isCodeKey = (key: string): boolean => NOT_WORDS.has(nameWords(key).at(-1) ?? '')

export const textKeys = (path: readonly PathStep[]): string[] =>
  path.filter((step) => typeof step === 'string')
