/*
 * Maps free weather words to one of a fixed set of icons by testing an ordered list of patterns.
 */
import { trimmedText } from '../../util/cut-text.ts'

export const WEATHER_ICONS = ['sun', 'partly', 'cloud', 'fog', 'rain', 'storm', 'snow', 'wind'] as const
export type WeatherIcon = (typeof WEATHER_ICONS)[number]

/** The first match decides. Each icon name matches its own rule first. */
const RULES: [RegExp, WeatherIcon][] = [
  [/sun|clear/, 'sun'],
  [/part|few/, 'partly'],
  [/rain|drizzle|shower/, 'rain'],
  [/storm|thunder/, 'storm'],
  [/snow|sleet|hail/, 'snow'],
  [/wind|breez/, 'wind'],
  [/fog|mist|haze/, 'fog'],
  [/cloud|overcast/, 'cloud'],
]

export function weatherIcon(value: unknown): WeatherIcon | undefined {
  // Words beyond 16 characters don't count, so a long description is judged by its start.
  const text = trimmedText(value, 16).toLowerCase()
  // Words that fit no rule, such as "Tornado", give undefined.
  return RULES.find(([words]) => words.test(text))?.[1]
}
