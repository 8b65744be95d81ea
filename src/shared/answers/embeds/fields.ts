// Field schemas for mini apps. Each accepts its own output unchanged, because the island cleans embeds again.

import { z } from 'zod'
import { stripLabelMarks } from '../../speech/markdown.ts'
import { clamp } from '../../util/clamp.ts'
import { ellipsize } from '../../util/cut-text.ts'
import { oneLine } from '../../util/one-line.ts'
import { secureAddress, webAddress } from '../addresses.ts'
import { WEATHER_ICONS, weatherIcon } from './weather-icon.ts'

const notEmpty = z.string().min(1)

/** A text without which its record is dropped. Models often write a number where a text is expected. */
export const text = (max = 120) =>
  z
    .union([z.string(), z.number()])
    .transform((value) => ellipsize(oneLine(String(value)), max))
    .pipe(notEmpty)

/** A text in which a model may have marked words. */
export const prose = (max?: number) => text(max).transform(stripLabelMarks)

/** An unusable value is left out instead of dropping its record. */
export const optional = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined)

export const optionalText = (max?: number) => optional(text(max))

/** A text that is always present and may be empty. */
export const textOrEmpty = (max?: number) => text(max).catch('')

export const number = z
  .union([z.number(), z.string().trim().min(1)])
  .transform(Number)
  .pipe(z.number())

export const wholeNumber = (least: number, most: number) =>
  number.transform((value) => clamp(Math.round(value), least, most))

/** The first `max` usable items; the others are dropped one by one. */
export const list = <Item extends z.ZodType>(item: Item, max: number) =>
  z
    .array(optional(item))
    .transform((items) => items.filter((each) => each !== undefined).slice(0, max) as z.output<Item>[])

export const listOrEmpty = <Item extends z.ZodType>(item: Item, max: number) =>
  list(item, max).catch(() => [])

export const flag = optional(z.boolean())
/** Models also write a fraction, such as 0.4 for 40 %. */
export const percent = optional(
  number.transform((value) => clamp(value > 0 && value < 1 ? Math.round(value * 100) : value, 0, 100)),
).describe('0-100')
export const link = optional(z.string().transform(webAddress).pipe(notEmpty))
export const image = optional(z.string().transform(secureAddress).pipe(notEmpty))
export const color = optional(z.string().regex(/^#(?:[\da-f]{3}){1,2}$/i)).describe('#rrggbb')
export const icon = optional(z.string().transform(weatherIcon).pipe(z.enum(WEATHER_ICONS)))

export const timeZone = text(64).refine((zone) => {
  try {
    new Intl.DateTimeFormat('en-US', { timeZone: zone })
    return true
  } catch {
    return false
  }
})
