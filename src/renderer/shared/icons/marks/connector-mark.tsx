/*
 * Looks up the logo component for a service's icon key. The table joins the generated single-path
 * logos with the drawn marks and the Mac app marks, and `ConnectorMark` falls back to a letter. A
 * key listed twice would take its later entry, so a drawn mark wins over a generated one.
 */
import './marks.css'
import type { ComponentType } from 'react'
import * as drawn from './drawn.tsx'
import * as apps from './mac-apps.tsx'
import { SIMPLE_ICONS, simpleMark } from './simple.tsx'

/**
 * `Object.keys` is typed as `string[]`. The cast restores the key type that `simpleMark` takes.
 */
const simpleKeys = Object.keys(SIMPLE_ICONS) as (keyof typeof SIMPLE_ICONS)[]

/** The marks by the `icon` key of a service's catalog entry. */
export const MARKS: ReadonlyMap<string, ComponentType> = new Map<string, ComponentType>([
  ...simpleKeys.map((key) => [key, simpleMark(key)] as const),
  ['airtable', drawn.AirtableMark],
  ['canva', drawn.CanvaMark],
  ['chargebee', drawn.ChargebeeMark],
  ['clickup', drawn.ClickUpMark],
  ['google', drawn.GoogleMark],
  ['googleplay', drawn.GooglePlayMark],
  ['granola', drawn.GranolaMark],
  ['gumroad', drawn.GumroadMark],
  ['microsoft', drawn.MicrosoftMark],
  ['ramp', drawn.RampMark],
  ['calendar', apps.macApp('Calendar', apps.CalendarIcon)],
  ['contacts', apps.macApp('Contacts', apps.ContactsIcon)],
  ['finder', apps.macApp('Finder', apps.FinderIcon)],
  ['mail', apps.macApp('Mail', apps.MailIcon)],
  ['maps', apps.macApp('Maps', apps.MapsIcon)],
  ['messages', apps.macApp('Messages', apps.MessagesIcon)],
  ['music', apps.macApp('Music', apps.MusicIcon)],
  ['notes', apps.macApp('Notes', apps.NotesIcon)],
])

export const hasConnectorMark = (icon: string) => MARKS.has(icon)

/** A service's logo, or the first letter of its name when it has none. */
export function ConnectorMark({ icon, name }: { icon: string; name: string }) {
  // The letter is a whole code point, so a leading emoji is not split: " figma" gives "F", and a
  // blank name "?".
  const Mark = MARKS.get(icon)
  if (Mark) return <Mark />
  return (
    <span className="notch-conn-mark notch-conn-mark--initial" aria-hidden="true">
      {[...name.trim()][0]?.toUpperCase() ?? '?'}
    </span>
  )
}
