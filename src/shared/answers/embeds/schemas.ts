/*
 * Defines the shape of every mini app and joins the shapes into one union that is told apart by
 * `kind`. The field helpers do the cleaning, so parsing returns converted values and not just a
 * verdict. A field made with `text` must be there, or its record is refused; the `OrEmpty` helpers
 * fall back to an empty text or list, and the optional ones leave the field unset. Inside a list,
 * a refused entry is dropped and the others stay. `writtenEmbed` has to run first, since these
 * schemas know only one name for each field.
 */
import { z } from 'zod'
import { ITEMS_MAX } from '../visuals/lists.ts'
import {
  color,
  flag,
  icon,
  image,
  link,
  list,
  listOrEmpty,
  number,
  optional,
  optionalText,
  percent,
  prose,
  text,
  textOrEmpty,
  timeZone,
  wholeNumber,
} from './fields.ts'

/**
 * The order matters: a parcel's `stage` is a position in this list counted from 1, so 2 means
 * "Shipped". The patterns in `stageOf` follow the same order, and a new stage needs a change in
 * both places.
 */
export const PACKAGE_STAGES = ['Ordered', 'Shipped', 'Out for delivery', 'Delivered']
/**
 * 359,999 seconds, which is 99:59:59, the longest time that fits two digits for the hours.
 */
const TIMER_MAX_SECONDS = 100 * 3600 - 1
/** No factor converts between the scales, since their zeros differ. */
const TEMPERATURE_SCALE = /°\s*[CF]\b|\b(?:Celsius|Fahrenheit|Kelvin)\b/i

/**
 * A calendar without events is valid and gets an empty list. An event needs only its title; a
 * missing time becomes an empty text.
 */
const calendar = z.object({
  kind: z.literal('calendar'),
  title: optionalText(),
  dateLabel: optionalText(60),
  monthLabel: optionalText(12),
  dayNumber: optionalText(4),
  actionUrl: link,
  actionLabel: optionalText(32),
  events: listOrEmpty(
    z.object({
      title: text(),
      time: textOrEmpty(40),
      duration: optionalText(24),
      location: optionalText(),
      calendar: optionalText(40),
      attendees: optional(list(text(60), 12)),
      color,
      joinUrl: link,
    }),
    ITEMS_MAX,
  ),
})

const email = z.object({
  kind: z.literal('email'),
  from: text(),
  fromEmail: optionalText(),
  to: optionalText(),
  time: optionalText(40),
  unread: flag,
  subject: textOrEmpty(200),
  preview: textOrEmpty(800),
  attachments: optional(list(text(80), 6)),
  replyPrompt: optionalText(300).describe('the ask that its Reply button sends'),
  actionUrl: link,
})

/**
 * Both bounds are inclusive. Each coordinate is checked by itself, so code that places a pin has
 * to test for both.
 */
const map = z.object({
  kind: z.literal('map'),
  title: text(),
  address: optionalText(200),
  latitude: optional(number.refine((degrees) => Math.abs(degrees) <= 90)),
  longitude: optional(number.refine((degrees) => Math.abs(degrees) <= 180)),
  distance: optionalText(24),
  travelTime: optionalText(24),
  url: link,
})

/**
 * Temperatures are texts, so "9°" keeps its sign and a plain 9 becomes "9". Without `temp` the
 * whole app is refused, and a forecast slot needs both its label and its temperature.
 */
const weather = z.object({
  kind: z.literal('weather'),
  location: textOrEmpty(),
  temp: text(16),
  condition: textOrEmpty(60),
  icon,
  high: optionalText(16),
  low: optionalText(16),
  feelsLike: optionalText(16),
  humidity: optionalText(16),
  wind: optionalText(24),
  forecast: optional(list(z.object({ label: text(16), temp: text(16), icon, low: optionalText(16) }), 8)),
})

/**
 * An unusable length becomes 0 and doesn't refuse the timer, so readers of `seconds` must handle
 * 0.
 */
const timer = z.object({
  kind: z.literal('timer'),
  mode: optionalText(16).describe(
    '"stopwatch" counts up; neither kind rings, and both end when the answer closes',
  ),
  seconds: wholeNumber(0, TIMER_MAX_SECONDS).catch(0),
  label: textOrEmpty(60),
  autoStart: flag,
})

/**
 * The label and the unit of a conversion are tested together, so naming a temperature scale in
 * either one drops that entry. Multiplying 20 °C by 1.8 would show 36 °F, while the right value is
 * 68 °F. The result and the other conversions stay.
 */
const calculator = z.object({
  kind: z.literal('calculator'),
  title: optionalText(),
  expression: optionalText(200),
  result: text(),
  inputValue: optional(number),
  inputUnit: optionalText(24),
  conversions: optional(
    list(
      z
        .object({
          label: textOrEmpty(40),
          factor: number.describe('times inputValue; not for temperatures'),
          unit: textOrEmpty(24),
        })
        .refine(({ label, unit }) => !TEMPERATURE_SCALE.test(`${label} ${unit}`)),
      6,
    ),
  ),
  note: optionalText(240),
})

const checklist = z.object({
  kind: z.literal('checklist'),
  title: textOrEmpty(),
  items: listOrEmpty(z.object({ text: prose(200), done: flag, tag: optionalText(24) }), ITEMS_MAX),
})

/**
 * Only the two airport codes can refuse a flight by their absence.
 */
const flight = z.object({
  kind: z.literal('flight'),
  airline: textOrEmpty(60),
  flightNumber: textOrEmpty(16),
  status: textOrEmpty(40),
  terminal: optionalText(16),
  gate: optionalText(16),
  url: link,
  fromCode: text(8),
  departTime: textOrEmpty(40),
  fromCity: optionalText(60),
  toCode: text(8),
  arriveTime: textOrEmpty(40),
  toCity: optionalText(60),
  progress: percent,
})

/**
 * `package` is reserved in modules, so the constant has another name than its kind. An unusable
 * stage falls back to 1, the first entry of `PACKAGE_STAGES`.
 */
const parcel = z.object({
  kind: z.literal('package'),
  item: optionalText(),
  carrier: text(40),
  trackingNumber: optionalText(60),
  status: textOrEmpty(40),
  url: link,
  stage: wholeNumber(1, PACKAGE_STAGES.length)
    .catch(1)
    .describe(`from 1: ${PACKAGE_STAGES.join(', ')}`),
  eta: optionalText(40),
  lastLocation: optionalText(),
})

const contact = z.object({
  kind: z.literal('contact'),
  name: text(),
  role: optionalText(),
  company: optionalText(),
  location: optionalText(),
  url: link,
  email: optionalText(),
  phone: optionalText(40),
  handle: optionalText(60),
})

/**
 * A city with an unknown time zone is dropped by itself, so the list can end up empty.
 */
const worldclock = z.object({
  kind: z.literal('worldclock'),
  title: optionalText(),
  cities: listOrEmpty(
    z.object({ city: text(60), timeZone: timeZone.describe('IANA name'), label: optionalText(60) }),
    8,
  ),
})

const media = z.object({
  kind: z.literal('media'),
  title: text(),
  artist: optionalText(),
  album: optionalText(),
  source: optionalText(40),
  duration: optionalText(16),
  imageUrl: image,
  url: link,
  progress: percent,
})

const poll = z.object({
  kind: z.literal('poll'),
  title: textOrEmpty(),
  subtitle: optionalText(200),
  options: listOrEmpty(
    z.object({
      label: text(),
      badge: optionalText(24),
      score: percent,
      detail: optionalText(200),
      ask: optionalText(300).describe('sent when the option is picked'),
    }),
    8,
  ),
})

/**
 * The answer is compared with the options left after cleaning: with two options, 1 and 2 pass and
 * 3 refuses the question. A question without options can't pass at all. The last check then
 * refuses a quiz that has lost all its questions.
 */
const quiz = z.object({
  kind: z.literal('quiz'),
  title: textOrEmpty(),
  questions: list(
    z
      .object({
        question: prose(300),
        options: list(prose(120), 6),
        answer: number.describe('the number of the right option, from 1'),
        why: optional(prose(300)).describe('shown after the answer'),
      })
      .refine(({ options, answer }) => Number.isInteger(answer) && answer >= 1 && answer <= options.length),
    20,
  ).refine((questions) => questions.length > 0),
})

/**
 * The number goes only when a dot or bracket and a space follow it: "1. Peel it." becomes "Peel
 * it.", while "2 eggs" and "1.5 l water" stay as they are.
 */
const recipe = z.object({
  kind: z.literal('recipe'),
  title: text(),
  prepTime: optionalText(24),
  cookTime: optionalText(24),
  servings: optionalText(24),
  ingredients: listOrEmpty(prose(160), ITEMS_MAX),
  // The mini app numbers them.
  steps: listOrEmpty(
    prose(400).transform((step) => step.replace(/^\d+[.)]\s+/, '')),
    ITEMS_MAX,
  ),
})

/**
 * Unusable points are left out of `series`, so a position in it may differ from the one that was
 * written.
 */
const metric = z.object({
  kind: z.literal('metric'),
  title: textOrEmpty(),
  symbol: optionalText(16),
  value: text(40),
  delta: optionalText(40),
  positive: flag,
  series: optional(list(number, 120)),
  stats: optional(list(z.object({ label: text(40), value: text(40) }), 6)),
  url: link,
})

/**
 * A new mini app must be listed here, or its `kind` is unknown and its entries are dropped. If it
 * has lists of records, `RECORD_LISTS` may need them too.
 */
export const notchEmbedSchema = z.discriminatedUnion('kind', [
  calendar,
  email,
  map,
  weather,
  timer,
  calculator,
  checklist,
  flight,
  parcel,
  contact,
  worldclock,
  media,
  poll,
  quiz,
  recipe,
  metric,
])

/** The data of one mini app in an answer. */
export type NotchEmbed = z.output<typeof notchEmbedSchema>
/**
 * Picks one app's cleaned type by its kind, so `EmbedOf<'timer'>` has `seconds` as a plain number.
 */
export type EmbedOf<Kind extends NotchEmbed['kind']> = Extract<NotchEmbed, { kind: Kind }>
